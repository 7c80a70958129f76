// A freehand drawing stored with a block. It fits only the width at which it was drawn, and expires with the next edit.
import { toDrawableAddress } from "../../../base/index.ts";
import { MARKER_WIDTH_EXPAND } from "../constant/marker.ts";
import type { BlockData } from "../text/BlockData.ts";
import { getElementByClass, hasClass } from "../utils/dom.ts";
import { findBlockTool, getBlockContent, getBlockToolsContainer } from "./blockElement.ts";

const SHOWN_CLASS = "editor-block-show-marker-image";
const EXPIRED_CLASS = "editor-block-marker-expired";
const SHOW_EXPIRED_CLASS = "editor-block-show-marker-expired";
const IMAGE_CLASS = "editor-block-marker-image";
const DEFAULT_WIDTH_PX = 720;

/** All three fields, or none. */
export function getBlockMarker(block: HTMLElement): Pick<BlockData, "markerData" | "markerWidth" | "markerExpired"> {
  const { marker, markerWidth, markerExpired } = block.dataset;
  if (marker === undefined) return {};
  return { markerData: marker, markerWidth: Number(markerWidth), markerExpired: markerExpired === "true" };
}

/** Shows the drawing; an empty `svg` removes it. */
export function updateBlockMarker(block: HTMLElement, svg: string, width: number, expired: boolean): void {
  if (!svg && block.dataset.marker === undefined) return;
  block.classList.toggle(SHOWN_CLASS, !!svg);
  block.classList.toggle(EXPIRED_CLASS, !!svg && expired);
  if (svg) {
    // As a picture, never as markup: the drawing comes from the document.
    const image = getElementByClass(getBlockToolsContainer(block, true), IMAGE_CLASS, "img");
    image.setAttribute("src", toDrawableAddress(`data:image/svg+xml,${encodeURIComponent(svg)}`));
    image.setAttribute("alt", "");
    Object.assign(block.dataset, { marker: svg, markerWidth: width, markerExpired: expired });
  } else {
    findBlockTool(block, IMAGE_CLASS)?.remove();
    for (const key of ["marker", "markerWidth", "markerExpired"]) delete block.dataset[key];
  }
  updateBlockWidth(block, svg, width);
}

function isMarkerVisible(block: HTMLElement): boolean {
  return hasClass(block, SHOWN_CLASS) && (!hasClass(block, EXPIRED_CLASS) || isExpiredMarkerVisible(block));
}

/** Holds the content at the drawing's width while the drawing is visible, and frees it otherwise. */
export function updateBlockWidth(block: HTMLElement, svg: string, width: number): void {
  const content = getBlockContent(block);
  const fixed = !!svg && isMarkerVisible(block);
  const widthPx = width || DEFAULT_WIDTH_PX;
  content.style.width = fixed ? `${widthPx}px` : "";
  findBlockTool(block, IMAGE_CLASS)?.style.setProperty("width", fixed ? `${widthPx + 2 * MARKER_WIDTH_EXPAND}px` : "");
  block.style.height = "";
  if (!fixed) return;
  // The content now lies outside the flow. Its height is known only when the block is in the page.
  setTimeout(() => {
    if (block.isConnected && isMarkerVisible(block)) block.style.height = `${content.offsetHeight}px`;
  });
}

export function setExpiredMarkerVisible(block: HTMLElement, visible: boolean): void {
  block.classList.toggle(SHOW_EXPIRED_CLASS, visible);
  const { markerData = "", markerWidth = 0 } = getBlockMarker(block);
  updateBlockWidth(block, markerData, markerWidth);
}

export function isExpiredMarkerVisible(block: HTMLElement): boolean {
  return hasClass(block, SHOW_EXPIRED_CLASS);
}
