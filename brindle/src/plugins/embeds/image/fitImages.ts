// How much room the pictures of a block have, and the sizes that make them fit.
import { getBlockContent } from "../../../blocks/blockElement.ts";
import { getParentComplexBlock, isTableBlock } from "../../../blocks/blockKinds.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import { storeColumnWidths, widenColumn } from "../../../blocks/table/columnWidths.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getImages, keepImageData, readPictures, saveImageData, toImageData, writeSize } from "./Picture.ts";

export const MIN_WIDTH = 50;
/** What a picture takes beside its own width: its borders and the gap to the next. */
export const PICTURE_SPACING_PX = 4;

function getInlinePadding(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element);
  return Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight);
}

export function getImageContainerMaxWidth(block: HTMLElement): number {
  return block.clientWidth - getInlinePadding(block) - getInlinePadding(getBlockContent(block));
}

/** Width by height. */
export function getAspectRatio(image: HTMLImageElement): number {
  return image.naturalWidth / image.naturalHeight || image.width / image.height || 1;
}

/** The sizes with which the pictures make one row of equal height across the block. */
export function getRowSizes(block: HTMLElement, images: HTMLImageElement[]): { width: number; height: number }[] {
  const ratios = images.map(getAspectRatio);
  const available = getImageContainerMaxWidth(block) - PICTURE_SPACING_PX * images.length;
  const height = available / ratios.reduce((sum, ratio) => sum + ratio, 0);
  return ratios.map((ratio) => ({ width: height * ratio, height }));
}

/** On the page only: the sizes are stored with the next change to a picture of the row. */
export function fitImagesToRow(block: HTMLElement, container: HTMLElement): void {
  const stored = saveImageData(container);
  const images = getImages(block).filter((image) => image.naturalWidth > 0);
  getRowSizes(block, images).forEach((size, index) => {
    const image = images[index];
    // In a background tab the block measures nothing.
    if (image && size.width > 0) writeSize(image, size);
  });
  keepImageData(container, stored);
}

/** In a table, widens the block's column until it shows content of that width. */
export function makeRoomInTable(block: HTMLElement, contentPx: number): void {
  const table = getParentComplexBlock(block);
  if (!table || !isTableBlock(table) || contentPx <= getImageContainerMaxWidth(block)) return;
  widenColumn(block, contentPx + getInlinePadding(block) + getInlinePadding(getBlockContent(block)));
  storeColumnWidths(table);
}

/** In a table, widens the block's column to the stored widths of its pictures. */
export function fixTableColWidth(block: HTMLElement): void {
  const picturesPx = readPictures(block).reduce((sum, { width = 0 }) => sum + width + PICTURE_SPACING_PX, 0);
  makeRoomInTable(block, picturesPx);
}

/** After a cell has changed width: its pictures keep the size in which they show now. */
export function fixImagesSizeToContainer(container: HTMLElement, editor: Editor): void {
  for (const row of container.querySelectorAll<HTMLElement>(".editor-images-container")) {
    const block = getParentBlock(row);
    const images = getImages(row).filter((image) => image.naturalWidth > 0 && image.width > 0);
    if (!block || images.length === 0 || !editor.isBlockWritable(block)) continue;
    const widths = images.map((image) => [image, image.width] as const);
    for (const [image, width] of widths) writeSize(image, { width, height: width / getAspectRatio(image) });
    editor.updateEmbedData(block, toImageData(readPictures(row)), { updateBlock: false });
  }
}
