import { expect, test } from "vitest";
import { findMembers } from "./findMembers.ts";

const members = [
  { alias: "Maya Lin", pinyin: "", userId: "1@x.org" },
  { alias: "Daniel", pinyin: "", userId: "2@x.org" },
  { alias: "林晓", pinyin: "linxiao", userId: "3@x.org" },
  { alias: "Ann Lee", pinyin: "", userId: "4@x.org" },
];

test.each([
  ["ann", ["Ann Lee"]],
  ["an", ["Ann Lee", "Daniel", "Maya Lin"]],
  ["ML", ["Maya Lin"]],
  ["晓", ["林晓"]],
  ["lin", ["林晓", "Maya Lin"]],
  ["nad", []],
])("%s", (query, found) => {
  expect(findMembers(members, query).map(({ alias }) => alias)).toEqual(found);
});
