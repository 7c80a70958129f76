import { PNG } from "pngjs";
import { expect, test } from "vitest";
import { captureNote } from "./captureNote.ts";

/** A page one pixel wide whose every row has its own number as its colour. */
function createPage(heightPx: number, ratio: number) {
  let offset = 0;
  return {
    async evaluate(script: string) {
      const wanted = /viewPageScrollToTop\((\d+)\)/.exec(script)?.[1];
      if (wanted) offset = Math.max(0, Math.min(Number(wanted), heightPx - 600));
      return offset;
    },
    async capture() {
      const screen = new PNG({ width: 1, height: 600 * ratio });
      for (let row = 0; row < screen.height; row++)
        screen.data.writeUInt32BE((offset * ratio + row) * 256 + 255, row * 4);
      return PNG.sync.write(screen);
    },
  };
}

test.each([
  [300, 1],
  [600, 1],
  [601, 1],
  [1500, 2],
  [1300, 1.5],
])("a note of %i pixels at the ratio %d has every row once", async (heightPx, ratio) => {
  const { data, height } = PNG.sync.read(await captureNote(createPage(heightPx, ratio), heightPx));
  expect(height).toBe(heightPx * ratio);
  const rows = Array.from({ length: height }, (_each, row) => data.readUInt32BE(row * 4) >>> 8);
  expect(rows).toEqual([...rows.keys()]);
});
