import { expect, onTestFinished, test, vi } from "vitest";
import { isCJK, isLetter, isSpace, trimChar } from "./char.ts";
import { addMonths, formatDate, fromNowString } from "./date.ts";
import { dataKeyFromCamelKey, dataKeyToCamelKey } from "./misc.ts";
import { formatBytes } from "./number.ts";
import { filterForTextToHtml } from "./spaces.ts";

test.each([
  [0, "0 Bytes"],
  [1023, "1023 Bytes"],
  [1536, "1.5 KB"],
  [1024 ** 5, "1 PB"],
])("%d bytes read %s", (bytes, text) => expect(formatBytes(bytes, 0)).toBe(text));

test.each([
  [-0.5, "From future"],
  [-0.05, "Just now"],
  [59, "59 minutes ago"],
  [61, "1 hour ago"],
  [150, "2 hours ago"],
  [13 * 60, "Yesterday"],
  [2 * 1440 + 13 * 60, "3 days ago"],
  [13 * 1440 + 120, "2 weeks ago"],
  [40 * 1440, "2024/5/11"],
])("%d minutes ago reads %s", (minutes, text) => {
  vi.setSystemTime(new Date(2024, 5, 20, 12));
  onTestFinished(() => void vi.useRealTimers());
  expect(fromNowString(Date.now() - minutes * 60_000, "yyyy/m/d")).toBe(text);
});

test("months carry over days and years", () => {
  expect(formatDate(addMonths(new Date(2023, 0, 31), 1), "yyyy-mm-dd")).toBe("2023-03-03");
  expect(formatDate(addMonths(new Date(2023, 0, 5), -13), "yyyy-mm-dd")).toBe("2021-12-05");
});

test.each([
  ["a  b", false, "a_ b"],
  ["a   ", false, "a_ _"],
  [" a ", true, "_a_"],
  [" a ", false, " a "],
])("spaces of %j survive collapsing markup", (text, atEdges, expected) => {
  expect(filterForTextToHtml(text, { first: atEdges, last: atEdges }).replaceAll("\u00a0", "_")).toBe(expected);
});

test("an attribute key comes back from its data attribute", () => {
  expect(dataKeyToCamelKey(dataKeyFromCamelKey("opUserId").toLowerCase())).toBe("opUserId");
  expect(dataKeyToCamelKey("href")).toBe("");
});

test("characters are told apart at the edges of their ranges", () => {
  expect(["\u3d2d", "\u3d2e", "\uac00"].map(isCJK)).toEqual([true, false, true]);
  expect(["\u00a0", "\u3000"].map(isSpace)).toEqual([true, false]);
  expect(["é", "中", "1", ""].map(isLetter)).toEqual([true, true, false, false]);
  expect(trimChar("]]a]b]", "]")).toBe("a]b");
});
