// The changes of a table's shape, from data to data. Each edits the grid of cell ids, in which a merged cell is simply
// an id that fills a rectangle; `children` and the spans are derived from that, so they cannot disagree.
import { range } from "es-toolkit";
import { type IdGrid, transpose, withGrid } from "../../../../commons/index.ts";
import { type CellRange, isSpanned, TableCellGrid, type TableFields } from "./TableCellGrid.ts";
import { getAllColsWidth } from "./tableFields.ts";

/** What a change needs for the cells and columns that it adds. */
export interface NewCells {
  /** Makes an empty cell and answers its id. */
  create: () => string;
  width: number;
}

function idsOf(data: TableFields): IdGrid {
  return TableCellGrid.fromData(data).toIds();
}

/** A cell that lies on both sides of the new lines grows over them. */
function insertLines(ids: IdGrid, index: number, count: number, fresh: NewCells): IdGrid {
  const [before, after] = [ids[index - 1], ids[index]];
  const createLine = () =>
    (ids[0] ?? []).map((_, at) => {
      const id = before?.[at];
      return id !== undefined && id === after?.[at] ? id : fresh.create();
    });
  return ids.toSpliced(index, 0, ...range(count).map(createLine));
}

export function withNewRows(data: TableFields, index: number, count: number, fresh: NewCells): TableFields {
  return withGrid(data, insertLines(idsOf(data), index, count, fresh));
}

export function withNewColumns(data: TableFields, index: number, count: number, fresh: NewCells): TableFields {
  const colsWidth = getAllColsWidth(data, fresh.width).toSpliced(index, 0, ...range(count).map(() => fresh.width));
  return withGrid({ ...data, colsWidth }, transpose(insertLines(transpose(idsOf(data)), index, count, fresh)));
}

/** A merged cell that reaches beyond the rows keeps its content. */
export function withoutRows(data: TableFields, { startRow, endRow }: CellRange): TableFields {
  return withGrid(data, idsOf(data).toSpliced(startRow, endRow - startRow + 1));
}

export function withoutColumns(data: TableFields, { startCol, endCol }: CellRange, defaultWidth: number): TableFields {
  const without = <Item>(line: Item[]) => line.toSpliced(startCol, endCol - startCol + 1);
  return withGrid({ ...data, colsWidth: without(getAllColsWidth(data, defaultWidth)) }, idsOf(data).map(without));
}

/** Every merged cell that has a slot in the range keeps only its first; the other slots get empty cells. */
export function withSplitCells(data: TableFields, area: CellRange, fresh: NewCells): TableFields {
  const grid = TableCellGrid.fromData(data);
  const merged = new Set(grid.getCellsIn(area).filter(isSpanned));
  const splitSlot = (id: string, row: number, col: number) => {
    const cell = grid.getRealCell({ row, col });
    return merged.has(cell) && (cell.row !== row || cell.col !== col) ? fresh.create() : id;
  };
  const ids = grid.toIds().map((line, row) => line.map((id, col) => splitSlot(id, row, col)));
  return withGrid(data, ids);
}

/** The first cell of the range covers all of it. No cell may stick out of the range. */
export function withMergedCells(data: TableFields, area: CellRange): TableFields {
  const grid = TableCellGrid.fromData(data);
  const { cellId } = grid.getRealCell({ row: area.startRow, col: area.startCol });
  const ids = grid.toIds();
  for (const line of ids.slice(area.startRow, area.endRow + 1)) line.fill(cellId, area.startCol, area.endCol + 1);
  return withGrid(data, ids);
}

/** Grows the table to hold the range, and makes each slot of the range a cell of its own. */
export function withRoomFor(data: TableFields, area: CellRange, fresh: NewCells): TableFields {
  let grown = withSplitCells(data, area, fresh);
  if (area.endCol >= data.cols) grown = withNewColumns(grown, data.cols, area.endCol + 1 - data.cols, fresh);
  if (area.endRow >= data.rows) grown = withNewRows(grown, data.rows, area.endRow + 1 - data.rows, fresh);
  return grown;
}
