import { expect, test } from "vitest";
import { shrinkPhoto } from "./shrinkPhoto.ts";

/** What a camera adds that was held upright: "turn it to the right". */
const TURN = [255, 225, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6];

test.each([
  { name: "is finer than paper shows it", shownPx: 96, widthPx: 300 },
  { name: "only has to be turned", shownPx: 900, widthPx: 1000 },
])("a photo that $name is drawn anew", async ({ shownPx, widthPx }) => {
  const canvas = new OffscreenCanvas(2000, 1000);
  canvas.getContext("2d")?.fillRect(0, 0, 9, 9);
  const drawn = await canvas.convertToBlob({ type: "image/jpeg" });
  const photo = new Blob([drawn.slice(0, 2), Uint8Array.of(...TURN, 0, 0, 0, 0, 0, 0), drawn.slice(2)], drawn);
  const image = document.body.appendChild(new Image(shownPx));
  image.src = URL.createObjectURL(photo);
  await image.decode();

  await shrinkPhoto(image);
  const file = await (await fetch(image.src)).blob();
  // Without the turn that was noted.
  const { width, height } = await createImageBitmap(file, { imageOrientation: "none" });
  expect([file.type, width, height]).toEqual(["image/jpeg", widthPx, widthPx * 2]);
  image.remove();
});

test.each([
  { name: "photo becomes a JPEG", noise: 255, type: "image/jpeg" },
  { name: "screenshot stays as it is", noise: 0, type: "image/png" },
])("a PNG that holds a $name", async ({ noise, type }) => {
  const canvas = new OffscreenCanvas(1000, 1000);
  const pixels = new ImageData(1000, 1000);
  for (let at = 0; at < pixels.data.length; at++) pixels.data[at] = at % 4 === 3 ? 255 : Math.random() * noise;
  canvas.getContext("2d")?.putImageData(pixels, 0, 0);
  const image = document.body.appendChild(new Image(200));
  image.src = URL.createObjectURL(await canvas.convertToBlob());
  await image.decode();
  await shrinkPhoto(image);
  expect((await (await fetch(image.src)).blob()).type).toBe(type);
  image.remove();
});
