import type { NoteComment } from "../../../sdk/index.ts";

/**
 * Newest thread first. A reply stands right after what it answers, so of two replies to one comment the newer comes
 * first. One whose parent is missing begins a thread: it would otherwise not show at all.
 */
export function toThreads(comments: readonly NoteComment[]): NoteComment[][] {
  const threads: NoteComment[][] = [];
  const threadOf = new Map<number | null | undefined, NoteComment[]>();
  for (const comment of comments.toSorted((a, b) => a.created - b.created)) {
    const thread = threadOf.get(comment.parentSN) ?? [];
    if (thread.length === 0) threads.unshift(thread);
    thread.splice(thread.findIndex(({ sn }) => sn === comment.parentSN) + 1, 0, comment);
    threadOf.set(comment.sn, thread);
  }
  return threads;
}
