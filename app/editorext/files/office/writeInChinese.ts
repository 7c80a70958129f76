import { countInSigns } from "./countInSigns.ts";

/** By the number that a cell's format names them by: those of everyday, and those of bills, which nobody can change. */
const NUMERALS: Record<string, [digits: string, units: string]> = {
  1: ["〇一二三四五六七八九", "十百千"],
  2: ["零壹贰叁肆伍陆柒捌玖", "拾佰仟"],
};

/**
 * Writes the numbers in a text in Chinese numerals.
 * @param read Finds those that are read as a whole, such as 12 as "一十二". Of others, such as a year, each digit is.
 */
export function writeInChinese(text: string, numerals: string, read?: RegExp): string {
  const [digits, units] = NUMERALS[numerals] ?? ["0123456789", ""];
  const counted = read ? text.replace(read, (number) => countInSigns(number, digits, units)) : text;
  return counted.replace(/\d/g, (digit) => digits.charAt(Number(digit)));
}
