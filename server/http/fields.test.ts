import { expect, test } from "vitest";
import { timeField, toGuids, toLine } from "./fields.ts";

const FLAG = "🏴󠁧󠁢󠁥󠁮󠁧󠁿";

test.each([
  { what: "that is long", text: "a".repeat(12_000), kept: "a".repeat(10_000) },
  { what: "whose limit lies within a sign", text: `${"a".repeat(9999)}🙂`, kept: "a".repeat(9999) },
  { what: "with a heap of accents", text: `e${"\u0301".repeat(500)}a`, kept: `e${"\u0301".repeat(31)}a` },
  {
    what: "with invisible signs between its accents",
    text: `e${"\u0301\u200c\u0302\u2060\u0303\u00ad".repeat(50)}a`,
    kept: `e${"\u0301\u200c\u0302\u2060\u0303\u00ad".repeat(5)}\u00ada`,
  },
  { what: "of a person", text: `${FLAG} Tiếng Việt, עִבְרִית, می‌خواهم 👩‍👩‍👧‍👦`, kept: `${FLAG} Tiếng Việt, עִבְרִית, می‌خواهم 👩‍👩‍👧‍👦` },
])("a record keeps of a text $what as much as a list can show", ({ text, kept }) => {
  expect(toLine(text)).toBe(kept);
});

test("a note keeps hundreds of tags, and of more none in part", () => {
  const guids = Array.from({ length: 1000 }, (_, i) => `00000000-0000-4000-8000-${String(i).padStart(12, "0")}`);
  for (const separator of ["*", ","]) {
    expect(toGuids(guids.slice(0, 500).join(separator))).toBe(guids.slice(0, 500).join(separator));
    const kept = toGuids(guids.join(separator)).split(separator);
    expect(kept).toEqual(guids.slice(0, kept.length));
  }
});

test("a time that can't be is now", () => {
  const times = [1e300, -1e300, 8.7e15, undefined].map((time) => timeField.parse(time));
  for (const time of times) expect(Math.abs(time - Date.now())).toBeLessThan(10_000);
  expect(timeField.parse(-1_000_000_000_000)).toBe(-1_000_000_000_000);
});
