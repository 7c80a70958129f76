import dayjs from "dayjs";
import "dayjs/locale/zh-cn.js";
import localizedFormat from "dayjs/plugin/localizedFormat.js";

dayjs.extend(localizedFormat);

const DAY_MS = 86_400_000;
const chineseTags = ["zh-cn", "zh-hk", "zh-mo", "zh-tw"];

type Moment = Date | number;

/** Pads a number with zeros to `width` characters. */
export function format(value: number, width: number): string {
  return String(value).padStart(width, "0");
}

/** The same local day. */
export function isSameDay(a: Moment, b: Moment): boolean {
  return new Date(a).toDateString() === new Date(b).toDateString();
}

export function isToday(date: Moment): boolean {
  return isSameDay(Date.now(), date);
}

export function isYesterday(date: Moment): boolean {
  return getDaysAgo(date) === 1;
}

/** `a` minus `b`, to the nearest whole day. */
export function diffDays(a: Moment, b: Moment): number {
  return Math.round((a.valueOf() - b.valueOf()) / DAY_MS);
}

/** By the calendar. One of these days may have 23 or 25 hours. */
export function getDaysAgo(date: Moment): number {
  return diffDays(new Date().setHours(0, 0, 0, 0), new Date(date).setHours(0, 0, 0, 0));
}

/** Tokens: "yyyy", "mm" and "m" (month), "dd" and "d", "h" (00 to 23), "MM" (minutes); each is replaced once. */
export function formatDate(moment: Moment, pattern?: string): string {
  const date = new Date(moment);
  if (!pattern) return date.toLocaleDateString();
  return pattern
    .replace("yyyy", format(date.getFullYear(), 4))
    .replace("mm", format(date.getMonth() + 1, 2))
    .replace("dd", format(date.getDate(), 2))
    .replace("m", String(date.getMonth() + 1))
    .replace("d", String(date.getDate()))
    .replace("h", format(date.getHours(), 2))
    .replace("MM", format(date.getMinutes(), 2));
}

function formatTitle(date: Moment, lang: string, chinese: string, english: string): string {
  if (chineseTags.includes(lang.toLowerCase())) return dayjs(date).locale("zh-cn").format(chinese);
  return dayjs(date).locale("en").format(english);
}

/** The title of a new note that is named after the day. */
export function dateToTitle(date: Moment, lang: string): string {
  return formatTitle(date, lang, "LL ddd", "ddd[,] ll");
}

export function dateWithTimeToTitle(date: Moment, lang: string): string {
  return formatTitle(date, lang, "LL ddd LT", "HH:mm ddd[,] ll");
}
