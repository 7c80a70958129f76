import { clamp } from "es-toolkit";
import { assert } from "../support/assert.ts";
import { claimsTooManyCells } from "./claimsTooManyCells.ts";

export interface CellPosition {
  col: number;
  row: number;
}

/** One slot of a grid. `col` and `row` name the top-left slot of the cell that covers it. */
export interface GridCell extends CellPosition {
  cellId: string;
  /** False only in the cell's top-left slot. */
  virtual: boolean;
  colSpan: number;
  rowSpan: number;
}

/** What the grid reads of a table block, stored or in memory. */
interface TableLayout {
  rows: number;
  cols: number;
  children: string[];
  [spanKey: string]: unknown;
}

/** One row of a `CellGrid`. */
export class CellRow {
  private readonly cells: (GridCell | undefined)[];

  constructor(colCount: number) {
    this.cells = Array.from({ length: colCount });
  }

  cols(): number {
    return this.cells.length;
  }

  setCell(col: number, cell: GridCell): void {
    this.assertInRange(col);
    this.cells[col] = cell;
  }

  getCell(col: number): GridCell {
    const cell = this.getCellAllowEmpty(col);
    assert(cell, `no cell in column ${col}`);
    return cell;
  }

  getCellAllowEmpty(col: number): GridCell | undefined {
    this.assertInRange(col);
    return this.cells[col];
  }

  getNextNonVirtualCell(col: number): GridCell | undefined {
    return this.cells.find((cell, index) => index > col && cell && !cell.virtual);
  }

  forEach(visit: (cell: GridCell, col: number) => void): void {
    for (let col = 0; col < this.cells.length; col++) visit(this.getCell(col), col);
  }

  private assertInRange(col: number): void {
    assert(col >= 0 && col < this.cells.length, `column ${col} is outside the table`);
  }
}

/** A table's cells with their spans laid out as a rectangle of slots. Cells that don't tile it fail an assertion. */
export class CellGrid {
  private readonly rows: CellRow[];
  readonly colCount: number;

  constructor(table: TableLayout) {
    this.colCount = table.cols;
    const cells = table.children.map((cellId) => ({
      cellId,
      colSpan: Number(table[`${cellId}_colSpan`]) || 1,
      rowSpan: Number(table[`${cellId}_rowSpan`]) || 1,
    }));
    // Checked before anything is allocated: the counts come from a document that anybody may have written.
    const area = cells.reduce((sum, cell) => sum + cell.colSpan * cell.rowSpan, 0);
    assert(area >= table.rows * table.cols, "the cells do not fill the table");
    const isTooLarge = (rows: number, cols: number) => claimsTooManyCells(rows, cols, cells.length);
    assert(!isTooLarge(table.rows, table.cols) && !isTooLarge(1, area), "the table claims too many cells");
    this.rows = Array.from({ length: table.rows }, () => new CellRow(table.cols));

    let position: CellPosition | null = { col: 0, row: 0 };
    for (const cell of cells) {
      assert(position, "the table has more cells than slots");
      const { col, row }: CellPosition = position;
      for (let down = 0; down < cell.rowSpan; down++) {
        for (let across = 0; across < cell.colSpan; across++) {
          this.getRow(row + down).setCell(col + across, { ...cell, col, row, virtual: down + across > 0 });
        }
      }
      position = this.getNextEmptyCell(col, row);
    }
    assert(!this.getNextEmptyCell(-1, 0), "the cells do not fill the table");
  }

  /** For whoever only reads: the cells of a damaged table in their order, without spans, and "" for those it lacks. */
  static readOf({ children = [], ...table }: Partial<TableLayout>): CellGrid {
    const { rows = 0, cols = 0 } = table;
    try {
      return new CellGrid({ ...table, rows, cols, children });
    } catch {
      const colCount = clamp(Math.trunc(cols) || 1, 1, Math.max(children.length, 1));
      const rowCount = Math.ceil(children.length / colCount);
      const all = Array.from({ length: rowCount * colCount }, (_, index) => children[index] ?? "");
      return new CellGrid({ rows: rowCount, cols: colCount, children: all });
    }
  }

  get rowCount(): number {
    return this.rows.length;
  }

  getRow(row: number): CellRow {
    const cells = this.rows[row];
    assert(cells, `row ${row} is outside the table`);
    return cells;
  }

  getCell({ col, row }: CellPosition): GridCell {
    return this.getRow(row).getCell(col);
  }

  /** The first empty slot after the given one, in row-major order. */
  getNextEmptyCell(col: number, row: number): CellPosition | null {
    for (let slot = row * this.colCount + col + 1; slot < this.rowCount * this.colCount; slot++) {
      const position = { col: slot % this.colCount, row: Math.floor(slot / this.colCount) };
      if (!this.getRow(position.row).getCellAllowEmpty(position.col)) return position;
    }
    return null;
  }

  forEach(visit: (cells: CellRow, row: number) => void): void {
    this.rows.forEach((cells, row) => visit(cells, row));
  }
}
