// The blocks inside a cell.
import { type CellPosition, createTextBlockData, type DocBlock } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { storedToBlockData } from "../blockData.ts";
import { getBlockCount, getFirstBlock, getLastBlock } from "../container/navigation.ts";
import { getCellContainer, getGrid } from "./tableElement.ts";

/** Puts the caret into the cell that covers the slot, or into the nearest one if the table is smaller. */
export function selectCell(block: HTMLElement, { row, col }: CellPosition, place: "start" | "end" = "start"): void {
  const editor = getEditor(block);
  const { rowCount, colCount } = getGrid(block);
  editor.getAgentSelector().clearSelection();
  if (rowCount === 0) return;
  const container = getCellContainer(block, { row: Math.min(row, rowCount - 1), col: Math.min(col, colCount - 1) });
  if (place === "start") editor.selectBlock(getFirstBlock(container), 0);
  else editor.selectBlock(getLastBlock(container), -1);
}

/** The caller checks the permission and opens the undo group. A cell always ends in a line to type in. */
export function appendToCell(container: HTMLElement, blocks: readonly DocBlock[]): void {
  const all = blocks.at(-1)?.text ? blocks : [...blocks, createTextBlockData()];
  getEditor(container).batchInsertBlocks(container, getBlockCount(container), all.map(storedToBlockData));
}
