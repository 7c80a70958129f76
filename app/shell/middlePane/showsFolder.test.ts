import { expect, test } from "vitest";
import { showsFolder } from "./showsFolder.ts";

test.each([
  ["person", "normal", "folder", "/", true],
  ["person", "normal", "folder", "/Work/", false],
  ["person", "searchResult", "folder", "/Work/", true],
  ["person", "normal", "tag", "guid", true],
  ["biz", "normal", "tag", "-", true],
  ["biz", "normal", "tag", "guid", false],
  ["group", "normal", "tag", "-", false],
  ["group", "favorite", "favorite", "root", true],
] as const)("in a %s base, a %s list of the %s %s names folders: %s", (kbType, listType, type, id, shown) => {
  expect(showsFolder(kbType, listType, { type, id })).toBe(shown);
});
