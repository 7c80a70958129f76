import { expect, test } from "vitest";
import { applyScale, dragBy, initialImageView, stepScale } from "./imageViewState.ts";

test.each([
  [100, 110, 90],
  [95, 100, 86],
  [105, 115, 100],
  [37, 40, 34],
  [493, 500, 444],
  [500, 500, 450],
  [10, 11, 10],
  [6, 7, 6],
])("from %i%% the zoom goes up to %i and down to %i", (scale, up, down) => {
  expect([stepScale(scale, 1), stepScale(scale, -1)]).toEqual([up, down]);
});

test("a picture moves only as far as it reaches beyond its area", () => {
  const area = { width: 1480, height: 600 };
  const fitted = applyScale({ ...initialImageView, width: 4000, height: 1000, defaultScale: 37 }, 0, area);
  expect(dragBy(fitted, 50, 50)).toMatchObject({ dx: 0, dy: 0 });

  const zoomed = applyScale(fitted, 100, area);
  expect(dragBy(zoomed, 2, 0)).toMatchObject({ dx: 2, dy: 0 });
  expect(dragBy(zoomed, -10, 0).dx).toBeCloseTo(-23, 0);
  const atEdge = dragBy(zoomed, 900, -900);
  expect(atEdge).toMatchObject({ dx: 1260, dy: -200 });
  expect(applyScale(atEdge, 80, area)).toMatchObject({ dx: 860, dy: -100 });
});
