import type { CellObject } from "@e965/xlsx";
import { memoize } from "es-toolkit";
import {
  addLocale,
  format,
  formatColor,
  getFormatDateInfo,
  getFormatFromId,
  getLocale,
  isDateFormat,
  isValidFormat,
  tokenize,
} from "numfmt";

const DAY_HALVES = "上午/下午";
/** Each country of East Asia has its own for these numbers. */
const CHINESE_FORMATS = {
  yyyy年m月: [27, 36, 50, 52, 57],
  m月d日: [28, 29, 51, 53, 54, 58],
  "m-d-yy": [30],
  yyyy年m月d日: [31],
  h时mm分: [32],
  h时mm分ss秒: [33],
  [`${DAY_HALVES}h时mm分`]: [34, 55],
  [`${DAY_HALVES}h时mm分ss秒`]: [35, 56],
};
/** By the number that a file names them by, without writing them down. The package that reads the cells lacks these. */
export const UNWRITTEN_FORMATS = new Map([
  ...[5, 6, 7, 8, 41, 42, 43, 44].map((id) => [id, getFormatFromId(id)] as const),
  ...Object.entries(CHINESE_FORMATS).flatMap(([code, ids]) => ids.map((id) => [id, code] as const)),
]);

/** Days from the one calendar's first day to the other's. */
const DAYS_UNTIL_1904 = 1462;

/** The package's name for the reader's country, whose way to write numbers and dates holds where a format names none. */
const READER = "xx";
const country = new Intl.Locale(navigator.language, { calendar: "gregory", numberingSystem: "latn" });
const numberParts = new Intl.NumberFormat(country).formatToParts(1234567.8);
const findSign = (wanted: string) => numberParts.find(({ type }) => type === wanted)?.value;
addLocale({ ...getLocale(navigator.language), group: findSign("group"), decimal: findSign("decimal") }, READER);
const SHORT_DATE = new Intl.DateTimeFormat(country)
  .formatToParts(new Date(2001, 1, 3))
  .map(({ type, value }) => (/^(?:day|month|year)$/.test(type) ? type.charAt(0).repeat(value.length) : `"${value}"`))
  .join("");

const replaceTokens = (code: string, wanted: string, toText: (raw: string) => string) =>
  tokenize(code)
    .map(({ type, raw }) => (type === wanted ? toText(raw) : raw))
    .join("");

/** A slash stands for the sign that the reader's country puts there, or the country that the format names. */
function adaptDate(code: string): string {
  const named = /\[\$-([\da-f]+)\]/i.exec(code)?.[1];
  const sign = getLocale(named ? Number.parseInt(named, 16) : navigator.language)?.format?.dateSep ?? "/";
  const ownCode = code.replace(/^m\/d\/yy(?= h:mm$|$)/, SHORT_DATE).replace(DAY_HALVES, "[$-804]AM/PM");
  return replaceTokens(ownCode, "SLASH", () => `"${sign}"`);
}

/** A country that the format names is that of the currency, and no reason for other signs than in the next cell. */
function adaptNumber(code: string): string {
  const ownCode = code.replace(/(\[\$[^\]-]*)-[^\]]*/g, "$1");
  // Scripts write units without quotes, and "kg" holds a letter of dates.
  return replaceTokens(ownCode, "DATETIME", (raw) => `"${raw}"`);
}

const toReadersFormat = memoize((code: string): string => {
  const adapted = isDateFormat(code) ? adaptDate(code) : adaptNumber(code);
  return isValidFormat(adapted) ? adapted : "General";
});
const hasDay = memoize((code: string) => getFormatDateInfo(code).type.startsWith("date"));

/** The text that a cell shows, and its colour if the format names one. */
export function formatCell({ t, v, w = "", z }: CellObject, isFrom1904: boolean): { text: string; color?: string } {
  if (t === "e" || v === undefined) return { text: w };
  const code = toReadersFormat(String(z ?? "General"));
  const value = isFrom1904 && typeof v === "number" && hasDay(code) ? v + DAYS_UNTIL_1904 : v;
  const color = formatColor(code, value);
  return {
    text: format(code, value, { locale: READER, dateErrorNumber: false, dateSpanLarge: false }),
    ...(color && { color: String(color) }),
  };
}
