import { toDrawableAddress } from "../../../base/index.ts";

/** A PNG data address of the picture at its natural width; nothing when it cannot be drawn. */
async function base64SvgToBase64Png(dataUrl: string): Promise<string | undefined> {
  const image = Object.assign(new Image(), { src: toDrawableAddress(dataUrl) });
  try {
    await image.decode();
    // A picture that has only a view box tells its proportions when it is laid out.
    image.style.cssText = "position: fixed; visibility: hidden";
    const { width, height } = document.body.appendChild(image).getBoundingClientRect();
    const canvas = document.createElement("canvas");
    canvas.width = image.naturalWidth;
    canvas.height = image.naturalWidth / (width / height || 1);
    if (canvas.width === 0 || canvas.height === 0) return undefined;
    canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/png");
  } catch {
    // The caller keeps the picture as it is.
    return undefined;
  } finally {
    image.remove();
  }
}

export function svgToBase64Png(svg: string): Promise<string | undefined> {
  return base64SvgToBase64Png(`data:image/svg+xml,${encodeURIComponent(svg)}`);
}
