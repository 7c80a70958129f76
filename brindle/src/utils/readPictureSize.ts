import { imageSize } from "image-size";

/** Of a photo it also holds a small one and the camera's notes. */
const HEADER_BYTES = 512 * 1024;

export interface PictureSize {
  width: number;
  height: number;
}

/** In which the browser is going to show it, without reading the whole file. Nothing when only loading can tell. */
export async function readPictureSize(file: Blob): Promise<PictureSize | undefined> {
  if (!file.type.startsWith("image/") || file.type.includes("svg")) return undefined;
  try {
    const {
      width,
      height,
      orientation = 1,
    } = imageSize(new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer()));
    // From the fifth on, the camera was held upright.
    return orientation < 5 ? { width, height } : { width: height, height: width };
  } catch {
    // Not a picture of a known kind.
    return undefined;
  }
}
