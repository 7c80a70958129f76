import { assert, expect, test } from "vitest";
import { createCanvasContext, cropImageFile, loadPicture } from "./pictures.ts";

test("a cover is the middle band of its picture", async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="1000">
    <rect width="1000" height="1000" fill="#f00"/><rect y="310" width="1000" height="380" fill="#00f"/></svg>`;
  const cover = await cropImageFile(new Blob([svg], { type: "image/svg+xml" }), 810, 300);
  const context = createCanvasContext(810, 300);
  assert(cover && context);
  const picture = await loadPicture(cover);
  context.drawImage(picture, 0, 0);
  expect([picture.width, picture.height]).toEqual([810, 300]);
  for (const [x, y] of [
    [0, 0],
    [809, 299],
  ] as const)
    expect([...context.getImageData(x, y, 1, 1).data]).toEqual([0, 0, 255, 255]);
});

test("what is no picture gives no cover", async () => {
  expect(await cropImageFile(new Blob(["text"]), 810, 300)).toBeNull();
});
