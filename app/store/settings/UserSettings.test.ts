import { expect, test, vi } from "vitest";
import type { UserServices } from "../../../sdk/index.ts";
import { UserSettings } from "./UserSettings.ts";

test.each([
  { name: "stores only its last value", failures: 0, outcomes: ["fulfilled", "fulfilled", "fulfilled"] },
  { name: "tries again after a failure", failures: 1, outcomes: ["rejected", "fulfilled", "fulfilled"] },
])("a burst of writes $name", async ({ failures, outcomes }) => {
  const stored: string[] = [];
  const set = vi.fn(async (_key: string, text: string) => {
    if (set.mock.calls.length <= failures) throw new Error("The disk is full");
    stored.push(text);
  });
  const settings = new UserSettings({ settingsApi: { set } } as unknown as UserServices);

  const results = await Promise.allSettled([240, 250, 260].map((width) => settings.setInt("width", width)));
  expect(results.map(({ status }) => status)).toEqual(outcomes);
  expect(stored).toEqual(["260"]);
});
