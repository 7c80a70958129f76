import { range } from "es-toolkit";
import { assert, CellGrid, type CellPosition, type GridCell, type TableFields } from "../../../../commons/index.ts";

export type { TableFields };

/** A rectangle of slots, its last row and column included. */
export interface CellRange {
  startRow: number;
  startCol: number;
  endRow: number;
  endCol: number;
}

function isCount(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0;
}

export function rangeOfCell({ row, col, rowSpan, colSpan }: GridCell): CellRange {
  return { startRow: row, startCol: col, endRow: row + rowSpan - 1, endCol: col + colSpan - 1 };
}

/** The smallest rectangle that holds the cells whole. */
export function rangeAround(cells: readonly GridCell[]): CellRange {
  return cells.map(rangeOfCell).reduce((a, b) => ({
    startRow: Math.min(a.startRow, b.startRow),
    startCol: Math.min(a.startCol, b.startCol),
    endRow: Math.max(a.endRow, b.endRow),
    endCol: Math.max(a.endCol, b.endCol),
  }));
}

export function isSpanned(cell: GridCell): boolean {
  return cell.rowSpan > 1 || cell.colSpan > 1;
}

export function isCellFullySelected(cell: GridCell, area: CellRange): boolean {
  const { startRow, startCol, endRow, endCol } = rangeOfCell(cell);
  return startRow >= area.startRow && startCol >= area.startCol && endRow <= area.endRow && endCol <= area.endCol;
}

/** Which cell covers which slot of a table. A snapshot that knows nothing of the page; a changed table needs a new one. */
export class TableCellGrid {
  readonly rowCount: number;
  readonly colCount: number;
  /** Each cell once, in the order of `children`. */
  readonly realCells: readonly GridCell[];
  private readonly cellsById: Map<string, GridCell>;

  private constructor(private readonly slots: GridCell[][]) {
    this.rowCount = slots.length;
    this.colCount = slots[0]?.length ?? 0;
    this.realCells = slots.flat().filter((slot) => !slot.virtual);
    this.cellsById = new Map(this.realCells.map((cell) => [cell.cellId, cell]));
  }

  /** Fails an assertion unless the cells cover every slot exactly once. */
  static fromData(data: Record<string, unknown>): TableCellGrid {
    const { rows, cols, children } = data;
    assert(isCount(rows) && isCount(cols), "the table has no grid");
    if (rows === 0 || cols === 0) return new TableCellGrid([]);
    assert(Array.isArray(children), "the table has no cells");
    const placed = new CellGrid({ ...data, rows, cols, children });
    const grid = new TableCellGrid(range(rows).map((row) => range(cols).map((col) => placed.getCell({ row, col }))));
    const area = grid.realCells.reduce((sum, cell) => sum + cell.rowSpan * cell.colSpan, 0);
    assert(grid.cellsById.size === children.length && area === rows * cols, "the table's cells overlap");
    return grid;
  }

  get wholeRange(): CellRange {
    return { startRow: 0, startCol: 0, endRow: this.rowCount - 1, endCol: this.colCount - 1 };
  }

  /** The id of the covering cell for every slot. */
  toIds(): string[][] {
    return this.slots.map((row) => row.map((slot) => slot.cellId));
  }

  getRealCell({ row, col }: CellPosition): GridCell {
    const cell = this.getCellById(this.slots[row]?.[col]?.cellId ?? "");
    assert(cell, `the table has no slot ${row}, ${col}`);
    return cell;
  }

  getCellById(id: string): GridCell | undefined {
    return this.cellsById.get(id);
  }

  /** The cells that have a slot in the range, in the order of their first. */
  getCellsIn({ startRow, startCol, endRow, endCol }: CellRange): GridCell[] {
    const slots = this.slots.slice(startRow, endRow + 1).flatMap((row) => row.slice(startCol, endCol + 1));
    return [...new Set(slots.map((slot) => this.getRealCell(slot)))];
  }

  getFullySelectedCells(area: CellRange): GridCell[] {
    return this.getCellsIn(area).filter((cell) => isCellFullySelected(cell, area));
  }

  isAllCellFullySelected(area: CellRange): boolean {
    return this.getCellsIn(area).every((cell) => isCellFullySelected(cell, area));
  }

  /** Grows the range once: a cell that only the grown range meets may still stick out. */
  getSpannedRange(area: CellRange): CellRange {
    return rangeAround(this.getCellsIn(area));
  }

  hasAllRows(area: CellRange): boolean {
    return area.startRow === 0 && area.endRow === this.rowCount - 1;
  }

  hasAllCols(area: CellRange): boolean {
    return area.startCol === 0 && area.endCol === this.colCount - 1;
  }

  getTopCell({ row, col }: GridCell): GridCell | undefined {
    return row > 0 ? this.getRealCell({ row: row - 1, col }) : undefined;
  }

  getBottomCell({ row, col, rowSpan }: GridCell): GridCell | undefined {
    return row + rowSpan < this.rowCount ? this.getRealCell({ row: row + rowSpan, col }) : undefined;
  }
}
