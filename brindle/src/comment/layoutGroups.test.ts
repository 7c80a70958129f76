/*
 * Checks the layout of cards and badges with plain boxes that have never been laid out.
 */
import { expect, test } from "vitest";
import { layoutBadges, layoutCards } from "./layoutGroups.ts";

const boxesAt = (anchors: (number | undefined)[], height: number) =>
  anchors.map((anchorTop) => ({ anchorTop, top: undefined, height, count: 2 }));

// In the second case card 1 gets 200 - 20 - 100 = 80, and card 0 gets 80 - 120 = -40.
test.each([
  { name: "cards of one line are stacked", anchors: [10, 10, 500], start: 0, tops: [10, 130, 500] },
  { name: "the highlighted card pushes others up", anchors: [0, 200, 200], start: 2, tops: [-40, 80, 200] },
  { name: "a card without an anchor covers none", anchors: [0, undefined], start: 0, tops: [0, 120] },
])("$name", ({ anchors, start, tops }) => {
  expect(layoutCards(boxesAt(anchors, 100), start)).toEqual(tops);
});

// The first floor is 0 + 16 + 4 = 20, so 20 no longer touches.
test("badges that would touch show their sum", () => {
  expect(layoutBadges(boxesAt([0, 10, undefined, 20], 16)).map(({ count }) => count)).toEqual([6, 0, 0, 2]);
});
