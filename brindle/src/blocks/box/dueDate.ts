/** The rules of a due date, free of the page. */
import { i18n } from "../../locale/i18n.ts";
import type { BoxFields } from "./BoxClass.ts";

const DAY_MS = 86_400_000;
export const NO_REMINDER = "none";

export type DueDate = {
  /** In ms since 1970. */
  date: number;
  /** The time of day counts and is shown. */
  time: boolean;
  reminder: string;
};

type Reminders = [first: [value: string, label: string], ...others: [value: string, label: string][]];

export function getReminders(withTime: boolean): Reminders {
  const texts = i18n.calendar;
  if (!withTime) {
    return [
      ["no-time-1day", texts.remindNoTime1Day],
      ["no-time-2days", texts.remindNoTime2Days],
      ["no-time-1week", texts.remindNoTime1week],
    ];
  }
  return [
    ["on-time", texts.remindOnTime],
    ["5minutes", texts.remind5Minutes],
    ["15minutes", texts.remind15Minutes],
    ["30minutes", texts.remind30Minutes],
    ["1hour", texts.remind1Hour],
    ["2hours", texts.remind2Hours],
    ["1day", texts.remind1Day],
    ["2days", texts.remind2Days],
    ["1week", texts.remind1Week],
  ];
}

export function getFirstReminder(withTime: boolean): string {
  return getReminders(withTime)[0][0];
}

/** Tomorrow at this time, on the last half hour. */
export function createDueDate(now = Date.now()): DueDate {
  const date = new Date(now + DAY_MS);
  date.setMinutes(date.getMinutes() - (date.getMinutes() % 30), 0, 0);
  return { date: date.getTime(), time: true, reminder: getFirstReminder(true) };
}

/** A stored date that is none counts as the beginning of time: overdue, and open to correction. */
export function readDueDate({ date, time, reminder }: BoxFields): DueDate {
  return {
    date: (typeof date === "number" && new Date(date).getTime()) || 0,
    time: Boolean(time),
    reminder: (typeof reminder === "string" && reminder) || NO_REMINDER,
  };
}

export function getUrgency({ date }: DueDate, now = Date.now()): "error" | "warning" | null {
  const daysLeft = (date - now) / DAY_MS;
  if (daysLeft < 1) return "error";
  return daysLeft < 7 ? "warning" : null;
}

export function formatDueDate({ date, time }: DueDate, now = Date.now()): string {
  const due = new Date(date);
  // By the calendar: the day on which the clocks change has no 24 hours.
  const isInDays = (days: number) => {
    const other = new Date(now);
    other.setDate(other.getDate() + days);
    return other.toDateString() === due.toDateString();
  };
  const { tomorrow, yesterday } = i18n.calendar;
  const day = (isInDays(1) && tomorrow) || (isInDays(-1) && yesterday) || due.toLocaleDateString();
  return time ? `${day} ${due.toLocaleTimeString([], { timeStyle: "short" })}` : day;
}
