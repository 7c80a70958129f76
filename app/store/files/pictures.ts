import { isDrawableBlob, Logger } from "../../../base/index.ts";

/** Through an image element, which unlike `createImageBitmap` also decodes vector pictures. */
export async function loadPicture(file: Blob): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = URL.createObjectURL((await isDrawableBlob(file)) ? file : new Blob());
  try {
    await picture.decode();
    return picture;
  } finally {
    URL.revokeObjectURL(picture.src);
  }
}

export function createCanvasContext(width: number, height: number): CanvasRenderingContext2D | null {
  return Object.assign(document.createElement("canvas"), { width, height }).getContext("2d");
}

/** The middle of the picture as a PNG of exactly that size. Null for a picture that can't be read. */
export async function cropImageFile(file: Blob, width: number, height: number): Promise<File | null> {
  let picture: HTMLImageElement;
  try {
    picture = await loadPicture(file);
  } catch (err) {
    Logger.error("file to image failed", { err });
    return null;
  }
  const context = createCanvasContext(width, height);
  if (!context || !picture.width || !picture.height || !width || !height) return null;

  const aspect = width / height;
  const cropWidth = Math.min(Math.floor(picture.height * aspect), picture.width);
  const cropHeight = cropWidth / aspect;
  const left = (picture.width - cropWidth) / 2;
  const top = (picture.height - cropHeight) / 2;
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, left, top, cropWidth, cropHeight, 0, 0, width, height);
  const png = await new Promise<Blob | null>((resolve) => context.canvas.toBlob(resolve, "image/png"));
  return png && new File([png], "cover.png", { type: "image/png" });
}
