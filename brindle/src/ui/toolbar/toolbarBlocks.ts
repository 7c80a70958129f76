// Which block the text toolbar is for. This runs on every move of the pointer, so it walks and copies nothing.
import { getBlockRichText } from "../../blocks/blockElement.ts";
import { getTextElement, isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { getBlockTextLength } from "../../blocks/blockText.ts";
import { isBoxData } from "../../blocks/box/boxData.ts";
import { getNextVisibleBlockInDeep } from "../../blocks/container/deepNavigation.ts";
import { getNextBlock } from "../../blocks/container/navigation.ts";
import { endsAtBlockStart } from "../../blocks/selection/readSelection.ts";
import { type BlockSelection, hasBlocks, type SelectionDetail } from "../../blocks/selection/SelectionDetail.ts";
import { SelectionDetailType } from "../../interface/enums.ts";

export interface ToolbarBlocks {
  /** The block that the toolbar is shown for. */
  current: HTMLElement;
  /** The block whose commands it shows: for a caret in a cell, the table. */
  command: HTMLElement;
}

function startsAtEndOfText({ startBlock, startOffset }: BlockSelection): boolean {
  return isTextTypeBlock(startBlock) && startOffset > 0 && startOffset === getBlockTextLength(startBlock);
}

/** From the end of one block to the start of the next. */
export function coversOnlyLineBreak(detail: SelectionDetail): boolean {
  if (!hasBlocks(detail) || detail.endBlock !== getNextBlock(detail.startBlock)) return false;
  return endsAtBlockStart(detail) && startsAtEndOfText(detail);
}

/** A selection in one text block with an end outside the text, as a drag through the margin leaves it. */
export function reachesOutOfText({ type, startBlock, range }: SelectionDetail): boolean {
  if (type !== SelectionDetailType.ONE_TEXT_BLOCK || !startBlock) return false;
  return !getTextElement(startBlock).contains(range.commonAncestorContainer);
}

/** A range in one text block that holds nothing, or one box and no more. */
export function coversNoText(detail: SelectionDetail): boolean {
  if (!hasBlocks(detail) || detail.collapsed) return false;
  const { startBlock, endBlock, startOffset, endOffset } = detail;
  if (startBlock !== endBlock || !isTextTypeBlock(startBlock)) return false;
  const length = (endOffset === -1 ? getBlockTextLength(startBlock) : endOffset) - startOffset;
  return length === 0 || (length === 1 && getBlockRichText(startBlock).sub(startOffset, 1).ops.every(isBoxData));
}

export function chooseToolbarBlocks(detail: SelectionDetail, hovered: HTMLElement | null): ToolbarBlocks | null {
  const both = (block: HTMLElement | null) => block && { current: block, command: block };
  const unlessText = (block: HTMLElement | null) => (block && !isTextTypeBlock(block) ? block : null);
  // Who only reads may have put the caret nowhere.
  if (!hasBlocks(detail)) return both(unlessText(hovered));
  const { startBlock, startComplexBlock } = detail;
  if (!detail.collapsed) {
    const skipsStart = startBlock !== detail.endBlock && startsAtEndOfText(detail);
    return both(skipsStart ? getNextVisibleBlockInDeep(startBlock) : startBlock);
  }
  if (startComplexBlock) return { current: startBlock, command: unlessText(startBlock) ?? startComplexBlock };
  return both(unlessText(hovered) ?? unlessText(startBlock));
}
