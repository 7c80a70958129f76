import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "../../../base/index.ts";
import { type ReplaceableTask, ReplaceableTasks } from "./ReplaceableTasks.ts";

test("the latest task of each key runs, one at a time and in the order of the last reports, whatever fails", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const log: string[] = [];
  const queue = new ReplaceableTasks<ReplaceableTask & { name: string }>(async ({ name }) => {
    log.push(`${name} begins`);
    await delay(1500);
    log.push(`${name} ends`);
  });
  const add = (key: string, name: string, execute?: () => Promise<void>) =>
    queue.addTask({ key, name, execute, executeAfter: Date.now() + 3000 });
  queue.start();

  add("failing", "", () => Promise.reject(new Error("disk full")));
  add("clean", "clean 1");
  add("dirty", "dirty 1");
  await vi.advanceTimersByTimeAsync(2000);
  add("dirty", "dirty 2");
  add("clean", "clean 2");
  await vi.advanceTimersByTimeAsync(2999);
  expect(log).toEqual([]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(log).toEqual(["dirty 2 begins", "dirty 2 ends", "clean 2 begins", "clean 2 ends"]);
});
