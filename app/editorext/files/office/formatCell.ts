import { type CellObject, utils } from "@e965/xlsx";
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
import { writeInChinese } from "./writeInChinese.ts";

/** The package's name for the reader's country, whose way to write numbers and dates holds where a format names none. */
const READER = "xx";
const country = new Intl.Locale(navigator.language, { calendar: "gregory", numberingSystem: "latn" });
const numberParts = new Intl.NumberFormat(country).formatToParts(1234567.8);
const findSign = (wanted: string) => numberParts.find(({ type }) => type === wanted)?.value;
const reader = addLocale(
  { ...getLocale(navigator.language), group: findSign("group"), decimal: findSign("decimal") },
  READER,
);
/** The short one has as many digits as in office programs, except for the year. */
const SHORT_DATE = new Intl.DateTimeFormat(country, { dateStyle: "short" })
  .formatToParts(new Date(2001, 1, 3))
  .map(({ type, value }) => {
    if (type === "year") return "yyyy";
    return type === "day" || type === "month" ? type.charAt(0).repeat(value.length) : `"${value}"`;
  })
  .join("");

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
/** By the number that a file names them by, without writing them down. Most are those of the reader's country. */
export const UNWRITTEN_FORMATS = new Map([
  ...[5, 6, 7, 8, 15, 16, 17, 20, 21, 37, 38, 39, 40, 41, 42, 43, 44, 45, 46, 47].map(
    (id) => [id, getFormatFromId(id, reader)] as const,
  ),
  ...Object.entries(CHINESE_FORMATS).flatMap(([code, ids]) => ids.map((id) => [id, code] as const)),
]);

/** The package that reads the cells writes these for the reader's short date. */
const SHORT_DATES: Record<string, string> = {
  "m/d/yy": SHORT_DATE,
  "m/d/yy h:mm": `${SHORT_DATE} ${getFormatFromId(20, reader)}`,
};

/** How a workbook counts days. */
export type DayCount =
  /** From 1900, which has a 29 February that never was. There is nothing before. */
  | "from1900"
  /** From 1904. What is less than nothing has a minus, also a time. */
  | "from1904"
  /** As from 1900, but by the true calendar, also before. */
  | "endless";

/** Days from the one calendar's first day to the other's. */
const DAYS_UNTIL_1904 = 1462;

/** Numbers from here on have digits that no office program keeps. */
const LEAST_INEXACT = 1e15;

const replaceTokens = (code: string, wanted: string, toText: (raw: string) => string) =>
  tokenize(code)
    .map(({ type, raw }) => (type === wanted ? toText(raw) : raw))
    .join("");

const findCountry = (code: string) => /\[\$-([\da-f]+)\]/i.exec(code)?.[1];

/** A slash stands for the sign that the reader's country puts there, or the country that the format names. */
function adaptDate(code: string): string {
  const named = findCountry(code);
  const sign = getLocale(named ? Number.parseInt(named, 16) : navigator.language)?.format?.dateSep ?? "/";
  return replaceTokens((SHORT_DATES[code] ?? code).replace(DAY_HALVES, "[$-804]AM/PM"), "SLASH", () => `"${sign}"`);
}

/** A country that the format names is that of the currency, and no reason for other signs than in the next cell. */
function adaptNumber(code: string): string {
  // Chinese formats use "!" as others a backslash, as in "0!.0," for tens of thousands.
  const plainCode = code.replace(/"[^"]*"|\\.|!/g, (part) => (part === "!" ? "\\" : part));
  const ownCode = plainCode.replace(/(\[\$[^\]-]*)-[^\]]*/g, "$1");
  // Scripts write units without quotes, and "kg" holds a letter of dates.
  return replaceTokens(ownCode, "DATETIME", (raw) => `"${raw}"`);
}

/** What the package doesn't know of Chinese formats. */
function findChineseWriting(code: string, isDate: boolean): ((text: string) => string) | undefined {
  const numerals = /\[DBNum([12])\]/i.exec(code)?.[1];
  if (numerals && (findCountry(code) ?? "804").endsWith("804")) {
    if (isDate) return (text) => writeInChinese(text, numerals, /(?<!\d)\d\d?(?!\d)/g).replaceAll("一十", "十");
    return (text) => writeInChinese(text, numerals, /general/i.test(code) ? /(?<![.,\d])\d+/g : undefined);
  }
  // The day of the week without the word for it, which the format itself may have.
  return /(?<!a)aaa(?!a)/i.test(code) ? (text) => text.replace(/周(?=[一二三四五六日])/, "") : undefined;
}

/** What a format comes to for the reader. */
const readFormat = memoize((code: string) => {
  const isDate = isDateFormat(code);
  const adapted = isDate ? adaptDate(code) : adaptNumber(code);
  const ownCode = isValidFormat(adapted) ? adapted : "General";
  return {
    ownCode,
    /** The usual format cuts account numbers down to "1.2E+12", and nobody can look into a preview's cell for the rest. */
    wholeCode: ownCode === "@" ? "0" : replaceTokens(ownCode, "GENERAL", () => "0"),
    isDate,
    isDuration: /\[[hms]+\]/i.test(code),
    hasDay: isDate && getFormatDateInfo(ownCode).type.startsWith("date"),
    isColored: /\[[a-z]/i.test(ownCode),
    writeChinese: findChineseWriting(code, isDate),
  };
});

/** The text that a cell shows, and its colour if the format names one. */
export function formatCell(cell: CellObject, days: DayCount): { text: string; color?: string } {
  const { t, v, z } = cell;
  if (t === "e") return { text: utils.format_cell(cell) };
  if (v === undefined) return { text: "" };
  const { ownCode, wholeCode, isDate, isDuration, hasDay, isColored, writeChinese } = readFormat(
    String(z ?? "General"),
  );
  const code = Number.isInteger(v) && Math.abs(Number(v)) < LEAST_INEXACT ? wholeCode : ownCode;
  const hasMinus = Number(v) < 0 && (days === "from1904" ? isDate : days === "endless" && isDuration);
  let value = hasMinus ? -Number(v) : v;
  if (days === "from1904" && hasDay && typeof value === "number") value += DAYS_UNTIL_1904;
  const isEndless = days === "endless";
  const options = { locale: READER, dateErrorNumber: false, dateSpanLarge: isEndless, leap1900: !isEndless };
  const text = (hasMinus ? "-" : "") + format(code, value, options);
  const color = isColored ? formatColor(code, v) : undefined;
  return { text: writeChinese ? writeChinese(text) : text, ...(color && { color: String(color) }) };
}
