import { expect, test } from "vitest";
import { filterByTitle, splitAtMatches } from "./matchTitles.ts";

const titles = ["Spring plan", "Plan for C++", "Garden", "读书笔记", "Meeting 13", "Meeting 30", "Meeting 3"];

test.each([
  ["", titles],
  ["plan", ["Plan for C++", "Spring plan"]],
  ["plan  spr", ["Spring plan"]],
  ["笔记", ["读书笔记"]],
  ["zebra", []],
  ["meeting 3", ["Meeting 3", "Meeting 30", "Meeting 13"]],
])("%j offers %j", (query, offered) => {
  const notes = titles.map((title) => ({ title }));
  for (const count of [100, 2, 1])
    expect(filterByTitle(notes, query, count).map(({ title }) => title)).toEqual(offered.slice(0, count));
});

test("the query's words are marked as they are typed, not as patterns", () => {
  expect(splitAtMatches("Plan for C++", "c++ plan (")).toEqual(["", "Plan", " for ", "C++", ""]);
});
