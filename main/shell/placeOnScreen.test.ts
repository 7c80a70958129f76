import { expect, test } from "vitest";
import { placeOnScreen } from "./placeOnScreen.ts";

const laptop = { x: 0, y: 30, width: 1400, height: 900 };
const monitor = { x: 1400, y: 0, width: 2000, height: 1200 };

test.each([
  { name: "without a place is centred", place: {}, areas: [laptop, monitor], wanted: { x: 200, y: 80 } },
  { name: "stays on its second screen", place: { x: 1500, y: 9 }, areas: [laptop, monitor], wanted: { x: 1500, y: 9 } },
  { name: "whose screen is gone comes back", place: { x: 1500, y: 9 }, areas: [laptop], wanted: { x: 200, y: 80 } },
])("a window $name", ({ place, areas, wanted }) => {
  const size = { width: 1000, height: 800 };
  expect(placeOnScreen({ ...size, ...place }, areas)).toEqual({ ...size, ...wanted });
});

test("a window larger than the screen is made to fit, with its title bar", () => {
  const small = { x: 0, y: 0, width: 1366, height: 768 };
  expect(placeOnScreen({ width: 1440, height: 900 }, [small])).toEqual({ x: 0, y: 40, width: 1366, height: 688 });
});
