import { imageSize } from "image-size";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";

/** Smaller ones weigh little, however a PDF stores them. */
const MIN_PIXELS = 1_000_000;
/** Gives 300 for each inch of paper. */
const PIXEL_RATIO = 300 / 96;
const QUALITY = 0.9;

/** A PNG takes much room for a photo and little for a screenshot, whose letters would suffer from being drawn anew. */
function isPhoto(contentType: string, bytesPerPixel: number): boolean {
  return ["image/jpeg", "image/webp"].includes(contentType) || (contentType === "image/png" && bytesPerPixel > 1);
}

/**
 * Draws a photo anew, as finely as paper shows it. A PDF takes a JPEG along as the file that it is, but as bare pixels when
 * the camera has only noted how to turn it, and any other kind always: twenty of those make half a gigabyte.
 */
export async function shrinkPhoto(image: HTMLImageElement): Promise<void> {
  const { src, naturalWidth, naturalHeight } = image;
  const pixels = naturalWidth * naturalHeight;
  if (pixels < MIN_PIXELS) return;
  const file = await downloadObjectToArrayBuffer(src);
  if (!file || !isPhoto(file.contentType, file.buffer.byteLength / pixels)) return;
  const scale = Math.min(1, (image.getBoundingClientRect().width * PIXEL_RATIO) / naturalWidth);
  const isUpright = () => (imageSize(new Uint8Array(file.buffer)).orientation ?? 1) === 1;
  if (scale === 0 || (scale === 1 && file.contentType === "image/jpeg" && isUpright())) return;

  const bitmap = await createImageBitmap(new Blob([file.buffer]));
  const canvas = new OffscreenCanvas(naturalWidth * scale, naturalHeight * scale);
  const context = canvas.getContext("2d");
  if (context) {
    context.imageSmoothingQuality = "high";
    // What is transparent would turn black.
    context.fillStyle = "white";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  }
  bitmap.close();
  image.src = URL.createObjectURL(await canvas.convertToBlob({ type: "image/jpeg", quality: QUALITY }));
  await image.decode();
}
