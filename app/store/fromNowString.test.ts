import { afterEach, expect, test, vi } from "vitest";
import { type FromNowOptions, fromNowString } from "./fromNowString.ts";
import { formatText } from "../texts/intl.ts";

const [SECOND, MINUTE, HOUR, DAY] = [1000, 60_000, 3_600_000, 86_400_000];
const now = new Date(2024, 6, 30, 15, 5).getTime();

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test.each<[agoMs: number, FromNowOptions, string]>([
  [-5 * SECOND, {}, "Just now"],
  [-5 * SECOND, { toSeconds: true }, "0 seconds ago"],
  [-11 * SECOND, {}, "From future"],
  [9 * MINUTE, {}, "Just now"],
  [10 * MINUTE, {}, "10 minutes ago"],
  [61 * MINUTE, {}, "1 hour ago"],
  [4 * HOUR - MINUTE, {}, "3 hours ago"],
  [30 * SECOND, { toSeconds: true }, "30 seconds ago"],
  [90 * SECOND, { toSeconds: true }, "1 minutes ago"],
  [16 * HOUR, {}, "Yesterday"],
  [25 * HOUR, { accurate: true }, "Yesterday 14:05"],
  [2 * DAY - 8 * HOUR, {}, "2 days ago"],
  [2 * DAY + 8 * HOUR, {}, "2 days ago"],
  [12 * DAY, {}, "12 days ago"],
  [13 * DAY, {}, "2 weeks ago"],
  [20 * DAY, {}, "3 weeks ago"],
  [20 * DAY, { accurate: true, format: "yyyy-mm-dd" }, "2024-07-10"],
  [27 * DAY, { format: "yyyy-mm-dd" }, "2024-07-03"],
])("%i ms ago with %j reads %j", (agoMs, options, expected) => {
  vi.setSystemTime(now);
  expect(fromNowString(formatText, now - agoMs, options)).toBe(expected);
});

test("a clock that is a little ahead does not make days of it at midnight", () => {
  vi.setSystemTime(new Date(2024, 6, 30, 23, 59, 58));
  expect(fromNowString(formatText, Date.now() + 5 * SECOND)).toBe("Just now");
});

test("a day in which the clocks change is one day", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  vi.setSystemTime(new Date(2024, 3, 1, 0, 30));
  const texts = [31, 30].map((day) => fromNowString(formatText, new Date(2024, 2, day, 23, 50)));
  expect(texts).toEqual(["Yesterday", "2 days ago"]);
});
