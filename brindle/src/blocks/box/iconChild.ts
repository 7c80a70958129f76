import type { BoxNodeChild } from "./BoxClass.ts";

/** Readable on both themes: a picture inherits no colour from the text. */
const COLOR = "#8a94a6";

/** An entry of the icon table as the picture of a box. */
export function createIconChild(svg: string): BoxNodeChild {
  const src = `data:image/svg+xml,${encodeURIComponent(svg.replaceAll("currentColor", COLOR))}`;
  return { type: "image", src, attributes: { alt: "", width: "18", height: "18" } };
}
