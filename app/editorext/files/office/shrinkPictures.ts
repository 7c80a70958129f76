import { sumBy } from "es-toolkit";
import type { Unzipped } from "fflate";

/** Of all pictures together. Those who show more wait for it, and so does their window. */
const MOST_BYTES = 10_000_000;
const MOST_DOTS = 50_000_000;
/** The browser reads and writes several at once. A large photo takes a hundred megabytes meanwhile. */
const WORKERS = 4;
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
export async function shrinkPictures(files: Unzipped, uses?: Map<string, number>): Promise<void> {
  const pictures = Object.entries(files).filter(([name]) => PICTURE.test(name));
  const usesOf = (name: string) => uses?.get(name) ?? 1;
  if (sumBy(pictures, ([name, { length }]) => length * usesOf(name)) < MOST_BYTES) return;
  const mostDots = MOST_DOTS / sumBy(pictures, ([name]) => usesOf(name));
  const work = async () => {
    for (let next; (next = pictures.pop());) {
      const [name, bytes] = next;
      // Browsers look into a picture for its type. Only the second can be transparent.
      const type = /\.jpe?g$/i.test(name) ? "image/jpeg" : "image/webp";
      // What can't be read stays as it is.
      files[name] = await shrink(new Uint8Array(bytes), type, mostDots).catch(() => bytes);
    }
  };
  await Promise.all(Array.from({ length: WORKERS }, work));
}
