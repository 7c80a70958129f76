import { LockManager } from "../../base/index.ts";

/**
 * Runs `action` while no other page or worker holds the same lock of the note. The response cache has no
 * transactions, so these locks are what keeps a note's bytes and its rows in step. Neither is re-entrant, and
 * "body" is always taken first.
 *
 * @param scope "body" spans a whole check-then-write of the note's objects; "bytes" only the moment in which the
 * cache and the table differ.
 */
export async function withNoteLock<T>(scope: "body" | "bytes", docGuid: string, action: () => Promise<T>): Promise<T> {
  const name = `orv-note-${scope}-${docGuid}`;
  // Where the platform has no such locks it has no sync worker either, and this context is the only writer.
  const hasWebLocks = typeof navigator !== "undefined" && "locks" in navigator;
  return hasWebLocks ? await navigator.locks.request(name, action) : LockManager.run(name, action);
}
