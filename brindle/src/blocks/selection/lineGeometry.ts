/**
 * The visual lines of a text block. A line runs from its home to its end, which is the home of the next line: the
 * space or line break that ends a line belongs to it.
 *
 * Lines are found from the rectangles of characters, not of carets: at a wrap a caret has two places, and which of
 * them a collapsed range reports differs between browsers.
 */
import { BOX_TYPE } from "../../interface/enums.ts";
import { isVisible } from "../blockElement.ts";
import { getTextElement, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { getBoxType, isBox } from "../box/boxElement.ts";
import { findChildAt, getPointInRun } from "../text-element/TextRange.ts";

/** The caret's place in its visual line, in text units of the block. */
export interface CaretLineDetail {
  atTop: boolean;
  atBottom: boolean;
  atHome: boolean;
  atEnd: boolean;
  homeOffset: number;
  endOffset: number;
  /** The column. */
  lineOffset: number;
  previousLineHomeOffset?: number;
  nextLineEndOffset?: number;
}

export function getLineHomeOffset(block: HTMLElement, offset: number): number {
  if (!isTextTypeBlock(block)) return 0;
  const length = getBlockTextLength(block);
  if (length === 0 || (offset >= length && isLineBreakAt(block, length - 1))) return length;
  const unit = Math.min(offset, length - 1);
  const rect = getUnitRect(block, unit);
  return findFirst(0, unit, (other) => !isLineAbove(getUnitRect(block, other), rect));
}

export function getLineEndOffset(block: HTMLElement, offset: number): number {
  if (!isTextTypeBlock(block)) return 1;
  const length = getBlockTextLength(block);
  if (offset >= length) return length;
  const rect = getUnitRect(block, offset);
  return findFirst(offset + 1, length, (other) => isLineAbove(rect, getUnitRect(block, other)));
}

export function getOffsetOfLine(block: HTMLElement, offset: number): number {
  return offset - getLineHomeOffset(block, offset);
}

export function getFirstLineOffset(block: HTMLElement, column: number): number {
  return Math.min(column, getLineEndOffset(block, 0));
}

export function getLastLineOffset(block: HTMLElement, column: number): number {
  const length = getBlockTextLength(block);
  return Math.min(getLineHomeOffset(block, length) + column, length);
}

export function isLineEndsWithBr(block: HTMLElement, offset: number): boolean {
  if (!isTextTypeBlock(block) || offset >= getBlockTextLength(block)) return false;
  return isLineBreakAt(block, getLineEndOffset(block, offset) - 1);
}

/**
 * The last place of a caret on the line of the offset: before the line break or the space at which the line wraps.
 * A line that wraps inside a word ends at the offset where the next begins.
 */
export function getLineEndStop(block: HTMLElement, offset: number): number {
  const end = getLineEndOffset(block, offset);
  if (!isTextTypeBlock(block) || end <= offset) return end;
  const wrapsAtSpace = end < getBlockTextLength(block) && getUnitText(block, end - 1) === " ";
  return wrapsAtSpace || isLineBreakAt(block, end - 1) ? end - 1 : end;
}

export function getCaretDetail(selection: Selection, block: HTMLElement, offset: number): CaretLineDetail {
  if (!isTextTypeBlock(block) || !isVisible(block)) {
    const atHome = offset === 0;
    return { atTop: true, atBottom: true, atHome, atEnd: !atHome, homeOffset: 0, endOffset: 1, lineOffset: offset };
  }
  const length = getBlockTextLength(block);
  const isAtWrap = offset > 0 && getLineHomeOffset(block, offset) === offset && !isLineBreakAt(block, offset - 1);
  const onLineAbove = isAtWrap && showsAtLineEnd(selection);
  const inLine = onLineAbove ? offset - 1 : offset;
  const homeOffset = getLineHomeOffset(block, inLine);
  const endOffset = getLineEndOffset(block, inLine);
  const atTop = homeOffset === 0;
  const atBottom = endOffset === length && !isLineEndsWithBr(block, inLine);
  return {
    atTop,
    atBottom,
    atHome: offset === homeOffset,
    atEnd: offset >= getLineEndStop(block, inLine),
    homeOffset,
    endOffset,
    lineOffset: offset - homeOffset,
    previousLineHomeOffset: atTop ? undefined : getLineHomeOffset(block, homeOffset - 1),
    nextLineEndOffset: atBottom ? undefined : getLineEndOffset(block, endOffset),
  };
}

/** Which of its two places a caret at a wrap has, only moving it tells. It is put back. */
function showsAtLineEnd(selection: Selection): boolean {
  if (!selection.isCollapsed) return false;
  selection.modify("extend", "backward", "lineboundary");
  if (selection.isCollapsed) return false;
  selection.collapseToStart();
  selection.modify("move", "forward", "lineboundary");
  return true;
}

export function isLineBreakAt(block: HTMLElement, index: number): boolean {
  const child = findChildAt(getTextElement(block), index)?.child;
  if (child instanceof Element && isBox(child)) return getBoxType(child) === BOX_TYPE.BR;
  return getUnitText(block, index) === "\n";
}

/** Empty for a box. */
function getUnitText(block: HTMLElement, index: number): string {
  const found = findChildAt(getTextElement(block), index);
  return found && !isBox(found.child) ? (found.child.textContent?.charAt(index - found.start) ?? "") : "";
}

export function getUnitRect(block: HTMLElement, index: number): DOMRect | undefined {
  const found = findChildAt(getTextElement(block), index);
  if (!found) return undefined;
  const { child, start } = found;
  if (child instanceof Element && isBox(child)) return child.getClientRects()[0];
  const range = document.createRange();
  range.setStart(...getPointInRun(child, index - start));
  range.setEnd(...getPointInRun(child, index - start + 1));
  // The first character of a line also reports an empty rectangle at the end of the line before.
  const rects = [...range.getClientRects()];
  return rects.find((rect) => rect.width > 0) ?? rects.at(-1);
}

/** Characters of one line overlap in height, whatever their size. */
function isLineAbove(upper: DOMRect | undefined, lower: DOMRect | undefined): boolean {
  if (!upper || !lower) return false;
  return upper.bottom - lower.top < Math.min(upper.height, lower.height) / 2 && upper.top < lower.top;
}

/** The first index from `low` on for which a test holds that stays true from there; `high` when there is none. */
function findFirst(low: number, high: number, holds: (index: number) => boolean): number {
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}
