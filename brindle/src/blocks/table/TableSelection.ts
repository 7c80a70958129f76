import type { GridCell } from "../../../../commons/index.ts";
import { findEditor, getEditor } from "../../editor/registry.ts";
import { getAllBlocks } from "../container/navigation.ts";
import { type CellRange, rangeAround } from "./TableCellGrid.ts";
import { getCellByElement, getCellContainer, getGrid } from "./tableElement.ts";

/** A rectangle of cells that is selected in place of text. A caret in a cell is none. */
export interface TableSelection extends CellRange {
  block: HTMLElement;
  /** The cells in the first and in the last corner. */
  startCell: HTMLTableCellElement;
  endCell: HTMLTableCellElement;
}

export function getTableSelection(block: HTMLElement): TableSelection | null {
  const selection = findEditor(block)?.getAgentSelector().getDetail() as TableSelection | null | undefined;
  return selection?.block === block ? selection : null;
}

/** The cells in which the selected text begins and ends, if both are in this table. */
export function getCaretCells(block: HTMLElement): [start: GridCell, end: GridCell] | null {
  const { startBlock, endBlock } = getEditor(block).getSelectionDetail();
  const [start, end] = [getCellByElement(block, startBlock), getCellByElement(block, endBlock)];
  return start && end ? [start, end] : null;
}

/** What a command on cells means: the selected ones, else the one with the caret. */
export function getTargetRange(block: HTMLElement): CellRange | null {
  const caretCells = getCaretCells(block);
  return getTableSelection(block) ?? (caretCells && rangeAround(caretCells));
}

export function getBlocksInCells(block: HTMLElement, cells: readonly GridCell[]): HTMLElement[] {
  return cells.flatMap((cell) => getAllBlocks(getCellContainer(block, cell)));
}

/** The table may be changed, and so may everything in the cells that the range meets. */
export function isRangeWritable(block: HTMLElement, area: CellRange): boolean {
  const blocks = getBlocksInCells(block, getGrid(block).getCellsIn(area));
  return [block, ...blocks].every(getEditor(block).isBlockWritable);
}
