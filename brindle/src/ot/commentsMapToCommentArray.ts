import { blocksInOrder, type CommentData, type DocData, threadsOfBlock } from "../../../commons/index.ts";

/** The threads in the order of their anchors, each oldest comment first. A thread without an anchor is left out. */
export function commentsMapToCommentArray(doc: DocData): CommentData[][] {
  const comments = Object.values(doc.comments ?? {});
  if (comments.length === 0) return [];
  const threads = new Map<unknown, CommentData[]>();
  for (const { block } of blocksInOrder(doc)) for (const groupId of threadsOfBlock(block)) threads.set(groupId, []);
  // Clocks differ, so a reply may seem older than what it answers.
  const isReply = ({ id, groupId }: CommentData) => Number(id !== groupId);
  for (const comment of comments.toSorted((a, b) => isReply(a) - isReply(b) || a.created - b.created))
    threads.get(comment.groupId)?.push(comment);
  return [...threads.values()].filter((thread) => thread.length > 0);
}
