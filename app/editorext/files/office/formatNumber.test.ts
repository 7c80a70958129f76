import { expect, test } from "vitest";
import { formatNumber } from "./formatNumber.ts";

test.each([
  [1, "decimal", "1"],
  [4, "upperRoman", "IV"],
  [1999, "lowerRoman", "mcmxcix"],
  [26, "lowerLetter", "z"],
  [28, "lowerLetter", "bb"],
  [7, "decimalZero", "07"],
  [12, "ordinal", "12th"],
  [22, "ordinal", "22nd"],
  [10, "chineseCounting", "十"],
  [21, "chineseCountingThousand", "二十一"],
  [105, "chineseCountingThousand", "一百零五"],
  [20, "chineseLegalSimplified", "贰拾"],
  [2, "decimalEnclosedCircle", "②"],
  [3, "unknown", "3"],
])("%i as %s is %s", (value, format, text) => {
  expect(formatNumber(value, format)).toBe(text);
});
