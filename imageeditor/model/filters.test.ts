import { expect, test } from "vitest";
import { applyFilters, type Filters, toStencil } from "./filters.ts";

const row = (values: number[]) => ({ data: new Uint8ClampedArray(values), width: values.length / 4, height: 1 });
const gray = (...levels: number[]) => levels.flatMap((level) => [level, level, level, 255]);

test.each<[Filters, before: number[], after: number[]]>([
  [{ Grayscale: true }, [0, 255, 0, 9], [182, 182, 182, 9]],
  [{ Invert: true }, [0, 55, 255, 9], [255, 200, 0, 9]],
  [{ Sepia: true }, gray(100), [135, 120, 94, 255]],
  [{ Brightness: { amount: 100 } }, gray(10, 200), gray(110, 255)],
  [{ RemoveWhite: { amount: 10 }, Invert: true }, gray(245, 244), [10, 10, 10, 0, ...gray(11)]],
  [{ ColorFilter: { amount: 5, color: "#0a0a0a" } }, gray(12, 20), [12, 12, 12, 0, ...gray(20)]],
  [{ Tint: { amount: 50, color: "#c80000" } }, gray(100), [150, 50, 50, 255]],
  [{ Multiply: { color: "#ff3300" } }, gray(100), [100, 20, 0, 255]],
  [{ Blend: { color: "#ff3300", mode: "Difference" } }, gray(100), [155, 49, 100, 255]],
  [{ Pixelate: { amount: 2 } }, gray(0, 100, 70), gray(50, 50, 70)],
  [{ Blur: true }, gray(0, 90, 0, 0), gray(30, 30, 30, 0)],
  [{ Blur: true }, [...gray(255), 0, 0, 0, 0], [255, 255, 255, 170, 255, 255, 255, 85]],
  [{ Sharpen: true }, gray(100, 100, 120, 120), gray(100, 80, 140, 120)],
  [{ Emboss: true }, gray(100, 100, 120), gray(100, 140, 160)],
])("%j", (filters, before, after) => {
  const pixels = row(before);
  applyFilters(pixels, filters);
  expect([...pixels.data]).toEqual(after);
});

test.each<[Filters, number[]]>([
  [{ Pixelate: { amount: 2 } }, [50, 50, 50]],
  [{ Emboss: true }, [200, 200, 200]],
])("%j can be seen on a photo", (filters, after) => {
  const photo = row(Array.from({ length: 4000 }, (_, x) => gray(x % 8 < 4 ? 0 : 100)).flat());
  applyFilters(photo, filters);
  expect([1, 2, 3].map((x) => photo.data[4 * x])).toEqual(after);
});

test("a mask speaks by its transparency, and without any by its brightness", () => {
  const [opaque, cutOut] = [row(gray(0, 255)), row([...gray(0), 255, 255, 255, 0])];
  for (const mask of [opaque, cutOut]) toStencil(mask);
  expect([opaque.data[3], opaque.data[7], cutOut.data[3], cutOut.data[7]]).toEqual([0, 255, 255, 0]);
});
