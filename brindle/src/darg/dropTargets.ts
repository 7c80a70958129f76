// From the pointer's position to the block after which a drop lands.
import { findBlockTool, isContainer } from "../blocks/blockElement.ts";
import { getParentComplexBlock, isCodeBlock, isTableBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { getBlockPositionMarkingLine } from "../blocks/blockTools.ts";
import {
  getAllBlocks,
  getFirstBlock,
  getLastBlock,
  getParentBlock,
  getParentContainer,
  getPreviousBlock,
  getTopBlock,
} from "../blocks/container/navigation.ts";
import { isCollapsedChild, withFoldedSection } from "../blocks/HeadingBlock.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { getNearestElement } from "../utils/dom.ts";

export interface DraggedBlocks {
  /** Those that are shown, in document order. */
  blocks: HTMLElement[];
  fitsInCell: boolean;
  /** The left edge of the note's blocks. They are looked up there, since the pointer may be in the margin. */
  leftPx: number;
}

export function removeMarkingLine(block: HTMLElement | null): void {
  if (block) findBlockTool(block, EDITOR_CLASS.BLOCK_POSITION_MARKING_LINE)?.remove();
}

function getLastBlockOfCell(table: HTMLElement, element: Element): HTMLElement | null {
  const container = element.closest("td")?.querySelector<HTMLElement>(`.${EDITOR_CLASS.CONTAINER}`);
  return container && isTableBlock(table) && table.contains(container) ? getLastBlock(container) : null;
}

/** Over the upper half of a block it is the one before. The dragged blocks count as one. */
function getPreviousRealBlock(editor: Editor, candidate: HTMLElement, y: number, dragged: HTMLElement[]): HTMLElement {
  if (editor.isTitleBlock(candidate)) return candidate;
  const [first = candidate, last = candidate] = dragged.includes(candidate) ? [dragged[0], dragged.at(-1)] : [];
  if (y >= (first.getBoundingClientRect().top + last.getBoundingClientRect().bottom) / 2) return last;
  let previous = getPreviousBlock(first);
  while (previous && isCollapsedChild(previous)) previous = getPreviousBlock(previous);
  return previous ?? last;
}

/** Null outside the note; undefined in a gap between its blocks, where the last answer still holds. */
export function findDropReference(
  editor: Editor,
  { blocks, fitsInCell, leftPx }: DraggedBlocks,
  pointer: { x: number; y: number },
): HTMLElement | null | undefined {
  const findAt = (x: number) =>
    document.elementsFromPoint(x, pointer.y).find((element) => editor.rootContainer().contains(element));
  const atEdge = findAt(leftPx + 1);
  if (!atEdge) return null;
  const top = getTopBlock(atEdge);
  if (!top) return undefined;

  const underPointer = fitsInCell && !isCodeBlock(top) ? findAt(pointer.x) : undefined;
  if (!underPointer || !top.contains(underPointer)) return getPreviousRealBlock(editor, top, pointer.y, blocks);
  const inner = getParentBlock(underPointer) ?? top;
  return getLastBlockOfCell(inner, underPointer) ?? getPreviousRealBlock(editor, inner, pointer.y, blocks);
}

/** For a file that is dropped in a gap between blocks, or in the room below them: the end of the block above the pointer. */
export function findPlaceBesideText(editor: Editor, { target, clientY }: MouseEvent) {
  const element = target instanceof Element ? target : editor.rootContainer();
  const cell = element.closest("td")?.querySelector<HTMLElement>(`.${EDITOR_CLASS.CONTAINER}`);
  const container = cell ?? getParentContainer(element);
  const above = getAllBlocks(container).findLast(
    (block) => !isCollapsedChild(block) && block.getBoundingClientRect().top <= clientY,
  );
  if (!above) return { block: getFirstBlock(container), offset: 0 };
  const block = withFoldedSection(above).at(-1) ?? above;
  return { block, offset: isTextTypeBlock(block) ? getBlockTextLength(block) : -1 };
}

interface DragOverOptions {
  /** Whether the candidate replaces the block of the last call. Without an answer it does when it is another one. */
  filter?: (candidate: HTMLElement, remembered: HTMLElement | null) => boolean | null | undefined;
  /** True when it has placed the line itself. */
  handleMarkingLine?: (block: HTMLElement, line: HTMLElement) => boolean;
}

let lastDragOverBlock: HTMLElement | null = null;

function findBlockUnder({ target, clientX, clientY }: MouseEvent): HTMLElement | null {
  if (!(target instanceof Element)) return null;
  const children = target instanceof HTMLElement && isContainer(target) ? getAllBlocks(target) : [];
  const shown = children.filter((child) => !isCollapsedChild(child));
  const block = shown.length > 0 ? getNearestElement(shown, clientX, clientY) : getParentBlock(target);
  const owner = block && getParentComplexBlock(block);
  return owner && isCodeBlock(owner) ? owner : block && (getLastBlockOfCell(block, target) ?? block);
}

/**
 * For drags that others run, such as a picture's: marks and answers the block after which a drop would land. The caller
 * removes the block's marking line on release, which also makes the next drag begin afresh.
 */
export function getLastDragOverBlock(event: MouseEvent, options: DragOverOptions = {}): HTMLElement | null {
  if (!lastDragOverBlock?.isConnected || !findBlockTool(lastDragOverBlock, EDITOR_CLASS.BLOCK_POSITION_MARKING_LINE)) {
    lastDragOverBlock = null;
  }
  const candidate = findBlockUnder(event);
  if (candidate && (options.filter?.(candidate, lastDragOverBlock) ?? candidate !== lastDragOverBlock)) {
    removeMarkingLine(lastDragOverBlock);
    lastDragOverBlock = candidate;
    const line = getBlockPositionMarkingLine(candidate);
    if (!options.handleMarkingLine?.(candidate, line)) line.style.bottom = "0px";
  }
  return lastDragOverBlock;
}
