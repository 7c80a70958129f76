// How much room the pictures of a block have, and the sizes that make them fit.
import { getBlockContent } from "../../../blocks/blockElement.ts";
import { getParentComplexBlock, isTableBlock } from "../../../blocks/blockKinds.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import { handleBlockDataChanged } from "../../../blocks/updateBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getEditor } from "../../../editor/registry.ts";
import { getImages, readPictures, toImageData, writeSize } from "./Picture.ts";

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

/** On the page only; the block's next save stores the sizes. */
export function fitImagesToRow(block: HTMLElement): void {
  const images = getImages(block).filter((image) => image.naturalWidth > 0);
  getRowSizes(block, images).forEach((size, index) => {
    const image = images[index];
    // In a background tab the block measures nothing.
    if (image && size.width > 0) writeSize(image, size);
  });
}

export function getParentTable(block: HTMLElement): HTMLElement | null {
  const owner = getParentComplexBlock(block);
  return owner && isTableBlock(owner) ? owner : null;
}

/** Stores what the page shows. A table is stored along, since the picture may have widened its column. */
export function storePictureSizes(block: HTMLElement): void {
  const editor = getEditor(block);
  editor.inUndoGroup(() => {
    editor.updateEmbedData(block, toImageData(readPictures(block)), { updateBlock: false });
    const table = getParentTable(block);
    if (table) handleBlockDataChanged(table);
  });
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
