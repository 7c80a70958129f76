import { type CommentData, type DocBlock, type DocData, listOf, threadsOfBlock } from "../../../commons/index.ts";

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
