/*
 * Runs the calendar in a real page with the clock set to 15 January 2025 and reads the outcome
 * from its elements and its callback.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Calendar, type CalendarOptions } from "./Calendar.ts";

function open(options?: CalendarOptions) {
  // Must come before the calendar is made, which reads the current day while it is being built.
  vi.setSystemTime(new Date(2025, 0, 15, 9));
  onTestFinished(() => void vi.useRealTimers());
  const host = document.createElement("div");
  const picked: Date[] = [];
  new Calendar(host, options).setCallback((date) => picked.push(date));
  const texts = (selector: string) => Array.from(host.querySelectorAll(selector), (element) => element.textContent);
  const click = (selector: string, index = 0) => host.querySelectorAll<HTMLElement>(selector)[index]?.click();
  return { picked, texts, click };
}

test("pages across the year, with each first day under its week day", () => {
  const { texts, click } = open({ date: new Date(2024, 11, 24) });
  // The child selector counts just the blank cells, since the spans of the days lie inside `time`
  // elements.
  const month = () => [texts("h4")[0], texts("#calendar-grid > span").length, texts("time").length, texts(".selected")];
  expect(month()).toEqual(["January - 2025", 2, 31, []]);
  click("#previous-month");
  expect(month()).toEqual(["December - 2024", 6, 31, ["24"]]);
  click("#next-month");
  click("#next-month");
  expect(month()).toEqual(["February - 2025", 5, 28, []]);
});

test("only today and the days within the bounds can be picked", () => {
  const { picked, texts, click } = open({ min: new Date(2025, 0, 20, 18), max: new Date(2025, 0, 21) });
  expect(texts("time:not(.disabled)")).toEqual(["15", "20", "21"]);
  click("time", 0);
  // Index 19 is the 20th. It can be picked although `min` is at 18:00, because bounds are cut to
  // midnight.
  click("time", 19);
  expect([picked, texts(".selected")]).toEqual([[new Date(2025, 0, 20)], ["20"]]);
});
