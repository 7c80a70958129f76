import { expect, test } from "vitest";
import { filterByTitle, splitAtMatches, toUsualWidth } from "./matchTitles.ts";

const titles = [
  "Spring plan",
  "Plan for C++",
  "Garden",
  "读书笔记",
  "会议：三月（上）",
  "Meeting 13",
  "Meeting 30",
  "Meeting 3",
];

test.each([
  ["", titles],
  ["plan", ["Plan for C++", "Spring plan"]],
  ["plan  spr", ["Spring plan"]],
  ["笔记", ["读书笔记"]],
  ["ＰＬＡＮ　ｓｐｒ", ["Spring plan"]],
  ["会议： （上", ["会议：三月（上）"]],
  ["zebra", []],
  ["meeting 3", ["Meeting 3", "Meeting 30", "Meeting 13"]],
])("%j offers %j", (query, offered) => {
  const notes = titles.map((shown) => ({ shown, title: toUsualWidth(shown) }));
  for (const count of [100, 2, 1])
    expect(filterByTitle(notes, query, count).map(({ shown }) => shown)).toEqual(offered.slice(0, count));
});

test.each([
  ["c++ plan (", "Plan for C++", ["", "Plan", " for ", "C++", ""]],
  ["ＣＲＥＭＥ brul", "Crème brûlée", ["", "Crème", " ", "brûl", "ée"]],
  ["lodz ^-]", "ŁÓDŹ ｌｏｄｚ [^-]", ["", "ŁÓDŹ", " ", "ｌｏｄｚ", " [", "^-]", ""]],
  ["笔", "读书笔记 😀", ["读书", "笔", "记 😀"]],
])("%j is marked in %j", (query, title, pieces) => {
  expect(splitAtMatches(title, query)).toEqual(pieces);
});
