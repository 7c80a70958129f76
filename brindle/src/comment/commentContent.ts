// The small document inside a comment.
import { omit } from "es-toolkit";
import { type CommentData, type DocData, docData2Text } from "../../../commons/index.ts";

const RECORD_FIELDS = ["id", "groupId", "userId", "displayName", "avatarUrl", "abstract", "created", "modified"];

export function getCommentContent(comment: CommentData): DocData {
  const content = omit<Record<string, unknown>, string>(comment, RECORD_FIELDS);
  return { ...content, blocks: Array.isArray(comment.blocks) ? comment.blocks : [], comments: {}, meta: {} };
}

export function getCommentText(comment: CommentData): string {
  return docData2Text(getCommentContent(comment)).trim();
}

/** A picture or a list is content, even without text. */
export function isEmptyComment({ blocks }: DocData): boolean {
  return blocks.every(({ type, text = [] }) => type === "text" && text.length === 0);
}
