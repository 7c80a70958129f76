import { toDrawableAddress } from "../../../base/index.ts";

/** Drawn so much finer than it shows, a formula is sharp on paper. */
const PIXEL_RATIO = 3;
const MAX_SIDE_PX = 8_000;

interface FinePicture {
  dataUrl: string;
  /** Its pixels for each one of the picture's natural width. */
  pixelRatio: number;
}

/** A PNG of the picture; nothing when it cannot be drawn. */
async function drawAsPng(address: string): Promise<FinePicture | undefined> {
  const image = Object.assign(new Image(), { src: toDrawableAddress(address) });
  try {
    await image.decode();
    // A picture that has only a view box tells its proportions when it is laid out.
    image.style.cssText = "position: fixed; visibility: hidden";
    const { width, height } = document.body.appendChild(image).getBoundingClientRect();
    const canvas = document.createElement("canvas");
    const naturalHeight = image.naturalWidth / (width / height || 1);
    const pixelRatio = Math.min(PIXEL_RATIO, MAX_SIDE_PX / Math.max(image.naturalWidth, naturalHeight));
    canvas.width = image.naturalWidth * pixelRatio;
    canvas.height = naturalHeight * pixelRatio;
    if (canvas.width === 0 || canvas.height === 0) return undefined;
    canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return { dataUrl: canvas.toDataURL("image/png"), pixelRatio };
  } catch {
    // The caller keeps the picture as it is.
    return undefined;
  } finally {
    image.remove();
  }
}

export function svgToPng(svg: string): Promise<FinePicture | undefined> {
  return drawAsPng(`data:image/svg+xml,${encodeURIComponent(svg)}`);
}
