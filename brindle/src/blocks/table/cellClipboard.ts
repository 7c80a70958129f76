// Copying a range of cells as a table of its own, and pasting a table into cells.
import { range } from "es-toolkit";
import {
  createTextBlockData,
  type DocBlock,
  type DocData,
  genId,
  getContainerBlocks,
  type GridCell,
  withGrid,
} from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import type { PasteData } from "../BlockClass.ts";
import { blockData2DocBlock, saveData } from "../blockData.ts";
import { toHtml } from "../blockHooks.ts";
import { unwrapComplexBlocks } from "../clipboard/cloneDocument.ts";
import { getAllBlocks } from "../container/navigation.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { appendToCell, selectCell } from "./cellContent.ts";
import { readCellLook } from "./cellFormatting.ts";
import { withRoomFor } from "./reshaping.ts";
import { type CellRange, rangeOfCell, TableCellGrid, type TableFields } from "./TableCellGrid.ts";
import { changeTable } from "./tableData.ts";
import { getCellByElement, getCellContainer, getGrid } from "./tableElement.ts";
import { getBlocksInCells, isRangeWritable, type TableSelection } from "./TableSelection.ts";

/** The content of a merged cell belongs to its first slot, so a copy without that slot is empty. */
function isCutOff(cell: GridCell, area: CellRange): boolean {
  return cell.row < area.startRow || cell.col < area.startCol;
}

export function selectionToDoc(selection: TableSelection): DocData {
  const { block, startRow, startCol, endRow, endCol } = selection;
  const editor = getEditor(block);
  const grid = getGrid(block);
  const doc: DocData = { blocks: [], comments: {}, meta: {} };
  const looks: Record<string, string> = {};
  const copyIds = new Map<string, string>();
  for (const cell of grid.getCellsIn(selection)) {
    const isEmpty = isCutOff(cell, selection);
    const id = isEmpty ? genId() : cell.cellId;
    copyIds.set(cell.cellId, id);
    doc[id] = isEmpty ? [createTextBlockData()] : structuredClone(editor.getChildContainerData(id));
    for (const look of ["align", "background"] as const) {
      const value = readCellLook(block, cell.cellId, look);
      if (value) looks[`${id}_${look}`] = value;
    }
  }
  if (grid.hasAllRows(selection) && grid.hasAllCols(selection)) {
    doc.blocks.push(blockData2DocBlock(saveData(block)));
  } else {
    const lines = grid.toIds().slice(startRow, endRow + 1);
    const ids = lines.map((line) => line.slice(startCol, endCol + 1).map((id) => copyIds.get(id) ?? id));
    const fields: TableFields = withGrid({ rows: 0, cols: 0, children: [], ...looks }, ids);
    doc.blocks.push({ ...fields, id: genId(), type: BLOCK_TYPE.TABLE, text: [] });
  }
  return doc;
}

export function selectionToHtml(selection: TableSelection): string {
  const { block, startRow, startCol, endRow, endCol } = selection;
  // In a template nothing loads or runs.
  const template = document.createElement("template");
  const table = template.content.appendChild(document.createElement("table"));
  const rows = range(startRow, endRow + 1).map(() => table.insertRow());
  for (const cell of getGrid(block).getCellsIn(selection)) {
    const extent = rangeOfCell(cell);
    const [top, left] = [Math.max(cell.row, startRow), Math.max(cell.col, startCol)];
    const element = rows[top - startRow]?.insertCell();
    if (!element) continue;
    if (cell.rowSpan > 1) element.rowSpan = Math.min(extent.endRow, endRow) - top + 1;
    if (cell.colSpan > 1) element.colSpan = Math.min(extent.endCol, endCol) - left + 1;
    if (!isCutOff(cell, selection)) element.innerHTML = getBlocksInCells(block, [cell]).map(toHtml).join("\n");
  }
  for (const lineBreak of table.querySelectorAll("br")) {
    if (lineBreak.parentNode?.childNodes.length === 1) lineBreak.remove();
  }
  return table.outerHTML;
}

function readPastedGrid(table: DocBlock): TableCellGrid | null {
  try {
    return TableCellGrid.fromData(table);
  } catch {
    // The ordinary paste takes a damaged table as it is.
    return null;
  }
}

/** A pasted table fills the cells from the caret on, and the table grows to hold it. Only content is taken over. */
export function pasteIntoCells(block: HTMLElement, { doc }: PasteData, detail: SelectionDetail): boolean {
  const start = getCellByElement(block, detail.startBlock);
  const [table, ...others] = doc?.blocks ?? [];
  if (!start || !doc || table?.type !== BLOCK_TYPE.TABLE || others.length > 0) return false;
  const pasted = readPastedGrid(table);
  if (!pasted?.rowCount) return false;

  const editor = getEditor(block);
  const { row: startRow, col: startCol } = start;
  const area = { startRow, startCol, endRow: startRow + pasted.rowCount - 1, endCol: startCol + pasted.colCount - 1 };
  if (!isRangeWritable(block, area)) return false;
  editor.inUndoGroup(() => {
    changeTable(block, (data, fresh) => withRoomFor(data, area, fresh));
    for (const { cellId, row, col } of pasted.realCells) {
      const container = getCellContainer(block, { row: startRow + row, col: startCol + col });
      const replaced = getAllBlocks(container);
      appendToCell(container, unwrapComplexBlocks(doc, getContainerBlocks(doc, cellId)));
      for (const old of replaced.toReversed()) editor.deleteBlock(old, { localAction: true });
    }
    const last = pasted.getRealCell({ row: pasted.rowCount - 1, col: pasted.colCount - 1 });
    selectCell(block, { row: startRow + last.row, col: startCol + last.col }, "end");
  });
  return true;
}
