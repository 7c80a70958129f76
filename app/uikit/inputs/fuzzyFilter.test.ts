import { expect, test } from "vitest";
import { fuzzyFilter } from "./fuzzyFilter.ts";

test.each([
  ["an", ["Ann Lee", "Daniel", "Maya Lin"]],
  ["ML", ["Maya Lin"]],
  ["晓", ["林晓"]],
  ["nad", []],
])("%s", (query, found) => {
  expect(fuzzyFilter(["Maya Lin", "Daniel", "林晓", "Ann Lee"], query, (name) => name)).toEqual(found);
});
