import { expect, test } from "vitest";
import { cutIntoPages } from "./cutIntoPages.ts";

/** Black lines of 20 rows, 20 apart. */
async function drawLines(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d") ?? expect.unreachable();
  context.fillStyle = "white";
  context.fillRect(0, 0, width, height);
  context.fillStyle = "black";
  for (let top = 10; top < height; top += 40) context.fillRect(5, top, width / 2, 20);
  return canvas.convertToBlob();
}

test("a long screenshot is cut between its lines, and a phone's screen stays whole", async () => {
  const pieces = await cutIntoPages(await drawLines(100, 1000), 0.3);
  const heights = await Promise.all(pieces.map(async ({ file }) => (await createImageBitmap(file)).height));
  expect(heights.map((height) => height / 1000)).toEqual(pieces.map(({ part }) => part));
  const ends = heights.map((_height, index) => heights.slice(0, index + 1).reduce((sum, height) => sum + height, 0));
  // The middles of the last gaps that a page reaches.
  for (const [index, middle] of [280, 560, 840, 1000].entries())
    expect(Math.abs((ends[index] ?? 0) - middle)).toBeLessThan(5);
  expect(await cutIntoPages(await drawLines(450, 1000), 0.3)).toEqual([]);
});
