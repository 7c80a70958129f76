/** Sets the page's selection from blocks and offsets; -1 is the end of a block. */
import { assert } from "../../../../commons/index.ts";
import { FILL_CHAR } from "../../constant/characters.ts";
import { getTextElement } from "../blockKinds.ts";
import { createRange } from "../blockText.ts";
import { getParentBlock } from "../container/navigation.ts";
import { isCompositionRun } from "../text-element/textLength.ts";
import { getBoxOffsetInBlock, getChildRange, type PagePoint } from "../text-element/TextRange.ts";
import { getSelection } from "./readSelection.ts";

/** With a negative direction the focus, which Shift and the arrows move, is at the start. */
export function selectBlocksWithDirect(
  startBlock: HTMLElement,
  startOffset: number,
  endBlock: HTMLElement | null = null,
  endOffset = -1,
  direction = 1,
): void {
  assert(startOffset >= -1, "invalid start offset");
  assert(endBlock || endOffset === -1, "an end offset needs an end block");
  const start = getBlockPoint(startBlock, startOffset);
  const isCaret = endBlock === startBlock && endOffset === startOffset;
  const end = isCaret ? start : getBlockPoint(endBlock ?? startBlock, endOffset);
  if (direction < 0) getSelection().setBaseAndExtent(...end, ...start);
  else getSelection().setBaseAndExtent(...start, ...end);
}

export function selectBlocks(
  startBlock: HTMLElement,
  startOffset: number,
  endBlock: HTMLElement | null = null,
  endOffset = -1,
): void {
  selectBlocksWithDirect(startBlock, startOffset, endBlock, endOffset);
}

export function selectBlock(block: HTMLElement, start: number, end = start): void {
  selectBlocksWithDirect(block, start, block, end);
}

export function selectBox(block: HTMLElement, box: HTMLElement): void {
  const offset = getBoxOffsetInBlock(block, box);
  selectBlock(block, offset, offset + 1);
}

/** Selects by offsets counted inside one direct child of a text element. */
export function selectBlockChild(child: Node, start: number, end = start): void {
  const block = getParentBlock(child);
  assert(block && child.parentNode === getTextElement(block), "not a child of a text element");
  const span = getChildRange(getTextElement(block), child);
  const inBlock = (offset: number) => (offset === -1 ? span.end : span.start + offset);
  selectBlock(block, inBlock(start), inBlock(end));
}

/** Once the input method has written into the run, the caret is its own business. */
export function selectCompositionSpanFillChar(textElement: HTMLElement): void {
  const run = [...textElement.children].find(isCompositionRun);
  assert(run, "no composition run");
  if (run.textContent === FILL_CHAR) getSelection().collapse(run.firstChild, FILL_CHAR.length);
}

/** Where the block's type puts an offset on the page. */
export function getBlockPoint(block: HTMLElement, offset: number): PagePoint {
  const { startContainer, startOffset } = createRange(block, offset);
  return [startContainer, startOffset];
}
