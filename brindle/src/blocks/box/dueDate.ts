/** The rules of a due date, free of the page. */
import { clamp } from "es-toolkit";
import { i18n } from "../../locale/i18n.ts";
import type { BoxFields } from "./BoxClass.ts";

const DAY_MS = 86_400_000;
/** In UTC. All zones from Hawaii to New Zealand have the same day then. */
const SHARED_HOUR = 10;
export const NO_REMINDER = "none";
/** To make one takes a hundred times as long as to use it. In UTC, since it would keep the zone that its reader leaves. */
const clock = new Intl.DateTimeFormat([], { timeStyle: "short", timeZone: "UTC" });

export type DueDate = {
  /** In ms since 1970. Without a time it only stands for the day that it falls on, see `momentOfDay`. */
  date: number;
  /** The time of day counts and is shown. */
  time: boolean;
  reminder: string;
};

/** What is stored of a day without a time. */
interface Day {
  date: number;
  /**
   * Where the day was chosen, in minutes. Whoever reminds of it needs to know when the day begins there. The day before,
   * on which most do, has the same, also where the clocks change in between.
   */
  utcOffset: number;
}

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
  const date = new Date(now);
  date.setDate(date.getDate() + 1);
  date.setMinutes(date.getMinutes() - (date.getMinutes() % 30), 0, 0);
  return { date: date.getTime(), time: true, reminder: getFirstReminder(true) };
}

export function dayOf(dateMs: number): Day {
  const start = new Date(new Date(dateMs).setHours(0, 0, 0, 0));
  return { date: momentOfDay(dateMs), utcOffset: -start.getTimezoneOffset() };
}

/** Stored for a day without a time, so that readers in other zones see that day as well. */
function momentOfDay(dateMs: number): number {
  const date = new Date(dateMs);
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  const [start, end] = [new Date(year, month, day), new Date(year, month, day + 1)];
  return clamp(Date.UTC(year, month, day, SHARED_HOUR), start.getTime(), end.getTime() - 1);
}

/** A stored date that is none counts as the beginning of time: overdue, and open to correction. */
export function readDueDate({ date, time, reminder }: BoxFields): DueDate {
  return {
    date: (typeof date === "number" && new Date(date).getTime()) || 0,
    time: Boolean(time),
    reminder: (typeof reminder === "string" && reminder) || NO_REMINDER,
  };
}

/** A day without a time is due from its beginning, as its reader has it. */
export function getUrgency({ date, time }: DueDate, now = Date.now()): "error" | "warning" | null {
  const daysLeft = ((time ? date : new Date(date).setHours(0, 0, 0, 0)) - now) / DAY_MS;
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
  return time ? `${day} ${clock.format(Date.UTC(2000, 0, 1, due.getHours(), due.getMinutes()))}` : day;
}
