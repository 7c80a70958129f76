import { range } from "es-toolkit";
import { describe, expect, test } from "vitest";
import { withGrid } from "../../../../commons/index.ts";
import { readChartData } from "./chartData.ts";
import * as shape from "./reshaping.ts";
import { type CellRange, TableCellGrid, type TableFields } from "./TableCellGrid.ts";

/** A letter is a cell, and a slash ends a row. New cells are numbered. */
function parse(picture: string): TableFields {
  const ids = picture.split("/").map((row) => Array.from(row));
  return withGrid({ rows: 0, cols: 0, children: [] }, ids);
}

function print(data: TableFields): string {
  return TableCellGrid.fromData(data)
    .toIds()
    .map((row) => row.join(""))
    .join("/");
}

function counting(): shape.NewCells {
  let count = 0;
  return { create: () => String(++count), width: 100 };
}

function area(startRow: number, startCol: number, endRow = startRow, endCol = startCol): CellRange {
  return { startRow, startCol, endRow, endCol };
}

type Change = (data: TableFields, fresh: shape.NewCells) => TableFields;

test.each<[string, string, Change, string]>([
  ["a row inside a merged cell makes it grow", "AAB/AAC", (d, f) => shape.withNewRows(d, 1, 1, f), "AAB/AA1/AAC"],
  ["a row at the end does not", "AB/AC", (d, f) => shape.withNewRows(d, 2, 1, f), "AB/AC/12"],
  ["a column inside a merged cell", "AA/BC", (d, f) => shape.withNewColumns(d, 1, 1, f), "AAA/B1C"],
  ["a column at the start", "AA/BC", (d, f) => shape.withNewColumns(d, 0, 1, f), "1AA/2BC"],
  ["a cell that begins above deleted rows shrinks", "AB/AC/AD", (d) => shape.withoutRows(d, area(1, 0)), "AB/AD"],
  [
    "a merged cell that reaches beyond them stays",
    "ABC/DEF/GEF/GEH",
    (d) => shape.withoutRows(d, area(1, 0, 2)),
    "ABC/GEH",
  ],
  ["the same for columns", "ABB/CCD", (d) => shape.withoutColumns(d, area(0, 1), 100), "AB/CD"],
  ["a split keeps the first slot", "AAA/AAA", (d, f) => shape.withSplitCells(d, area(1, 2), f), "A12/345"],
  ["a merge swallows merged cells", "ABC/DDE", (d) => shape.withMergedCells(d, area(0, 0, 1, 1)), "AAC/AAE"],
  ["room for a paste", "AB/CC", (d, f) => shape.withRoomFor(d, area(1, 1, 2, 2), f), "AB2/C13/456"],
])("%s", (_name, before, change, after) => {
  expect(print(change(parse(before), counting()))).toBe(after);
});

test("looks go with their cells and widths with their columns, and unknown fields stay", () => {
  const data = { ...parse("ABB/CDE"), colsWidth: [10, 20, 30], A_align: "right", B_background: "x", later: 1 };
  const narrower = shape.withoutColumns(data, area(0, 0), 100);
  expect(narrower).toEqual({
    rows: 2,
    cols: 2,
    children: ["B", "D", "E"],
    colsWidth: [20, 30],
    B_colSpan: 2,
    B_rowSpan: 1,
    B_background: "x",
    later: 1,
  });
  expect(shape.withNewColumns(narrower, 1, 1, counting()).colsWidth).toEqual([20, 100, 30]);
});

test.each(range(20))("random changes leave a valid grid with a width for each column (seed %i)", (seed) => {
  let state = seed + 1;
  const below = (limit: number) => (state = (state * 48271) % 2147483647) % limit;
  const fresh = counting();
  let data: TableFields = { ...parse("ABC/DEF/GHI"), colsWidth: [1, 2, 3] };
  for (let step = 0; step < 100; step++) {
    const [row, col] = [below(data.rows), below(data.cols)];
    const picked = area(row, col, row + below(Math.min(3, data.rows - row)), col + below(Math.min(3, data.cols - col)));
    const grid = TableCellGrid.fromData(data);
    const changes = [
      () => shape.withNewRows(data, below(data.rows + 1), 1, fresh),
      () => shape.withNewColumns(data, below(data.cols + 1), 1, fresh),
      () => (grid.hasAllRows(picked) ? data : shape.withoutRows(data, picked)),
      () => (grid.hasAllCols(picked) ? data : shape.withoutColumns(data, picked, 100)),
      () => shape.withMergedCells(shape.withSplitCells(data, picked, fresh), picked),
      () => shape.withRoomFor(data, { ...picked, endRow: picked.endRow + 1, endCol: picked.endCol + 1 }, fresh),
    ];
    data = changes[below(changes.length)]?.() ?? data;
    expect(TableCellGrid.fromData(data).colCount).toBe(data.colsWidth?.length);
  }
});

describe("the grid", () => {
  test.each<[string, object]>([
    ["too few cells", { rows: 2, cols: 2, children: ["A", "B", "C"] }],
    ["too many", { rows: 1, cols: 1, children: ["A", "B"] }],
    ["a cell twice", { rows: 1, cols: 2, children: ["A", "A"] }],
    ["a span that leaves it", { rows: 1, cols: 2, children: ["A", "B"], B_colSpan: 2 }],
    ["spans that overlap", { rows: 2, cols: 2, children: ["A", "B", "C"], B_rowSpan: 2, C_colSpan: 2 }],
    ["a cell that claims thousands", { rows: 1, cols: 20_000, children: ["A"], A_colSpan: 20_000 }],
    ["a size that no note has", { rows: 1e6, cols: 1e6, children: ["A"], A_rowSpan: 1e6, A_colSpan: 1e6 }],
  ])("refuses %s", (_name, data) => {
    expect(() => TableCellGrid.fromData({ ...data })).toThrow(expect.objectContaining({ code: "Assert" }));
  });

  test("grows a range over merged cells once", () => {
    const grid = TableCellGrid.fromData(parse("ABC/DEE/FEE/FGH"));
    const grown = grid.getSpannedRange(area(0, 0, 1, 1));
    expect(grown).toEqual(area(0, 0, 2, 2));
    expect(grid.getFullySelectedCells(grown).map((cell) => cell.cellId)).toEqual(["A", "B", "C", "D", "E"]);
  });
});

test("a chart reads its type, labels and numbers from the cells", () => {
  expect(
    readChartData([
      [" Bar ", "a", "b", "c", "d"],
      ["s", "12abc", " 3.5", "1e3", ""],
      ["money", "$1,150", "-€ 2,5", "1,234,567 kg", "none"],
      ["elsewhere", "0,125", "1.150,50", "12 300 €", "1,150.5"],
    ]),
  ).toEqual({
    type: "bar",
    labels: ["a", "b", "c", "d"],
    series: [
      { label: "s", data: [12, 3.5, 1000, 0] },
      { label: "money", data: [1150, -2.5, 1234567, 0] },
      { label: "elsewhere", data: [0.125, 1150.5, 12300, 1150.5] },
    ],
  });
  expect(readChartData([["Table"]])).toEqual({ type: "line", labels: [], series: [] });
});
