import { expect, test } from "vitest";
import { chooseBounds } from "./windowBounds.ts";

test.each([
  [{}, [1280, 720], { width: 1024, height: 800 }],
  [{}, [2560, 1400], { width: 1706, height: 1050 }],
  [{ x: 5, y: 0, width: 250, height: 200 }, [2560, 1400], { x: 5, y: 0, width: 300, height: 300 }],
  [{ x: null, width: "wide" }, [1280, 720], { width: 1024, height: 800 }],
] as const)("remembered %j on a screen of %j", (remembered, [width, height], expected) => {
  expect(chooseBounds(remembered, { width, height }, { width: 1024, height: 800 })).toEqual(expected);
});
