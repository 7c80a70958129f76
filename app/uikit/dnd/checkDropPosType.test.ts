import { expect, test } from "vitest";
import { scrollSpeed } from "./autoScroll.ts";
import { checkDropPosType, findItemAt } from "./checkDropPosType.ts";
import { placeAmongSiblings } from "./placeAmongSiblings.ts";

/** "a" to "d", each 100 high; "c" is being dragged. */
const items = Array.from("abcd", (id, index) => ({ id, top: 100 * index, bottom: 100 * index + 100 }));

test.each([
  { y: 30, mode: "enableCombine", drop: "a previous" },
  { y: 31, mode: "enableCombine", drop: "a inner" },
  { y: 70, mode: "enableCombine", drop: "a next" },
  { y: 49, mode: "plain", drop: "a previous" },
  { y: 51, mode: "plain", drop: "a next" },
  { y: 190, mode: "plain", drop: "b " },
  { y: 250, mode: "enableCombine", drop: "c " },
  { y: 310, mode: "enableCombine", drop: "d " },
  { y: -500, mode: "enableCombine", drop: "a previous" },
  { y: 900, mode: "enableCombine", drop: "d next" },
  { y: 1, mode: "onlyCombine", drop: "a inner" },
  { y: 410, mode: "onlyCombine", drop: "d " },
])("at $y with $mode: $drop", ({ y, mode, drop }) => {
  const item = findItemAt(items, y) ?? expect.unreachable();
  const options = { y, dragItemId: "c", enableCombine: mode === "enableCombine", onlyCombine: mode === "onlyCombine" };
  expect(`${item.id} ${checkDropPosType(items, item, options)}`).toBe(drop);
});

test.each([
  { dragged: "a", target: "c", position: "previous", order: "bac" },
  { dragged: "a", target: "c", position: "next", order: "bca" },
  { dragged: "c", target: "a", position: "next", order: "acb" },
  { dragged: "x", target: "a", position: "previous", order: "xabc" },
  { dragged: "a", target: "parent", position: "inner", order: "bca" },
] as const)("$dragged dropped $position $target gives $order", ({ dragged, target, position, order }) => {
  expect(placeAmongSiblings<string>(["a", "b", "c"], dragged, target, position).join("")).toBe(order);
});

test.each([
  { y: 30, bottom: 600, speed: -4 },
  { y: 300, bottom: 600, speed: 0 },
  { y: 570, bottom: 600, speed: 4 },
  { y: 700, bottom: 600, speed: 0 },
  { y: 110, bottom: 140, speed: 4 },
])("the pointer at $y of $bottom scrolls by $speed", ({ y, bottom, speed }) => {
  expect(scrollSpeed(y, { top: 0, bottom })).toBe(speed);
});
