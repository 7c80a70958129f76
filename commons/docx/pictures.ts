import { ImageRun } from "docx";
import { strFromU8, strToU8 } from "fflate";
import { imageSize } from "image-size";
import { cutIntoPages, MAX_SLIMNESS } from "../support/cutIntoPages.ts";
import type { Picture } from "./DocxExportOptions.ts";

const WORD_TYPES = ["png", "jpg", "gif", "bmp"] as const;
const UNKNOWN_SIZE = { width: 345, height: 230 };
const GAP_PX = 20;
/** Takes the 720 pixels of a note to the width between the margins of the page. */
const PAGE_SCALE = 0.87;
/** Of the 864 between the margins, the heading above a picture needs a part. Word cuts off what is taller than all. */
const MAX_HEIGHT_PX = 780;
const JPEG_QUALITY = 0.92;

/** A picture that Word can show, with its size in pixels. */
export interface ImageDim {
  width: number;
  height: number;
  buffer: Uint8Array;
  type: (typeof WORD_TYPES)[number];
}

function measure(buffer: Uint8Array) {
  try {
    return imageSize(buffer);
  } catch {
    // Not a picture, such as a server's error page: it counts as missing.
    return undefined;
  }
}

/** As a page's decoder shows it. Nothing where it can't. */
async function redraw(buffer: Uint8Array, type: string): Promise<Uint8Array | undefined> {
  try {
    const bitmap = await createImageBitmap(new Blob([buffer as BlobPart]));
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
    bitmap.close();
    return new Uint8Array(await (await canvas.convertToBlob({ type, quality: JPEG_QUALITY })).arrayBuffer());
  } catch {
    return undefined;
  }
}

/** Word knows few formats, and ignores the turn that a camera has noted in the file. */
async function toWordPicture(original: Uint8Array): Promise<Uint8Array | undefined> {
  const found = measure(original);
  const isKnown = WORD_TYPES.some((known) => known === found?.type);
  if (isKnown && (found?.orientation ?? 1) === 1) return original;
  // As a PNG, a photo would be many times as large.
  const redrawn = await redraw(original, found?.type === "jpg" ? "image/jpeg" : "image/png");
  return redrawn ?? (isKnown ? original : undefined);
}

/** A stored side stays, and a missing one follows the picture's proportions. Nothing when Word could not show it. */
export async function getImageDim(
  stored: { width: number; height: number },
  picture: Picture,
): Promise<ImageDim | undefined> {
  const { bytes, pixelRatio } = "bytes" in picture ? picture : { bytes: picture, pixelRatio: 1 };
  const buffer = await toWordPicture(new Uint8Array(bytes));
  const measured = buffer && measure(buffer);
  const type = WORD_TYPES.find((known) => known === measured?.type);
  if (!buffer || !type) return undefined;
  const own =
    measured?.width && measured.height
      ? { width: measured.width / pixelRatio, height: measured.height / pixelRatio }
      : UNKNOWN_SIZE;
  const width = stored.width || (stored.height ? (own.width * stored.height) / own.height : own.width);
  return { width, height: stored.height || (own.height * width) / own.width, buffer, type };
}

/** Fits pictures that stand side by side into the width. */
export function reCalculateImageDims(dims: ImageDim[], contentWidth: number): ImageDim[] {
  const room = Math.max(contentWidth - GAP_PX * (dims.length - 1), dims.length);
  const scale = Math.min(1, room / dims.reduce((sum, { width }) => sum + width, 0)) * PAGE_SCALE;
  return dims.map((dim) => ({ ...dim, width: dim.width * scale, height: dim.height * scale }));
}

/** A picture that would be too small to read on one page, as the pieces that go on several. Any other stays whole. */
export async function cutForPages(dim: ImageDim): Promise<ImageDim[]> {
  // It costs the time to decode a photo to learn this from its file.
  if (dim.height <= Math.max(MAX_HEIGHT_PX, dim.width * MAX_SLIMNESS)) return [dim];
  const type = dim.type === "jpg" ? "jpg" : "png";
  const file = new Blob([dim.buffer as BlobPart], { type: type === "jpg" ? "image/jpeg" : "image/png" });
  // Where nothing can be drawn, it is made smaller too.
  const pieces = await cutIntoPages(file, MAX_HEIGHT_PX / dim.height).catch(() => []);
  const dims = pieces.map(async ({ file, part }) => {
    return { ...dim, type, height: dim.height * part, buffer: new Uint8Array(await file.arrayBuffer()) } as const;
  });
  return dims.length > 0 ? Promise.all(dims) : [dim];
}

/**
 * The pictures of one document. The writer reads each byte that it gets several times, for some tenths of a second a photo.
 * So it gets only a picture's number, and the picture is put into the finished package.
 */
export class PackedPictures {
  private readonly pictures: Uint8Array[] = [];

  createRun({ type, buffer, width, height }: ImageDim): ImageRun {
    const isSame = (known: Uint8Array) =>
      known.length === buffer.length && known.every((byte, index) => byte === buffer[index]);
    const found = this.pictures.findIndex(isSame);
    const number = found < 0 ? this.pictures.push(buffer) - 1 : found;
    const scale = Math.min(1, MAX_HEIGHT_PX / height);
    const transformation = { width: width * scale, height: height * scale };
    return new ImageRun({ type, data: strToU8(`picture ${number}`), transformation });
  }

  putInto(parts: Record<string, Uint8Array>): void {
    for (const [name, part] of Object.entries(parts)) {
      const number = name.startsWith("word/media/") && /^picture (\d+)$/.exec(strFromU8(part))?.[1];
      if (number) parts[name] = this.pictures[Number(number)] ?? part;
    }
  }
}
