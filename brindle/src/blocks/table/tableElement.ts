// The table element of a block: drawn from the data, and asked which element shows which cell.
import { range, sum } from "es-toolkit";
import { assert, type CellPosition, type GridCell } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement } from "../../utils/elements.ts";
import { getClosestElement } from "../../utils/nodes.ts";
import { getBlockContent } from "../blockElement.ts";
import { loadChildContainer } from "../complexHooks.ts";
import { TableCellGrid, type TableFields } from "./TableCellGrid.ts";
import { getAllColsWidth, getCellLook, TABLE_CELL_DEFAULT_WIDTH } from "./tableFields.ts";

export const SELECTED_CELL_CLASS = "table-selected-cell";

const CLASSES_BY_FLAG = {
  noBorder: EDITOR_CLASS.NO_BORDER,
  chart: "editor-table-chart",
  isStripeStyle: EDITOR_CLASS.STRIPE_STYLE_TABLE,
  hasRowTitle: EDITOR_CLASS.ROW_TITLE_TABLE,
  hasColTitle: EDITOR_CLASS.COL_TITLE_TABLE,
};

export type TableFlag = keyof typeof CLASSES_BY_FLAG;

/** What a table element shows, kept so that no key and no move of the pointer has to read all its cells. */
interface Drawing {
  grid: TableCellGrid;
  cells: Map<string, HTMLTableCellElement>;
}

const drawings = new WeakMap<HTMLTableElement, Drawing>();

export function getDefaultCellWidth(editor: Editor): number {
  return editor.options.defaultCellWidth || TABLE_CELL_DEFAULT_WIDTH;
}

export function getTable(block: HTMLElement): HTMLTableElement {
  const table = getBlockContent(block).firstElementChild;
  assert(table instanceof HTMLTableElement, "the block has no table");
  return table;
}

function getDrawing(block: HTMLElement): Drawing {
  const drawing = drawings.get(getTable(block));
  assert(drawing, "the table was never drawn");
  return drawing;
}

export function getGrid(block: HTMLElement): TableCellGrid {
  return getDrawing(block).grid;
}

/** The element of the cell that covers the slot. */
export function getCellElement(block: HTMLElement, slot: CellPosition): HTMLTableCellElement {
  const { grid, cells } = getDrawing(block);
  const element = cells.get(grid.getRealCell(slot).cellId);
  assert(element, "the cell is not drawn");
  return element;
}

function getCellChildContainer(element: HTMLTableCellElement): HTMLElement {
  assert(element.firstElementChild instanceof HTMLElement, "the cell has no container");
  return element.firstElementChild;
}

export function getCellContainer(block: HTMLElement, slot: CellPosition): HTMLElement {
  return getCellChildContainer(getCellElement(block, slot));
}

/** The cell of this table that holds the node. An embed in a cell may draw a table of its own, which does not count. */
export function getCellByElement(block: HTMLElement, node: Node | null | undefined): GridCell | undefined {
  const table = getTable(block);
  let element = node && table.contains(node) ? getClosestElement(node) : null;
  while (element && element.parentElement?.parentElement !== table) element = element.parentElement;
  return getGrid(block).getCellById(element?.firstElementChild?.id ?? "");
}

export function getColumns(table: HTMLTableElement): HTMLTableColElement[] {
  return [...table.querySelectorAll<HTMLTableColElement>(":scope > colgroup > col")];
}

/** They are the least: a column grows to its longest word, and the table with it. */
export function showColumnWidths(editor: Editor, table: HTMLTableElement, widths: readonly number[]): void {
  const isSized = !editor.isMarkdownOnly();
  getColumns(table).forEach((column, index) => {
    const width = widths[index] ?? 0;
    column.dataset.width = String(width);
    column.style.width = isSized && width > 0 ? `${width}px` : "";
  });
  const areKnown = isSized && widths.length > 0 && widths.every((width) => width > 0);
  table.style.width = areKnown ? "max-content" : "";
  table.style.minWidth = areKnown ? `${sum(widths)}px` : "";
  const { grid, cells } = drawings.get(table) ?? {};
  for (const { cellId, col, colSpan } of grid?.realCells ?? []) {
    setAttribute(cells?.get(cellId), "data-width", String(sum(widths.slice(col, col + colSpan))));
  }
}

/** Writing the value that an attribute already has would still make the browser restyle the cell. */
function setAttribute(element: Element | undefined, name: string, value: string): void {
  if (!element || (element.getAttribute(name) ?? "") === value) return;
  if (value) element.setAttribute(name, value);
  else element.removeAttribute(name);
}

/** Moves no element that is in order already: a moved one loses the caret, and its frames load again. */
function setChildren(parent: Element, wanted: readonly Element[]): void {
  const kept = new Set(wanted);
  for (const child of Array.from(parent.children)) if (!kept.has(child)) child.remove();
  let next = parent.firstElementChild;
  for (const child of wanted) {
    if (child === next) next = child.nextElementSibling;
    else parent.insertBefore(child, next);
  }
}

function createCell(editor: Editor, cellId: string): HTMLTableCellElement {
  const element = createElement("td");
  loadChildContainer(editor, element, cellId);
  return element;
}

function showCell(element: HTMLTableCellElement, cell: GridCell, data: TableFields): void {
  const classes = [
    data.hasColTitle && cell.col === 0 && "col-title-item",
    getCellLook(data, cell.cellId, "background"),
    getCellLook(data, cell.cellId, "fontColor"),
    element.classList.contains(SELECTED_CELL_CLASS) && SELECTED_CELL_CLASS,
  ];
  setAttribute(element, "class", classes.filter(Boolean).join(" "));
  setAttribute(element, "rowspan", cell.rowSpan > 1 ? String(cell.rowSpan) : "");
  setAttribute(element, "colspan", cell.colSpan > 1 ? String(cell.colSpan) : "");
  const align = getCellLook(data, cell.cellId, "align");
  const { classList } = getCellChildContainer(element);
  for (const name of ["left", "center", "right", "justify"]) classList.toggle(`editor-align-${name}`, name === align);
}

/**
 * Brings the element in line with the data. Cells that stay keep their elements, so a change of the table leaves alone
 * whoever is typing in it. Damaged data fails an assertion before anything has changed.
 */
export function drawTable(editor: Editor, table: HTMLTableElement, data: TableFields): void {
  const grid = TableCellGrid.fromData(data);
  const drawn = drawings.get(table)?.cells;
  const cells = new Map<string, HTMLTableCellElement>();
  const lines = range(grid.rowCount).map((): HTMLTableCellElement[] => []);
  for (const cell of grid.realCells) {
    const element = drawn?.get(cell.cellId) ?? createCell(editor, cell.cellId);
    cells.set(cell.cellId, element);
    lines[cell.row]?.push(element);
  }
  drawings.set(table, { grid, cells });

  for (const cell of grid.realCells) {
    const element = cells.get(cell.cellId);
    if (element) showCell(element, cell, data);
  }
  const rows = new Set<Element>();
  for (const line of lines) {
    const oldRow = line.map((element) => element.parentElement).find((row) => row && !rows.has(row));
    const row = oldRow ?? createElement("tr");
    setChildren(row, line);
    rows.add(row);
  }
  const colGroup = createElement("colgroup", [EDITOR_CLASS.TABLE_COL_GROUP]);
  for (let col = 0; col < grid.colCount; col++) createElement("col", null, colGroup);
  setChildren(table, grid.rowCount > 0 ? [colGroup, ...rows] : []);

  showColumnWidths(editor, table, grid.rowCount > 0 ? getAllColsWidth(data, getDefaultCellWidth(editor)) : []);
  table.classList.toggle("empty-table", grid.rowCount === 0);
  for (const [flag, name] of Object.entries(CLASSES_BY_FLAG)) table.classList.toggle(name, Boolean(data[flag]));
}
