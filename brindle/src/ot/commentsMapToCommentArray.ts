import {
  isEmbedDocBlock,
  parseAllText,
  type CommentData,
  type DocBlock,
  type DocData,
} from "../../../commons/index.ts";

function threadsOfBlock(block: DocBlock): unknown[] {
  const own = block.comments ?? [];
  if (!isEmbedDocBlock(block) || block.embedType !== "image") return own;
  return [...own, ...Object.entries(block.embedData).flatMap(([key, ids]) => (key.endsWith("_comments") ? ids : []))];
}

/** The threads in the order of their anchors, each oldest comment first. A thread without an anchor is left out. */
export function commentsMapToCommentArray(doc: DocData): CommentData[][] {
  const comments = Object.values(doc.comments ?? {});
  if (comments.length === 0) return [];
  const threads = new Map<unknown, CommentData[]>();
  parseAllText(doc, {
    onBeginBlock(_doc, _id, _type, block) {
      for (const groupId of threadsOfBlock(block)) threads.set(groupId, []);
    },
    onText(_doc, _id, _text, attributes) {
      if (attributes.commentId) threads.set(attributes.commentId, []);
      for (const [key, groupId] of Object.entries(attributes)) if (key.startsWith("comment-")) threads.set(groupId, []);
    },
  });
  for (const comment of comments.toSorted((a, b) => a.created - b.created)) threads.get(comment.groupId)?.push(comment);
  return [...threads.values()].filter((thread) => thread.length > 0);
}
