import { expect, test } from "vitest";
import { placeOnScreen } from "./placeOnScreen.ts";

const laptop = { x: 0, y: 30, width: 1400, height: 900 };
const monitor = { x: 1400, y: 0, width: 2000, height: 1200 };

test.each([
  { name: "without a place is centred", place: {}, areas: [laptop, monitor], wanted: { x: 200, y: 80 } },
  { name: "stays on its second screen", place: { x: 1500, y: 9 }, areas: [laptop, monitor], wanted: { x: 1500, y: 9 } },
  { name: "stays at an edge", place: { x: -300, y: 30 }, areas: [laptop], wanted: { x: -300, y: 30 } },
  { name: "across two screens stays", place: { x: 600, y: 40 }, areas: [laptop, monitor], wanted: { x: 600, y: 40 } },
  { name: "with its X beyond the edge comes in", place: { x: 600, y: 40 }, areas: [laptop], wanted: { x: 400, y: 40 } },
  { name: "whose screen is gone comes back", place: { x: 1500, y: 9 }, areas: [laptop], wanted: { x: 200, y: 80 } },
  { name: "with its title above comes back", place: { x: 100, y: -200 }, areas: [laptop], wanted: { x: 200, y: 80 } },
])("a window $name", ({ place, areas, wanted }) => {
  const size = { width: 1000, height: 800 };
  expect(placeOnScreen({ ...size, ...place }, areas, false)).toEqual({ ...size, ...wanted });
});

test("a window larger than the screen is made to fit, with its title bar", () => {
  const small = { x: 0, y: 0, width: 1366, height: 768 };
  const fitting = { x: 0, y: 40, width: 1366, height: 688 };
  const size = { width: 1440, height: 900 };
  expect(placeOnScreen(size, [small], false)).toEqual(fitting);
  expect(placeOnScreen({ x: -40, y: 20, ...size }, [small], true)).toEqual(fitting);
  // Full screen by the window manager's own command.
  expect(placeOnScreen(small, [small], true)).toEqual(fitting);
});

test("a window without room for its title bar above it is centred", () => {
  const size = { width: 1000, height: 800 };
  expect(placeOnScreen({ x: 0, y: 0, ...size }, [monitor], true)).toEqual({ x: 1900, y: 200, ...size });
});

test.each([
  { name: "on X11, without a title bar", place: { x: 0, y: 30, width: 700, height: 900 }, isFramed: true },
  { name: "on Windows", place: { x: -7, y: 30, width: 714, height: 907 }, isFramed: false },
])("a window that fills half the screen stays there $name", ({ place, isFramed }) => {
  expect(placeOnScreen(place, [laptop], isFramed)).toEqual(place);
});
