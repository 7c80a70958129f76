// Dragging the boundary between two columns. The column to its left changes; the others keep their widths.
import { Owner } from "../../../../base/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { fixImagesSizeToContainer } from "../../plugins/embeds/image/fitImages.ts";
import { getEventElement, listen } from "../../ui/listen.ts";
import { findBlockTool, getBlockContent } from "../blockElement.ts";
import { getSlidingTool } from "../blockTools.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { getColWidth, storeColumnWidths, updatedColWidth } from "./columnWidths.ts";
import { getCellByElement, getCellElement, getGrid, getTable } from "./tableElement.ts";
import { getSlidingElement, measure, place } from "./tableGeometry.ts";

const TABLE_CELL_MIN_WIDTH = 40;
/** How near to the edge of a cell the handle shows. */
const TOLERANCE_PX = 8;
const RESIZING_CLASS = "table-resizing";

function canResize(block: HTMLElement): boolean {
  const editor = getEditor(block);
  return !editor.options.disableTableResize && !editor.isMarkdownOnly() && editor.isBlockWritable(block);
}

/** The handle lies over the table, which therefore doesn't scroll by itself. A wheel tells of Shift in its own way. */
function scrollTable(block: HTMLElement, event: WheelEvent): void {
  const { deltaX, deltaY, shiftKey } = event;
  const [across, down] = shiftKey && !deltaX ? [deltaY, 0] : [deltaX, deltaY];
  getBlockContent(block).scrollBy(across, 0);
  // Otherwise the rest of the swipe comes here, too, and scrolls the table twice: it is under the pointer again.
  if (Math.abs(across) > Math.abs(down)) event.preventDefault();
}

/** On the right edge of the column, which a cell that ends there tells: Safari gives the column itself no box. */
function showHandle(block: HTMLElement, col: number): void {
  const cell = getGrid(block).realCells.find((candidate) => candidate.col + candidate.colSpan - 1 === col);
  if (!cell) return;
  const handle = getSlidingElement(block, EDITOR_CLASS.TABLE_RESIZE_TOOL, (tool) => {
    tool.addEventListener("mousedown", (event) => startDrag(block, Number(tool.dataset.col), event));
    tool.addEventListener("wheel", (event) => scrollTable(block, event));
  });
  const { left, width } = measure(getCellElement(block, cell), getSlidingTool(block));
  place(handle, { left: left + width, height: getTable(block).offsetHeight });
  handle.dataset.col = String(col);
  handle.classList.add(EDITOR_CLASS.ACTIVE);
}

/** Keeps up with a table that changes size while somebody writes in it. */
export function updateResizeHandle(block: HTMLElement): void {
  const handle = findBlockTool(block, EDITOR_CLASS.TABLE_RESIZE_TOOL);
  if (handle?.classList.contains(EDITOR_CLASS.ACTIVE)) showHandle(block, Number(handle.dataset.col));
}

export function hideResizeHandle(block: HTMLElement): void {
  if (block.classList.contains(RESIZING_CLASS)) return;
  findBlockTool(block, EDITOR_CLASS.TABLE_RESIZE_TOOL)?.classList.remove(EDITOR_CLASS.ACTIVE);
}

/** For the moves of the pointer over the table. */
export function trackResizeHandle(block: HTMLElement, event: MouseEvent): void {
  const cell = event.buttons === 0 && canResize(block) ? getCellByElement(block, getEventElement(event)) : undefined;
  if (!cell) return hideResizeHandle(block);
  const { left, right } = getCellElement(block, cell).getBoundingClientRect();
  if (cell.col > 0 && event.clientX - left < TOLERANCE_PX) showHandle(block, cell.col - 1);
  else if (right - event.clientX < TOLERANCE_PX) showHandle(block, cell.col + cell.colSpan - 1);
  else hideResizeHandle(block);
}

function store(block: HTMLElement, col: number): void {
  const editor = getEditor(block);
  const grid = getGrid(block);
  editor.bringCaretTo(block);
  editor.inUndoGroup(() => {
    // A long word may have kept it wider than the pointer asked.
    updatedColWidth(block, col, getColWidth(block, col));
    storeColumnWidths(block);
    for (const cell of grid.getCellsIn({ ...grid.wholeRange, startCol: col, endCol: col })) {
      fixImagesSizeToContainer(getCellElement(block, cell), editor);
    }
  });
}

function startDrag(block: HTMLElement, col: number, press: MouseEvent): void {
  if (press.button !== 0 || !canResize(block)) return;
  cancelEvent(press);
  const editor = getEditor(block);
  const startWidth = getColWidth(block, col);
  const { colCount } = getGrid(block);
  // Another user may take the table away meanwhile, or make this another column.
  const isIntact = () => block.isConnected && getGrid(block).colCount === colCount && canResize(block);
  const drag = new Owner();
  let hasMoved = false;

  const follow = (move: MouseEvent) => {
    hasMoved ||= move.clientX !== press.clientX;
    if (!hasMoved || !isIntact()) return;
    const width = startWidth + (move.clientX - press.clientX) / editor.getCurrentScale();
    updatedColWidth(block, col, Math.max(width, TABLE_CELL_MIN_WIDTH));
    showHandle(block, col);
  };
  const finish = (release: MouseEvent) => {
    follow(release);
    drag.dispose();
    if (hasMoved && isIntact()) store(block, col);
    hideResizeHandle(block);
  };

  editor.setDragging(true);
  block.classList.add(RESIZING_CLASS);
  drag.own(() => editor.setDragging(false));
  drag.own(() => block.classList.remove(RESIZING_CLASS));
  drag.own(listen(window, "mousemove", follow, { capture: true }));
  drag.own(listen(window, "mouseup", finish, { capture: true }));
}
