import { PNG } from "pngjs";
import { expect, test } from "vitest";
import { captureNote } from "./captureNote.ts";

/** A page one pixel wide whose every row has its own number as its colour. */
function createPage(heightPx: number, ratio: number, viewHeight: number) {
  let offset = 0;
  return {
    async evaluate(script: string) {
      if (script === "innerHeight") return viewHeight;
      const wanted = /viewPageScrollToTop\((\d+)\)/.exec(script)?.[1];
      if (wanted) offset = Math.max(0, Math.min(Number(wanted), heightPx - viewHeight));
      return offset;
    },
    async capture() {
      const screen = new PNG({ width: 1, height: viewHeight * ratio });
      for (let row = 0; row < screen.height; row++)
        screen.data.writeUInt32BE((offset * ratio + row) * 256 + 255, row * 4);
      return PNG.sync.write(screen);
    },
  };
}

test.each([
  [300, 1, 600],
  [600, 1, 600],
  [601, 1, 600],
  [1500, 2, 600],
  [1300, 1.5, 600],
  // Zoomed to 150 %.
  [1300, 1.5, 400],
])("a note of %i pixels at the ratio %d has every row once, %i at a time", async (heightPx, ratio, viewHeight) => {
  const { data, height } = PNG.sync.read(await captureNote(createPage(heightPx, ratio, viewHeight), heightPx));
  expect(height).toBe(heightPx * ratio);
  const rows = Array.from({ length: height }, (_each, row) => data.readUInt32BE(row * 4) >>> 8);
  expect(rows).toEqual([...rows.keys()]);
});
