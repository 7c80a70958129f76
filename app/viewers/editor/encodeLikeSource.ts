const QUALITY = 0.92;
const STRIP_PX = 256;

/** Read in strips: a photograph's pixels take a hundred megabytes. */
function isOpaque(context: OffscreenCanvasRenderingContext2D, { width, height }: OffscreenCanvas): boolean {
  for (let top = 0; top < height; top += STRIP_PX) {
    const { data } = context.getImageData(0, top, width, Math.min(STRIP_PX, height - top));
    for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return false;
  }
  return true;
}

/** The image editor gives back a PNG. For a photograph that is many times the size of the JPEG that it was. */
export async function encodeLikeSource(file: File, bitmap: ImageBitmap, sourceType: string): Promise<File> {
  if (sourceType !== "image/jpeg") return file;
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext("2d", { willReadFrequently: true });
  context?.drawImage(bitmap, 0, 0);
  if (!context || !isOpaque(context, canvas)) return file;
  const photo = await canvas.convertToBlob({ type: sourceType, quality: QUALITY });
  return new File([photo], file.name.replace(/\.\w+$/, ".jpg"), { type: sourceType });
}
