import { expect, test, vi } from "vitest";
import { createDueDate, dayOf, formatDueDate, getUrgency } from "./dueDate.ts";

const at = (day: number, hours: number, minutes = 0, seconds = 0) =>
  new Date(2025, 5, day, hours, minutes, seconds).getTime();
const NOW = at(10, 10, 47, 12);

test("a new date is tomorrow on the last half hour, also when the clocks change that night", () => {
  expect(createDueDate(NOW)).toEqual({ date: at(11, 10, 30), time: true, reminder: "on-time" });
  const readHours = () => new Date(createDueDate(new Date(2027, 2, 27, 10, 47).getTime()).date).getHours();
  expect(inZone("Europe/Berlin", readHours)).toBe(10);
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

function inZone<Result>(zone: string, act: () => Result): Result {
  vi.stubEnv("TZ", zone);
  try {
    return act();
  } finally {
    vi.unstubAllEnvs();
  }
}

test("a day without a time tells where it was chosen, for whoever reminds of it", () => {
  const winter = Date.UTC(2027, 0, 15);
  const summer = Date.UTC(2027, 6, 15);
  // In New York, whose clocks have changed that night.
  const afternoon = Date.UTC(2027, 2, 14, 20);
  const offsets = ["America/New_York", "Asia/Kolkata"].map((zone) =>
    inZone(zone, () => [winter, summer, afternoon].map((date) => dayOf(date).utcOffset)),
  );
  expect(offsets).toEqual([
    [-300, -240, -300],
    [330, 330, 330],
  ]);
});

test("a day without a time is the same day for readers in nearly all zones, and always for its writer", () => {
  const zones = ["Pacific/Honolulu", "America/New_York", "Europe/London", "Asia/Tokyo", "Pacific/Auckland"];
  const [WESTMOST, EASTMOST] = ["Pacific/Niue", "Pacific/Kiritimati"];
  // In January it is summer in New Zealand, and its clocks are an hour further.
  for (const month of [0, 6])
    for (const writer of [...zones, WESTMOST, EASTMOST])
      for (const hour of [0, 23]) {
        const stored = inZone(writer, () => dayOf(new Date(2027, month, 15, hour, 59).getTime()).date);
        for (const reader of zones.includes(writer) ? zones : [writer])
          expect([writer, reader, inZone(reader, () => new Date(stored).getDate())]).toEqual([writer, reader, 15]);
      }
});
