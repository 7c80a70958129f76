import { expect, test } from "vitest";
import { mergeTables, readIdGrid, type TableFields, withGrid } from "./mergeTables.ts";

/** "a b / c d" is a table of two rows. A merged cell repeats its id; "." is a new empty cell. */
function tableOf(rows: string, colsWidth?: number[]): TableFields {
  const ids = rows.split(" / ").map((row) => row.split(" "));
  return withGrid({ rows: 0, cols: 0, children: [], ...(colsWidth && { colsWidth }) }, ids);
}

function merge(before: TableFields | null, left: TableFields, right: TableFields): [string, number[] | undefined] {
  let created = 0;
  const merged = mergeTables(before, left, right, () => `.${created++}`);
  const rows = merged && readIdGrid(merged)?.map((row) => row.map((id) => (id.startsWith(".") ? "." : id)).join(" "));
  return [rows?.join(" / ") ?? "no grid", merged?.colsWidth];
}

const START = "a b / c d";

test.each([
  {
    name: "a new row and a new column",
    left: "a b / c d / r s",
    right: "a x b / c y d",
    merged: "a x b / c y d / r . s",
  },
  { name: "rows at one place", left: "a b / r s / c d", right: "a b / t u / c d", merged: "a b / r s / t u / c d" },
  { name: "a merge and a new row", left: "a a / c d", right: "a b / c d / r s", merged: "a a / c d / r s" },
  { name: "a deleted row and a new one", left: "c d", right: "a b / c d / r s", merged: "c d / r s" },
  { name: "a deleted row and a deleted column", left: "c d", right: "a / c", merged: "c" },
  { name: "two merges that share a cell", left: "a a / c d", right: "a b / c b", merged: "a a / c b" },
  { name: "a merge and a row through it", left: "a b / a d", right: "a b / r s / c d", merged: "a b / a s / a d" },
  {
    name: "a merge of all cells, through which a row and a column go",
    left: "a a / a a",
    right: "a x b / r y s / c z d",
    merged: "a a a / a a a / a a a",
  },
  {
    name: "a new column in a merged cell that is split",
    start: "a a / c d",
    left: "a b / c d",
    right: "a a a / c x d",
    merged: "a . b / c x d",
  },
  { name: "a deletion of a row that gets a column", left: "c d", right: "a b x / c d y", merged: "c d y" },
  { name: "a merge of all cells", left: "a a / a a", right: "a b / c d", merged: "a a / a a" },
  { name: "everything deleted by halves", left: "b / d", right: "a / c", merged: "b / d" },
])("keeps $name", ({ start = START, left, right, merged }) => {
  expect(merge(tableOf(start), tableOf(left), tableOf(right))[0]).toBe(merged);
});

test("keeps both people's column widths beside a new column", () => {
  const right = tableOf("a x b / c y d", [50, 70, 20]);
  expect(merge(tableOf(START, [50, 50]), tableOf(START, [10, 50]), right)[1]).toEqual([10, 70, 20]);
});

test("takes nothing for deleted while the table before is unknown", () => {
  expect(merge(null, tableOf("c d"), tableOf("a b / c d / r s"))[0]).toBe("a b / c d / r s");
});

test("has no answer for a table whose cells don't fill it, or whose few cells claim thousands of columns", () => {
  expect(merge(null, tableOf(START), { ...tableOf(START), rows: 3 })[0]).toBe("no grid");
  const single = (rows: number, cols: number) => ({ rows, cols, children: ["a"], a_rowSpan: rows, a_colSpan: cols });
  expect(merge(null, tableOf(START), single(1, 1_000_000))[0]).toBe("no grid");
  expect(merge(null, tableOf(START), single(1e8, 1e-8))[0]).toBe("no grid");
  // Each may be as it is, but both together would have 81 million slots.
  expect(merge(single(1, 1), single(9000, 1), single(1, 9000))[0]).toBe("no grid");
});
