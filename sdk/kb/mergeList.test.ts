import { expect, test } from "vitest";
import { mergeList, withArrived } from "./mergeList.ts";

/** "a1 b2" has the value 1 under "a" and 2 under "b". */
const list = (text: string) =>
  new Map(text.split(" ").flatMap((entry) => (entry ? [[entry.slice(0, 1), entry.slice(1)]] : [])));

test.each([
  { name: "nothing was changed", base: "a1 b1", mine: "a1 b1", theirs: "a1 b1", merged: "a1 b1" },
  { name: "both added", base: "a1", mine: "a1 b1", theirs: "a1 c1", merged: "a1 b1 c1" },
  { name: "one removed, the other added", base: "a1 b1", mine: "a1", theirs: "a1 b1 c1", merged: "a1 c1" },
  { name: "the other removed", base: "a1 b1", mine: "a1 b1 c1", theirs: "a1", merged: "a1 c1" },
  { name: "each gave another entry a new value", base: "a1 b1", mine: "a2 b1", theirs: "a1 b2", merged: "a2 b2" },
  { name: "both gave one entry a new value", base: "a1", mine: "a2", theirs: "a3", merged: "a2" },
  { name: "one moved what the other removed", base: "a1 b1", mine: "a2", theirs: "b2", merged: "" },
  { name: "nothing is known of earlier lists", base: "", mine: "a1 b1", theirs: "b2 c1", merged: "a1 b1 c1" },
])("$name", ({ base, mine, theirs, merged }) => {
  expect(mergeList(list(base), list(mine), list(theirs))).toEqual(list(merged));
});

test.each([
  { name: "an addition has arrived", base: "a1", sent: "a1 b1", theirs: "a1 b1 c1", agreed: "a1 b1" },
  { name: "a removal has arrived", base: "a1 b1", sent: "a1", theirs: "a1 c1", agreed: "a1" },
  { name: "nothing has arrived", base: "a1 b1", sent: "a2 c1", theirs: "a1 b1", agreed: "a1 b1" },
])("after an upload without an answer: $name", ({ base, sent, theirs, agreed }) => {
  expect(withArrived(list(base), list(sent), list(theirs))).toEqual(list(agreed));
});
