// Dragging one picture: to another place in its row, into another row, or out into a block of its own.
import { uniq } from "es-toolkit";
import { genId } from "../../../../../commons/index.ts";
import { createEmbedBlockData, isEmptyTextBlock, saveData } from "../../../blocks/blockData.ts";
import { getBlockComments } from "../../../blocks/blockFields.ts";
import { accept } from "../../../blocks/blockHooks.ts";
import { getParentComplexBlock, isBlockRemoved, isImageBlock } from "../../../blocks/blockKinds.ts";
import { getBlockCount, getBlockIndex, getParentContainer } from "../../../blocks/container/navigation.ts";
import { getChildEmbed } from "../../../blocks/Embed.ts";
import { getLastDragOverBlock, removeMarkingLine } from "../../../darg/dropTargets.ts";
import { ImageDragTool } from "../../../darg/ImageDragTool.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { BLOCK_TYPE, EMBED_TYPE, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { getImageContainerMaxWidth, getRowSizes, PICTURE_SPACING_PX } from "./fitImages.ts";
import { clearAllTools } from "./ImageResizeTool.ts";
import { getImages, readPicture, readPictures, toImageData } from "./Picture.ts";

const MAX_ROW_LENGTH = 6;
/** This near to a row's upper or lower edge, a drop beside its pictures makes a new block. */
const EDGE_BAND_PX = 20;

/** The place among the block's pictures that the pointer means; null for a new block. */
function getDropIndex(block: HTMLElement, { target, clientX, clientY }: MouseEvent): number | null {
  const images = getImages(block);
  if (images.length === 0 || images.some(({ dataset }) => dataset.src === ReservedMediaSrcType.Progress)) return null;
  const row = getChildEmbed(block).getBoundingClientRect();
  const isOnPicture = images.some((image) => image === target);
  if (!isOnPicture && (clientY < row.top + EDGE_BAND_PX || clientY > row.bottom - EDGE_BAND_PX)) return null;
  const next = images.findIndex((image) => {
    const { left, width } = image.getBoundingClientRect();
    return width > 0 && clientX <= left + width / 2;
  });
  return next < 0 ? images.length : next;
}

function placeUprightLine(block: HTMLElement, line: HTMLElement, index: number): void {
  const row = getChildEmbed(block).getBoundingClientRect();
  const x = getImages(block)[index]?.getBoundingClientRect().left ?? row.right;
  const { left, top } = block.getBoundingClientRect();
  line.style.cssText = `left:${x - left - 2}px;top:${row.top - top}px;width:2px;height:${row.height}px`;
}

export function removeImageFromBlock(editor: Editor, block: HTMLElement, image: HTMLImageElement): void {
  const rest = getImages(block).filter((other) => other !== image);
  if (rest.length === 0) editor.deleteBlock(block, { localAction: true });
  else editor.updateEmbedData(block, toImageData(rest.map(readPicture)));
}

/** A block that is nothing without the picture leaves its discussions to the row. */
function insertImageIntoRow(
  editor: Editor,
  block: HTMLElement,
  target: HTMLElement,
  index: number,
  image: HTMLImageElement,
): void {
  const images = getImages(target).toSpliced(index, 0, image);
  const pictures = images.map(readPicture);
  const neededPx = images.reduce((sum, { width }) => sum + width + PICTURE_SPACING_PX, 0);
  if (images.length === 2 || neededPx > getImageContainerMaxWidth(target))
    getRowSizes(target, images).forEach((size, place) => Object.assign(pictures[place] ?? {}, size));
  editor.updateEmbedData(target, toImageData(pictures));
  editor.alignBlock(target, "left");
  const comments = getImages(block).length === 1 ? getBlockComments(block) : undefined;
  if (comments?.length)
    editor.updateBlockData(
      target,
      { comments: uniq([...(getBlockComments(target) ?? []), ...comments]) },
      { partial: true, updateBlock: true },
    );
}

function moveWithinRow(editor: Editor, block: HTMLElement, from: number, to: number): void {
  const pictures = readPictures(block);
  pictures.splice(to > from ? to - 1 : to, 0, ...pictures.splice(from, 1));
  editor.updateEmbedData(block, toImageData(pictures));
}

/** The only picture of a block takes along all that the block has. */
function insertAsBlock(editor: Editor, block: HTMLElement, target: HTMLElement, image: HTMLImageElement): HTMLElement {
  const container = getParentContainer(target);
  const fillsCell = !editor.isMainContainer(target) && getBlockCount(container) === 1 && isEmptyTextBlock(target);
  const data =
    getImages(block).length === 1
      ? { ...saveData(block), id: genId() }
      : createEmbedBlockData(editor, EMBED_TYPE.IMAGE, toImageData([readPicture(image)]));
  const options = { localAction: true, focusToBlock: true };
  const inserted = editor.insertBlock(container, getBlockIndex(target) + 1, BLOCK_TYPE.EMBED, data, options);
  if (fillsCell) editor.deleteBlock(target, { localAction: true });
  return inserted;
}

function drop(editor: Editor, block: HTMLElement, image: HTMLImageElement, target: HTMLElement, index: number | null) {
  // Others may have changed either block during the drag.
  if ([block, target].some((one) => isBlockRemoved(one) || !editor.isBlockWritable(one))) return;
  const from = getImages(block).indexOf(image);
  const owner = getParentComplexBlock(target);
  if (from < 0 || (owner && !accept(owner, BLOCK_TYPE.EMBED))) return;
  if (target === block) {
    if (index === null ? getImages(block).length === 1 : index === from || index === from + 1) return;
  } else if (index !== null && getImages(target).length >= MAX_ROW_LENGTH) {
    return;
  }

  editor.inUndoGroup(() => {
    let result = target;
    if (target === block && index !== null) {
      moveWithinRow(editor, block, from, index);
    } else {
      if (index === null) result = insertAsBlock(editor, block, target, image);
      else insertImageIntoRow(editor, block, target, index, image);
      removeImageFromBlock(editor, block, image);
    }
    editor.selectBlock(result, 0, -1);
  });
}

export function dragImage(editor: Editor, block: HTMLElement, image: HTMLImageElement, start: MouseEvent): void {
  let target: HTMLElement | null = null;
  let dropIndex: number | null = null;

  const move = (event: MouseEvent) => {
    if (!editor.isInEditor(event.target)) return;
    target = getLastDragOverBlock(event, {
      filter(candidate, remembered) {
        const previous = dropIndex;
        dropIndex = isImageBlock(candidate) && !editor.isMarkdownOnly() ? getDropIndex(candidate, event) : null;
        return candidate !== remembered || dropIndex !== previous;
      },
      handleMarkingLine(marked, line) {
        if (dropIndex !== null) placeUprightLine(marked, line, dropIndex);
        return dropIndex !== null;
      },
    });
  };
  const end = () => {
    image.classList.remove(EDITOR_CLASS.ON_DRAGGING);
    removeMarkingLine(target);
    // The click that ends the drag is still to come.
    editor.later(() => editor.setDragging(false));
    if (target) drop(editor, block, image, target, dropIndex);
  };

  clearAllTools(editor);
  editor.setDragging(true);
  ImageDragTool.createImageDragTool(start, editor.rootContainer(), image, move, end);
  image.classList.add(EDITOR_CLASS.ON_DRAGGING);
}
