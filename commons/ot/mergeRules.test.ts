import { range } from "es-toolkit";
import { expect, test } from "vitest";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { type TableFields, withGrid } from "../doc/mergeTables.ts";
import { hashOf } from "../support/hashOf.ts";
import { convertBlockOp, deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp, MERGE_RULES } from "./DocType.ts";

/**
 * What some hundred meetings of two changes come to, by the number of the rules. Applications of any age are in use, so a
 * row is never changed: rules that come to something else get the next number, and a row of their own.
 */
const OUTCOMES: Record<number, Record<string, string>> = {
  1: {
    texts: "1jm0wupzi2h5n",
    lines: "182j8mzxbcm4x",
    fields: "op48ir16ghezl",
    tables: "1junx2x1ws7dxx",
    all: "1poeuww1g9ubr8",
  },
};

const line = (id: string, insert: string, fields = {}): DocBlock => ({
  id,
  type: "text",
  text: [{ insert }],
  ...fields,
});
const tableOf = (...rows: string[]) => {
  const ids = rows.map((row) => row.split("").map((cell) => `_${cell}`));
  return withGrid(
    { id: "_t", type: "table", colsWidth: [50, 60] } as unknown as TableFields,
    ids,
  ) as unknown as DocBlock;
};
const shapes = [
  ["ab"],
  ["ab", "cd", "ef"],
  ["axb", "cyd"],
  ["aa", "cd"],
  ["ab", "ad"],
  ["b", "d"],
  ["aa", "aa"],
  ["ba", "dc"],
];

const table = tableOf("ab", "cd");
const cells = Object.fromEntries(["_a", "_b", "_c", "_d"].map((id) => [id, [line(`${id}1`, id)]]));
const doc = {
  blocks: [line("_1", "one two"), line("_2", "three four"), table],
  comments: {},
  ...cells,
} as unknown as DocData;

type Below = (bound: number) => number;
const changes = {
  texts: (below: Below) => {
    const [retain, kind] = [1 + below(4), below(4)];
    const step = [
      { insert: `${below(9)}` },
      { delete: 1 + below(3) },
      { retain: 2, attributes: { "style-bold": true } },
    ];
    return editTextOp("blocks", below(2), [{ retain }, step[kind] ?? { insert: "same" }]);
  },
  lines: (below: Below) => {
    const index = below(3);
    if (below(2) === 0) return insertBlockOp("blocks", index, line(`_n${below(9)}`, `new ${below(9)}`));
    return below(2) === 0 ? deleteBlockOp("blocks", index) : editTextOp("blocks", index % 2, [{ insert: "my " }]);
  },
  fields: (below: Below) => {
    const block = line("_1", "one two");
    const changed = { ...block, heading: below(3) || undefined, ...(below(2) && { quoted: below(2) === 0 }) };
    return below(3)
      ? updateBlockOp("blocks", 0, block, changed)
      : convertBlockOp("blocks", 0, block, { ...block, type: "list" });
  },
  tables: (below: Below) =>
    updateBlockOp("blocks", 2, table, {
      ...tableOf(...(shapes[below(8)] ?? [])),
      colsWidth: [below(9), 60],
    } as DocBlock),
  /** Several by each, who may also write into what the other removes, or leave the table alone. */
  all: (below: Below): DocOp => {
    const { texts, lines, fields, tables } = changes;
    const resizing = updateBlockOp("blocks", 2, table, { ...table, colsWidth: [below(9), 60] } as DocBlock);
    const reshaping = [tables(below), resizing, null][below(3)] ?? null;
    return composeOps([fields(below), texts(below), reshaping, lines(below)]);
  },
};

test.each(Object.entries(changes))("two changes of %s come to what the number of the rules says", (kind, change) => {
  let state = 7919;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const merged = range(200).map(() => {
    const [mine, theirs] = [change(below), change(below)];
    const [left, right] = [DocType.transform(mine, theirs, "left"), DocType.transform(theirs, mine, "right")];
    // Later merges also read what the operations say about the fields that they remove.
    return [left, right, DocType.apply(doc, composeOps([theirs, left]))];
  });
  expect(hashOf(merged), "Raise MERGE_RULES, and add a row for the new number").toBe(OUTCOMES[MERGE_RULES]?.[kind]);
});
