import { Locker } from "./Locker.ts";

const lockers = new Map<string, Locker>();

function getLocker(name: string): Locker {
  let locker = lockers.get(name);
  if (!locker) lockers.set(name, (locker = new Locker()));
  return locker;
}

/** The named locks of this page or worker. They never span two contexts. */
export const LockManager = {
  getLocker,
  lock: (name: string, timeoutMs?: number): Promise<void> => getLocker(name).acquireAsync(timeoutMs),
  release: (name: string): void => getLocker(name).release(),
  isLocking: (name: string): boolean => lockers.get(name)?.acquired() ?? false,
  run: <T>(name: string, task: () => T | Promise<T>): Promise<T> => getLocker(name).run(task),
};
