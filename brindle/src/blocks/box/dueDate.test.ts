import { expect, test } from "vitest";
import { createDueDate, formatDueDate, getUrgency } from "./dueDate.ts";

const at = (day: number, hours: number, minutes = 0, seconds = 0) =>
  new Date(2025, 5, day, hours, minutes, seconds).getTime();
const NOW = at(10, 10, 47, 12);

test("a new date is tomorrow on the last half hour", () => {
  expect(createDueDate(NOW)).toEqual({ date: at(11, 10, 30), time: true, reminder: "on-time" });
});

test.each([
  { date: at(9, 23), urgency: "error", text: "Yesterday" },
  { date: at(10, 12), urgency: "error" },
  { date: at(11, 1), urgency: "error", text: "Tomorrow" },
  { date: at(13, 12), urgency: "warning" },
  { date: at(18, 12), urgency: null },
])("$date is $urgency and reads $text", ({ date, urgency, text = new Date(date).toLocaleDateString() }) => {
  const due = { date, time: false, reminder: "none" };
  expect([getUrgency(due, NOW), formatDueDate(due, NOW)]).toEqual([urgency, text]);
});
