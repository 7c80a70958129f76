import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { delay } from "../../base/index.ts";
import { fakeAccount } from "../testing/fakeAccount.ts";
import { TestMachine } from "../testing/TestMachine.ts";
import { ConcurrentExecutor } from "./ConcurrentExecutor.ts";
import type { Task } from "./Executor.ts";
import { OrvSdkError } from "./OrvSdkError.ts";
import { SYNCING_KEY } from "./syncFlags.ts";

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** An executor whose tasks note the times of their runs. The flags are in memory: a database needs real timers. */
function setUp() {
  const context = new TestMachine().openPage();
  const flags = new Set<string>();
  Object.assign(context.getAccountSettings(), {
    getSettings: async (key: string) => (flags.has(key) ? { key } : undefined),
    saveSettings: async (key: string) => flags.add(key),
    delSettings: async (key: string) => flags.delete(key),
  });
  const executor = context.getUserContainer(fakeAccount("ann")).get("common.executor");
  const add = (task: Partial<Task>, work: (run: number) => unknown = () => {}) => {
    const runs: number[] = [];
    const runnable = async () => work(runs.push(Date.now()));
    executor.addTask({ taskId: "task", name: "test", delay: 0, maxTries: 0, type: "sync", runnable, ...task });
    return runs;
  };
  return { context, flags, add };
}

function fail(): never {
  throw new Error("failed");
}

test("a second task of an id takes the place of the first", async () => {
  const { add } = setUp();
  const first = add({ delay: 1000 });
  const second = add({ delay: 7000 });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([first, second]).toEqual([[], [7000]]);
});

test("the wait after a failure grows with the square of all failures so far, up to ten minutes", async () => {
  const runs = setUp().add({ period: 60_000 }, (run) => run === 3 || fail());
  await vi.advanceTimersByTimeAsync(8_000_000);
  const waits = runs.slice(1).map((time, index) => time - (runs[index] ?? 0));
  expect(waits.slice(0, 5)).toEqual([1000, 4000, 60_000, 9000, 16_000]);
  expect(waits.slice(24, 27)).toEqual([576_000, 600_000, 600_000]);
});

test("a clock that is set back puts no task off", async () => {
  const runs = setUp().add({ period: 60_000 });
  await vi.advanceTimersByTimeAsync(1000);
  vi.setSystemTime(-3_600_000);
  await vi.advanceTimersByTimeAsync(70_000);
  expect(runs.length).toBe(2);
});

test.each([
  { name: "its tries are used up", maxTries: 1, failure: new Error("failed") },
  { name: "the password is wrong", maxTries: 0, failure: OrvSdkError.error(31002, "password") },
  { name: "the account has gone", maxTries: 0, failure: OrvSdkError.container("gone", "AccountNotMatch") },
])("a task is dropped when $name", async ({ maxTries, failure }) => {
  const { add, flags } = setUp();
  const runs = add({ maxTries, period: 1000 }, () => Promise.reject(failure));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(runs).toEqual([0]);
  expect(flags.has(SYNCING_KEY)).toBe(false);
});

test("a task added during a run wins over that run's period", async () => {
  const { add } = setUp();
  let second: number[] = [];
  const first = add({ period: 1000 }, () => (second = add({ delay: 3000 })));
  await vi.advanceTimersByTimeAsync(10_000);
  expect([first, second]).toEqual([[0], [3000]]);
});

test("pages are told of a running sync, but of no other task", async () => {
  const { add, flags } = setUp();
  const told: boolean[] = [];
  add({}, () => told.push(flags.has(SYNCING_KEY)));
  add({ taskId: "count", type: "worker", delay: 100 }, () => told.push(flags.has(SYNCING_KEY)));
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toEqual([true, false]);
});

test("a sync that takes long holds up only the next of its id, and pages are told of it until its end", async () => {
  const { add, flags } = setUp();
  const told: boolean[] = [];
  add({ taskId: "long" }, () => delay(10_000).then(() => told.push(flags.has(SYNCING_KEY))));
  await vi.advanceTimersByTimeAsync(1000);
  const next = add({ taskId: "long" });
  const other = add({ delay: 2000 });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([next, other, told, flags.has(SYNCING_KEY)]).toEqual([[10_000], [3000], [true], false]);
});

test.each(["ann", "bob"])("the loop ends at sign-out, also when %s signs in at once", async (next) => {
  const { add, context } = setUp();
  const runs = add({ period: 1000 });
  await vi.advanceTimersByTimeAsync(1500);
  context.clear();
  context.getUserContainer(fakeAccount(next));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(runs).toEqual([0, 1000]);
});

test("concurrent jobs fill every free place, and a failure stops none of the others", async () => {
  const starts: number[] = [];
  const jobs = [30, 10, 10, 10, 10].map((durationMs, index) => async () => {
    starts.push(Date.now());
    await new Promise((resolve) => setTimeout(resolve, durationMs));
    if (index === 1) fail();
  });
  const done = new ConcurrentExecutor(jobs, 2).start();
  await vi.advanceTimersByTimeAsync(40);
  await done;
  expect(starts).toEqual([0, 0, 10, 20, 30]);
  await expect(new ConcurrentExecutor([async () => fail()], 2, true).start()).rejects.toThrow("failed");
});
