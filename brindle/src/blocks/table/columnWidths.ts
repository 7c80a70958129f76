// Widths that follow the pointer or a picture are shown first and stored when they are final.
import { isEqual } from "es-toolkit";
import { getEditor } from "../../editor/registry.ts";
import { isTableBlock } from "../blockKinds.ts";
import { getTopBlock } from "../container/navigation.ts";
import { changeTable, readTable } from "./tableData.ts";
import {
  getCellByElement,
  getCellElement,
  getColumns,
  getDefaultCellWidth,
  getTable,
  showColumnWidths,
} from "./tableElement.ts";
import { getAllColsWidth } from "./tableFields.ts";

function getShownWidths(block: HTMLElement): number[] {
  return getColumns(getTable(block)).map((column) => Number(column.dataset.width));
}

/** As the page has laid the column out, in px. */
export function getColWidth(block: HTMLElement, col: number): number {
  const column = getColumns(getTable(block))[col];
  return column?.offsetWidth || Number(column?.dataset.width) || getDefaultCellWidth(getEditor(block));
}

/** On the page only. Columns without a width get the one they have now, or they would give way. */
export function updatedColWidth(block: HTMLElement, col: number, width: number): void {
  const widths = getShownWidths(block).map((shown, index) => shown || getColWidth(block, index));
  if (col < widths.length) showColumnWidths(getEditor(block), getTable(block), widths.with(col, Math.round(width)));
}

/** On the page only: makes room for content of that width in the cell that holds the element, if there is one. */
export function widenColumn(element: HTMLElement, contentWidthPx: number): void {
  const block = getTopBlock(element);
  const cell = block && isTableBlock(block) ? getCellByElement(block, element) : undefined;
  if (!block || !cell) return;
  const cellElement = getCellElement(block, cell);
  const { paddingLeft, paddingRight } = getComputedStyle(cellElement);
  const room = cellElement.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  const col = cell.col + cell.colSpan - 1;
  if (contentWidthPx > room) updatedColWidth(block, col, getColWidth(block, col) + Math.ceil(contentWidthPx - room));
}

export function storeColumnWidths(block: HTMLElement): void {
  const colsWidth = getShownWidths(block);
  const stored = getAllColsWidth(readTable(block), getDefaultCellWidth(getEditor(block)));
  if (!isEqual(colsWidth, stored)) changeTable(block, (data) => ({ ...data, colsWidth }));
}
