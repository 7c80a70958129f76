import { t } from "../locale/i18n.ts";
import { format as pad } from "./number.ts";

/** A date, or a time in ms since 1970. */
type Time = Date | number;

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
/** Another device's clock may run a little ahead. */
const CLOCK_TOLERANCE_MS = 10_000;

export function daysAfter(date: Time, days: number): Date {
  return new Date(Number(date) + days * DAY_MS);
}

export const addDays = daysAfter;

/** Changes the date in place. A day that the month lacks carries over into the next. */
export function addMonths(date: Date, months: number): Date {
  date.setMonth(date.getMonth() + months);
  return date;
}

export function isSameDay(a: Time, b: Time): boolean {
  return new Date(a).toDateString() === new Date(b).toDateString();
}

export function isToday(date: Time): boolean {
  return isSameDay(date, Date.now());
}

export function isYesterday(date: Time): boolean {
  return getDaysAgo(date) === 1;
}

export function diffDays(a: Time, b: Time): number {
  return Math.round((Number(a) - Number(b)) / DAY_MS);
}

/** By the calendar. One of these days may have 23 or 25 hours. */
function getDaysAgo(date: Time): number {
  return diffDays(new Date().setHours(0, 0, 0, 0), new Date(date).setHours(0, 0, 0, 0));
}

/** @param format Holds "yyyy", "mm" or "m", "dd" or "d". Without one, the date is written as the locale does. */
export function formatDate(time: Time, format?: string): string {
  const date = new Date(time);
  if (!format) return date.toLocaleDateString();
  const month = date.getMonth() + 1;
  return format
    .replace("yyyy", pad(date.getFullYear(), 4))
    .replace("mm", pad(month, 2))
    .replace("dd", pad(date.getDate(), 2))
    .replace("m", String(month))
    .replace("d", String(date.getDate()));
}

/** How long ago a time was, in words; from four weeks on, its date. */
export function fromNowString(date: Time, format?: string): string {
  const agoMs = Date.now() - Number(date);
  if (agoMs < -CLOCK_TOLERANCE_MS) return t("date.dateFromFuture");
  if (agoMs < 0 || isToday(date)) {
    if (agoMs < 10 * MINUTE_MS) return t("date.dateJustNow");
    if (agoMs < HOUR_MS) return t("date.dateMinutesAgo", { num: Math.floor(agoMs / MINUTE_MS) });
    const hours = Math.floor(agoMs / HOUR_MS);
    return hours === 1 ? t("date.date1HourAgo") : t("date.dateHoursAgo", { num: hours });
  }
  if (isYesterday(date)) return t("date.dateYesterday");
  const days = getDaysAgo(date);
  if (days < 13) return t("date.dateDaysAgo", { num: days });
  return days < 27 ? t("date.dateWeeksAgo", { num: Math.round(days / 7) }) : formatDate(date, format);
}
