import type { Unzipped } from "fflate";

/** Of all pictures together. Those who show more wait for it, and so does their window. */
const MOST_BYTES = 10_000_000;
const MOST_DOTS = 50_000_000;
const PICTURE = /\.(?:bmp|gif|jpe?g|png|webp)$/i;

async function shrink(bytes: Uint8Array<ArrayBuffer>, type: string, mostDots: number) {
  const picture = await createImageBitmap(new Blob([bytes]));
  const scale = Math.min(1, Math.sqrt(mostDots / (picture.width * picture.height)));
  const canvas = new OffscreenCanvas(Math.ceil(picture.width * scale), Math.ceil(picture.height * scale));
  const brush = canvas.getContext("2d") as OffscreenCanvasRenderingContext2D;
  brush.imageSmoothingQuality = "high";
  brush.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const shrunk = await canvas.convertToBlob({ type, quality: 0.8 });
  return shrunk.size < bytes.length ? new Uint8Array(await shrunk.arrayBuffer()) : bytes;
}

/** Makes the pictures of a package that is full of them as small as a preview needs them. */
export async function shrinkPictures(files: Unzipped): Promise<void> {
  const pictures = Object.entries(files).filter(([name]) => PICTURE.test(name));
  if (pictures.reduce((sum, [, { length }]) => sum + length, 0) < MOST_BYTES) return;
  for (const [name, bytes] of pictures) {
    // Browsers look into a picture for its type. Only the second can be transparent.
    const type = /\.jpe?g$/i.test(name) ? "image/jpeg" : "image/webp";
    // What can't be read stays as it is.
    files[name] = await shrink(new Uint8Array(bytes), type, MOST_DOTS / pictures.length).catch(() => bytes);
  }
}
