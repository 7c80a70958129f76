import { expect, test } from "vitest";
import { WheelSteps } from "./WheelSteps.ts";

const FRAME_MS = 16;
const flick = [1, 4, 12, 30, 45, 40, 25, 12, 5, 2, 1, 1];

test.each([
  { what: "a mouse's notches, turned quickly", turns: [100, 100, 100], pauseMs: FRAME_MS, steps: 3 },
  { what: "a flick on a touchpad", turns: flick, pauseMs: FRAME_MS, steps: 1 },
  { what: "notches that a Mac reports as short turns", turns: [4, 4, 4], pauseMs: 150, steps: 3 },
  { what: "the same, turned quickly", turns: [4, 12, 40, 80], pauseMs: 50, steps: 4 },
  { what: "slow ones with Ctrl", turns: [4, 4, 4], pauseMs: 150, ctrlKey: true, steps: 3 },
  {
    what: "a pinch to twice the size",
    turns: Array<number>(20).fill(-3.5),
    pauseMs: FRAME_MS,
    ctrlKey: true,
    steps: 7,
  },
])("$what: $steps", ({ turns, pauseMs, ctrlKey = false, steps }) => {
  const wheel = new WheelSteps();
  const found = turns.filter((deltaY, index) => wheel.isStep({ deltaY, ctrlKey, timeStamp: index * pauseMs }));
  expect(found).toHaveLength(steps);
});
