import type { CommentData, DocBlock, DocData } from "../../../commons/index.ts";

function listOf<Item>(value: unknown): Item[] {
  return Array.isArray(value) ? (value as Item[]) : [];
}

/** Its own threads, those of its pictures, then those in its text. */
function threadsOfBlock({ comments, embedData, text }: DocBlock): unknown[] {
  const ids = listOf(comments).slice();
  for (const [key, value] of Object.entries(embedData ?? {})) if (key.endsWith("_comments")) ids.push(...listOf(value));
  for (const { attributes } of listOf<{ attributes?: Record<string, unknown> }>(text)) {
    for (const key in attributes) if (key === "commentId" || key.startsWith("comment-")) ids.push(attributes[key]);
  }
  return ids;
}

/**
 * The threads in the order of their anchors, each oldest comment first. A thread without an anchor is left out. This
 * runs when a note opens, so it passes over the damage that the strict walkers refuse.
 */
export function commentsMapToCommentArray(doc: DocData): CommentData[][] {
  const comments = Object.values(doc.comments ?? {});
  if (comments.length === 0) return [];
  const threads = new Map<unknown, CommentData[]>();
  const walked = new Set<string>();
  const walk = (key: string) => {
    if (walked.has(key)) return;
    walked.add(key);
    for (const block of listOf<DocBlock>(doc[key])) {
      for (const groupId of threadsOfBlock(block)) threads.set(groupId, []);
      listOf<string>(block.children).forEach(walk);
    }
  };
  walk("blocks");
  // Clocks differ, so a reply may seem older than what it answers.
  const isReply = ({ id, groupId }: CommentData) => Number(id !== groupId);
  for (const comment of comments.toSorted((a, b) => isReply(a) - isReply(b) || a.created - b.created))
    threads.get(comment.groupId)?.push(comment);
  return [...threads.values()].filter((thread) => thread.length > 0);
}
