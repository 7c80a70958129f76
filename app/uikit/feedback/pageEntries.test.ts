import { expect, test } from "vitest";
import { pageEntries } from "./pageEntries.ts";

test.each([
  [4, 7, "1 2 3 4 5 6 7"],
  [1, 10, "1 2 3 4 5 ... 10"],
  [5, 10, "1 ... 5 6 7 ... 10"],
  [6, 10, "1 ... 6 7 8 9 10"],
])("page %i of %i", (current, count, entries) => {
  expect(pageEntries(current, count).join(" ")).toBe(entries);
});
