import { strToU8 } from "fflate";
import { expect, test } from "vitest";
import { getImageDim } from "./pictures.ts";

/** "Turn to the right to see it", as cameras note it. */
const TURNED = strToU8("\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0", true);

test("a photo that was taken upright stands upright, since Word doesn't turn it", async () => {
  const canvas = new OffscreenCanvas(40, 20);
  const context = canvas.getContext("2d");
  if (context) context.fillStyle = "white";
  context?.fillRect(20, 0, 20, 20);
  const file = await canvas.convertToBlob({ type: "image/jpeg" });
  const photo = new Blob([file.slice(0, 2), TURNED as BlobPart, file.slice(2)]);
  const dim = await getImageDim({ width: 0, height: 0 }, await photo.arrayBuffer());
  expect(dim).toMatchObject({ width: 20, height: 40, type: "jpg" });
  const shown = await createImageBitmap(new Blob([dim?.buffer as BlobPart]), { imageOrientation: "none" });
  const view = new OffscreenCanvas(20, 40).getContext("2d");
  view?.drawImage(shown, 0, 0);
  const isWhite = (y: number) => (view?.getImageData(10, y, 1, 1).data[0] ?? -1) > 99;
  expect([isWhite(5), isWhite(35)]).toEqual([false, true]);
});
