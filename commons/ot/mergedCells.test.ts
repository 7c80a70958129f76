import { expect, test } from "vitest";
import { getContainerBlocks, type DocBlock, type DocData } from "../doc/DocData.ts";
import { type TableFields, withGrid } from "../doc/mergeTables.ts";
import { toPlainText } from "../text/richText.ts";
import { editTextOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";
import { followMergedCells } from "./mergedCells.ts";

const EMPTY = { id: "_table", type: "table", rows: 0, cols: 0, children: [] } as unknown as TableFields;
const toTable = (...ids: string[][]) => withGrid(EMPTY, ids) as unknown as DocBlock;
const line = (id: string): DocBlock[] => [{ id, type: "text", text: [] }];

const table = toTable(["_a", "_b"], ["_c", "_d"]);
const base = {
  blocks: [table],
  comments: {},
  _a: line("_1"),
  _b: line("_2"),
  _c: line("_3"),
  _d: line("_4"),
} as unknown as DocData;

test.each([
  { name: "is merged goes along", shape: toTable(["_a", "_a"], ["_c", "_d"]), cell: "_a", lines: ["", "words"] },
  {
    name: "is merged and split again goes to the one in its place",
    shape: toTable(["_a", "_c"], ["_1", "_d"]),
    cell: "_c",
    lines: ["", "words"],
  },
  { name: "is deleted is left to `rescuedLines`", shape: toTable(["_c", "_d"]), cell: "_c", lines: [""] },
])("what is written in a cell that $name, whoever comes first", ({ shape, cell, lines }) => {
  const reshaping = updateBlockOp("blocks", 0, table, shape);
  const writing = editTextOp("_b", 0, [{ insert: "words" }]);
  const meet = (mine: DocOp, theirs: DocOp) => {
    const theirDoc = DocType.apply(base, theirs);
    const merged = DocType.apply(theirDoc, DocType.transform(mine, theirs, "left"));
    const result = DocType.apply(merged, followMergedCells(base, DocType.apply(base, mine), theirDoc, merged));
    return getContainerBlocks(result, cell)?.map(({ text }) => toPlainText(text ?? []));
  };
  expect([meet(reshaping, writing), meet(writing, reshaping)]).toEqual([lines, lines]);
});

test("what people wrote in a cell before they merged it away themselves is left to them", () => {
  const written = DocType.apply(base, editTextOp("_b", 0, [{ insert: "words" }]));
  const mine = DocType.apply(written, updateBlockOp("blocks", 0, table, toTable(["_a", "_a"], ["_c", "_d"])));
  expect(followMergedCells(base, mine, base, mine)).toBeNull();
  expect(followMergedCells(base, base, mine, mine)).toBeNull();
});

test("a line that two people bring out of a merged cell stands once, with the words of both", () => {
  const merging = updateBlockOp("blocks", 0, table, toTable(["_a", "_a"], ["_c", "_d"]));
  const common = DocType.apply(base, merging);
  const bringOut = (insert: string) => {
    const writing = editTextOp("_b", 0, [{ insert }]);
    const following = followMergedCells(base, DocType.apply(base, writing), common, DocType.apply(common, writing));
    return composeOps([writing, following]);
  };
  const [mine, theirs] = [bringOut("my "), bringOut("words")];
  const crossed = DocType.transform(mine, theirs, "left");
  const result = DocType.apply(common, composeOps([theirs, crossed, followTexts(common, mine, theirs, crossed)]));
  expect(getContainerBlocks(result, "_a")?.map(({ text }) => toPlainText(text ?? []))).toEqual(["", "wordsmy "]);
});
