import { format, formatDate, getDaysAgo, isToday, isYesterday } from "./dates.ts";
import type { Text } from "../texts/intl.ts";

const WEEKS_FROM_DAYS = 13;
const DATE_FROM_DAYS = 27;
/** Another device's clock may be this far ahead before its dates count as the future. */
const CLOCK_SLACK_MS = 10_000;

export interface FromNowOptions {
  /** Of a date too old for a relative text, as `formatDate` reads it. */
  format?: string;
  /** Counts seconds and single minutes in place of "Just now". */
  toSeconds?: boolean;
  /** Adds the time of day to a day, and gives the date in place of weeks. */
  accurate?: boolean;
}

function timeAgo(text: Text, seconds: number, toSeconds = false): string {
  if (toSeconds && seconds < 60) return text("date.dateSecondsAgo", { num: Math.max(seconds, 0) });
  if (!toSeconds && seconds < 600) return text("date.dateJustNow");
  if (seconds < 3600) return text("date.dateMinutesAgo", { num: Math.floor(seconds / 60) });
  const hours = Math.floor(seconds / 3600);
  return hours === 1 ? text("date.date1HourAgo") : text("date.dateHoursAgo", { num: hours });
}

/** The short text that lists show for a point in time: "Just now", "3 hours ago", "Yesterday", at last the date. */
export function fromNowString(text: Text, moment: Date | number, how: string | FromNowOptions = {}): string {
  const options = typeof how === "string" ? { format: how } : how;
  const date = new Date(moment);
  const agoMs = Date.now() - date.getTime();
  if (agoMs < -CLOCK_SLACK_MS) return text("date.dateFromFuture");
  if (agoMs < 0 || isToday(date)) return timeAgo(text, Math.floor(agoMs / 1000), options.toSeconds);

  const days = getDaysAgo(date);
  if (days < WEEKS_FROM_DAYS) {
    const day = isYesterday(date) ? text("date.dateYesterday") : text("date.dateDaysAgo", { num: days });
    return options.accurate ? `${day} ${format(date.getHours(), 2)}:${format(date.getMinutes(), 2)}` : day;
  }
  if (days < DATE_FROM_DAYS && !options.accurate) return text("date.dateWeeksAgo", { num: Math.round(days / 7) });
  return formatDate(date, options.format);
}
