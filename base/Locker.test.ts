import { afterEach, expect, test, vi } from "vitest";
import { Locker } from "./Locker.ts";
import { LockManager } from "./LockManager.ts";

afterEach(() => void vi.useRealTimers());

test("callers get the lock in order, and nobody slips in at a hand-over", async () => {
  const locker = new Locker();
  const order: number[] = [];
  await locker.acquireAsync();
  const runs = [1, 2, 3].map((n) => locker.run(() => order.push(n)));
  locker.release();
  expect(locker.tryAcquire()).toBe(false);
  await Promise.all(runs);
  expect(order).toEqual([1, 2, 3]);
  expect(() => locker.release()).toThrow("Cannot release an unacquired lock");
});

test("a caller that times out leaves the queue; one that got the lock in time keeps it", async () => {
  vi.useFakeTimers();
  const locker = new Locker();
  locker.tryAcquire();
  const late = expect(locker.acquireAsync(50)).rejects.toThrow("lock timeout: 50, waiting resolves: 1");
  const inTime = locker.acquireAsync(100);
  await vi.advanceTimersByTimeAsync(99);
  locker.release();
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all([late, inTime]);
  locker.release();
  expect(locker.acquired()).toBe(false);
});

test("a failing task releases its named lock", async () => {
  await expect(LockManager.run("a", () => Promise.reject(new Error("broken")))).rejects.toThrow("broken");
  expect(LockManager.isLocking("a")).toBe(false);
});
