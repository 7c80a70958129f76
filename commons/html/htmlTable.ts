import type { CellPosition } from "../doc/CellGrid.ts";
import { claimsTooManyCells } from "../doc/claimsTooManyCells.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";

/** The width that 100% stands for, the least one that is believed, and the one of a column without any. In pixels. */
const PAGE_WIDTH = 720;
const MIN_COLUMN_WIDTH = 30;
const DEFAULT_COLUMN_WIDTH = 100;

/** A page may write a span of 1000 into each of some thousand rows. */
const MAX_COVERED = 5_000_000;

interface Slot {
  cell: HTMLTableCellElement;
  /** False only in the cell's top-left slot, which alone knows the spans. */
  virtual: boolean;
  colSpan: number;
  rowSpan: number;
}

/** A table inside a cell becomes one DIV for each of its own cells. */
export function plainFragmentComplexElements(fragment: DocumentFragment): void {
  // Innermost first, so that each table moves finished content.
  for (const table of [...fragment.querySelectorAll<HTMLTableElement>(":is(td, th) table")].reverse()) {
    const cells = [...table.rows].flatMap((row) => [...row.cells]);
    table.replaceWith(
      ...cells.map((cell) => {
        const div = table.ownerDocument.createElement("div");
        div.append(...cell.childNodes);
        return div;
      }),
    );
  }
}

function widthOf(cell: HTMLTableCellElement): number {
  const text = cell.getAttribute("width") || cell.style.width;
  const number = Number.parseInt(text, 10) || 0;
  return text.endsWith("%") && number <= 100 ? Math.floor((PAGE_WIDTH * number) / 100) : number;
}

/** What spreadsheets name beside the cells, for each of `columns`. A share in per cent is too small a number to count. */
function readNamedWidths(table: HTMLTableElement, columns: number[]): number[] {
  const widths: number[] = [];
  for (const element of table.querySelectorAll<HTMLTableColElement>("col, colgroup:not(:has(col))")) {
    const width = Number.parseInt(element.getAttribute("width") ?? "", 10) || 0;
    // A page may write a span of 1000 into each.
    const end = Math.min(widths.length + element.span, (columns.at(-1) ?? 0) + 1);
    while (widths.length < end) widths.push(width);
  }
  return columns.map((col) => widths[col] ?? 0);
}

type Slots = (HTMLTableCellElement | undefined)[];

/** Pages write spans such as 100 for "all columns". A column in which no cell begins is none. */
function findColumns(rows: Slots[]): number[] {
  const colCount = rows.reduce((count, slots) => Math.max(count, slots.length), 0);
  const columns = Array.from({ length: colCount }, (_, col) => col);
  return columns.filter((col) => col === 0 || rows.some((slots) => slots[col] && slots[col] !== slots[col - 1]));
}

/**
 * Lays a table's cells out as a rectangle. A span that would cover another cell, or leave the table, is cut short. Gives
 * nothing for a table that a few cells would blow up into a rectangle of mostly empty ones.
 */
export function createGrid(table: HTMLTableElement) {
  const layout = Array.from(table.rows, (): Slots => []);
  let cellCount = 0;
  let covered = 0;
  for (const [row, slots] of layout.entries()) {
    let col = 0;
    for (const cell of table.rows[row]?.cells ?? []) {
      while (slots[col]) col++;
      let end = col + 1;
      while (end < col + cell.colSpan && !slots[end]) end++;
      const spanned = layout.slice(row, row + (cell.rowSpan || 1));
      cellCount++;
      covered += spanned.length * (end - col);
      if (covered > MAX_COVERED) return undefined;
      for (const below of spanned) for (let across = col; across < end; across++) below[across] = cell;
    }
  }
  const columns = findColumns(layout);
  const rows = layout.map((slots) => columns.map((col) => slots[col]));
  if (claimsTooManyCells(rows.length, rows[0]?.length ?? 0, cellCount)) return undefined;

  const namedWidths = readNamedWidths(table, columns);
  const getCellData = ({ row, col }: CellPosition): Slot | undefined => {
    const cell = rows[row]?.[col];
    if (!cell) return undefined;
    let [colSpan, rowSpan] = [1, 1];
    if (rows[row]?.[col - 1] === cell || rows[row - 1]?.[col] === cell)
      return { cell, colSpan, rowSpan, virtual: true };
    while (rows[row]?.[col + colSpan] === cell) colSpan++;
    while (rows[row + rowSpan]?.[col] === cell) rowSpan++;
    return { cell, colSpan, rowSpan, virtual: false };
  };
  return {
    rowCount: rows.length,
    colCount: rows[0]?.length ?? 0,
    getCellData,
    /** The smallest width of the cells that begin in the column, else the column's own; 0 when there is none to believe. */
    getColumnWidth(col: number): number {
      const slots = rows.map((_, row) => getCellData({ row, col }));
      const widths = slots.flatMap((slot) => (slot && !slot.virtual ? [widthOf(slot.cell)] : []));
      const least = widths.reduce((a, b) => Math.min(a, b), widths[0] ?? 0);
      if (least >= MIN_COLUMN_WIDTH) return least;
      // They suit smaller letters than ours, so they only widen a column.
      const named = namedWidths[col] ?? 0;
      return named > DEFAULT_COLUMN_WIDTH ? named : 0;
    },
  };
}

/** One table block, whose cell containers go into `doc`; the cells' blocks when they make no sensible table. */
export function htmlTable2Block(
  doc: DocData,
  table: HTMLTableElement,
  convertCell: (html: string) => DocBlock[],
): DocBlock[] {
  const grid = createGrid(table);
  if (!grid) return [...table.rows].flatMap((row) => [...row.cells].flatMap((cell) => convertCell(cell.innerHTML)));
  if (grid.colCount === 0) return [];
  const children: string[] = [];
  const colsWidth = Array.from({ length: grid.colCount }, (_, col) => grid.getColumnWidth(col) || DEFAULT_COLUMN_WIDTH);
  const block: DocBlock = { cols: grid.colCount, rows: grid.rowCount, id: genId(), type: "table", children, colsWidth };
  for (let row = 0; row < grid.rowCount; row++) {
    for (let col = 0; col < grid.colCount; col++) {
      const slot = grid.getCellData({ row, col });
      if (slot?.virtual) continue;
      const cellId = genId();
      const blocks = slot ? convertCell(slot.cell.innerHTML) : [];
      doc[cellId] = blocks.length > 0 ? blocks : [createTextBlockData()];
      children.push(cellId);
      if (slot && slot.rowSpan > 1) block[`${cellId}_rowSpan`] = slot.rowSpan;
      if (slot && slot.colSpan > 1) block[`${cellId}_colSpan`] = slot.colSpan;
    }
  }
  return [block];
}
