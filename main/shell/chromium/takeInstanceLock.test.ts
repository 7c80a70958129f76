import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { callRunningInstance, takeInstanceLock } from "./takeInstanceLock.ts";

test.each(["data", "a-long-name/".repeat(12)])(
  "two folders have an instance each, one folder only one: %s",
  async (name) => {
    const root = mkdtempSync(join(tmpdir(), "lock-"));
    onTestFinished(() => rmSync(root, { recursive: true }));
    const onKnock = vi.fn();
    expect(await takeInstanceLock(join(root, name, "first"), onKnock)).toBe(true);
    expect(await takeInstanceLock(join(root, name, "second"), () => {})).toBe(true);
    expect(await takeInstanceLock(join(root, name, "first"), () => {})).toBe(false);
    await expect.poll(() => onKnock.mock.calls.length).toBe(1);
  },
);

test("what the last run has left over goes to one of several that start at once", async () => {
  const dir = mkdtempSync(join(tmpdir(), "lock-"));
  onTestFinished(() => rmSync(dir, { recursive: true }));
  mkdirSync(join(dir, "instance.sock", "in it"), { recursive: true });
  expect(await callRunningInstance(dir)).toBe(false);
  const starts = await Promise.all([1, 2, 3].map(() => takeInstanceLock(dir, () => {})));
  expect(starts.filter(Boolean)).toHaveLength(1);
});
