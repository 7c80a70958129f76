// The looks of cells and the switches of a whole table.
import type { GridCell } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { getBlockAlign } from "../blockFields.ts";
import { getKeptField } from "../keptFields.ts";
import { changeTable } from "./tableData.ts";
import type { TableFlag } from "./tableElement.ts";
import { type CellLook, type CellLooks, isValidLook, withCellLooks } from "./tableFields.ts";
import { getBlocksInCells } from "./TableSelection.ts";

/** Without copying the table's data, which a caret in a cell must not pay for. */
export function readCellLook(block: HTMLElement, cellId: string, look: CellLook): string | undefined {
  const value = getKeptField(block, `${cellId}_${look}`);
  return isValidLook(look, value) ? value : undefined;
}

export function setCellLooks(block: HTMLElement, cells: readonly GridCell[], looks: CellLooks): void {
  const entries = Object.entries(looks) as [CellLook, string | undefined][];
  const differs = ({ cellId }: GridCell) =>
    entries.some(([look, value]) => readCellLook(block, cellId, look) !== value);
  const cellIds = cells.filter(differs).map((cell) => cell.cellId);
  if (cellIds.length > 0) changeTable(block, (data) => withCellLooks(data, cellIds, looks));
}

/** So that the alignment of their cell shows. */
export function clearOwnAlign(blocks: readonly HTMLElement[]): void {
  for (const block of blocks) {
    const editor = getEditor(block);
    if (getBlockAlign(block) && editor.isBlockWritable(block)) editor.alignBlock(block);
  }
}

export function alignCells(block: HTMLElement, cells: readonly GridCell[], align: string): void {
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block)) return;
  editor.inUndoGroup(() => {
    clearOwnAlign(getBlocksInCells(block, cells));
    setCellLooks(block, cells, { align });
  });
}

export function hasTableFlag(block: HTMLElement, flag: TableFlag): boolean {
  return Boolean(getKeptField(block, flag));
}

export function setTableFlag(block: HTMLElement, flag: TableFlag, on: boolean): void {
  if (hasTableFlag(block, flag) !== on) changeTable(block, (data) => ({ ...data, [flag]: on }));
}
