import { toDrawableAddress } from "../../../base/index.ts";
import { fromBase64, htmlToFragment } from "../../../commons/index.ts";
import { fileToDataUrl, stringToDataUrl } from "./dataUrls.ts";

const SVG_ADDRESS_PREFIX = "data:image/svg+xml;base64,";
const NO_BLOB = "Failed to get image blob";

/** An SVG that states no size gets that of its view box. Browsers would give it none, or one of their own choosing. */
async function withIntrinsicSize(src: string): Promise<string> {
  if (!src.startsWith(SVG_ADDRESS_PREFIX)) return src;
  const svg = htmlToFragment(fromBase64(src.slice(SVG_ADDRESS_PREFIX.length))).querySelector("svg");
  const viewBox = svg?.getAttribute("viewBox") ?? "";
  const [, , width, height] = viewBox.trim().split(/[\s,]+/);
  if (!svg || !width || !height || (svg.hasAttribute("width") && svg.hasAttribute("height"))) return src;
  svg.setAttribute("width", width);
  svg.setAttribute("height", height);
  return stringToDataUrl(new XMLSerializer().serializeToString(svg), "image/svg+xml");
}

export async function convertImageSrcToPng(src: string): Promise<Blob> {
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d");
  if (!context) throw new Error("failed to get context");
  const image = new Image();
  image.src = toDrawableAddress(await withIntrinsicSize(src));
  try {
    await image.decode();
    canvas.width = image.naturalWidth;
    canvas.height = image.naturalHeight;
    context.drawImage(image, 0, 0);
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
    if (blob) return blob;
  } catch (cause) {
    throw new Error(NO_BLOB, { cause });
  }
  throw new Error(NO_BLOB);
}

export async function convertImageFileToPng(file: Blob): Promise<Blob> {
  return convertImageSrcToPng(await fileToDataUrl(file));
}
