import { afterEach, expect, test, vi } from "vitest";
import { logDb } from "./LogDb.ts";
import { Logger } from "./Logger.ts";

afterEach(() => void vi.useRealTimers());

test("records are printed, stored without their error, and pruned by age", async () => {
  const printed = vi.spyOn(console, "log");
  const start = Date.UTC(2001, 0, 1);
  vi.useFakeTimers({ toFake: ["Date"], now: start });
  Logger.info("old");
  vi.setSystemTime(start + 1);
  Logger.error("failed", { kb: { id: 1 }, err: new Error("no room") });
  expect(printed.mock.lastCall?.[0]).toMatch(
    /^level=error \| message=failed: no room \| kb={"id":1} \| scope=render \| logged=\d+ \| time=/,
  );
  vi.setSystemTime(start + 2);
  Logger.debug("hidden");

  vi.setSystemTime(start + 1 + 2_592_000_000);
  await logDb.delete(30);
  const kept = (await logDb.get()).filter((record) => record.logged < start + 10);
  expect(kept.map((record) => record.message)).toEqual(["failed: no room"]);
  expect(kept[0]).not.toHaveProperty("err");
});
