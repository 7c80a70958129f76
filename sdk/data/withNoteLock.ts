import { LockManager } from "../../base/index.ts";

/**
 * Runs `action` while no other page or worker holds the note's lock. It spans a whole check-then-write of the note's
 * objects, since a transaction can't wait for the response cache. It is not re-entrant.
 */
export async function withNoteLock<T>(docGuid: string, action: () => Promise<T>): Promise<T> {
  const name = `orv-note-body-${docGuid}`;
  // Where the platform has no such locks it has no sync worker either, and this context is the only writer.
  const hasWebLocks = typeof navigator !== "undefined" && "locks" in navigator;
  return hasWebLocks ? await navigator.locks.request(name, action) : LockManager.run(name, action);
}

/** The same for several notes. The order of their names keeps two callers from waiting for each other. */
export function withNoteLocks<T>(docGuids: string[], action: () => Promise<T>): Promise<T> {
  const lockAll = docGuids.toSorted().reduceRight((rest, docGuid) => () => withNoteLock(docGuid, rest), action);
  return lockAll();
}
