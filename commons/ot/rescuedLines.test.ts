import { expect, test } from "vitest";
import { blocksInOrder } from "../doc/commentThreads.ts";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { type TableFields, withGrid } from "../doc/mergeTables.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, insertContainerOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";
import { readHolders } from "./shown.ts";
import { textOf } from "./Characters.ts";

const EMPTY = { id: "_table", type: "table", rows: 0, cols: 0, children: [] } as unknown as TableFields;
const toTable = (...ids: string[][]) => withGrid(EMPTY, ids) as unknown as DocBlock;
const line = (id: string, insert = "", type = "text"): DocBlock => ({ id, type, text: insert ? [{ insert }] : [] });

const table = toTable(["_a", "_b"], ["_c", "_d"]);
const code: DocBlock = { id: "_code", type: "code", text: [], children: ["_lines"] };
const base = {
  blocks: [line("_0", "above"), table, code, line("_9", "below")],
  comments: {},
  _a: [line("_1", "a")],
  _b: [line("_2")],
  _c: [line("_3")],
  _d: [line("_4", "d")],
  _lines: [line("_5", "one", "code-line"), line("_6", "two", "code-line")],
} as unknown as DocData;

const write = (cell: string, insert: string) => editTextOp(cell, 0, [{ insert }]);
const picture: DocBlock = { id: "_p", type: "embed", embedType: "image", embedData: { src: "a.png" } };

/** A line of text, or of code behind "|"; other blocks by their type. */
const read = (doc: DocData) =>
  blocksInOrder(doc).map(
    ({ block }) => `${block.type === "code-line" ? "|" : ""}${textOf(block).trim() || block.type}`,
  );

test.each<{ name: string; removal: DocOp; writing: DocOp[]; shown: string }>([
  {
    name: "in a cell whose table is deleted",
    removal: deleteBlockOp("blocks", 1),
    writing: [write("_d", "deleted words and "), write("_b", "first words")],
    shown: "above, first words, deleted words and, code, |one, |two, below",
  },
  {
    name: "in new lines and cells of a table that is deleted",
    removal: deleteBlockOp("blocks", 1),
    writing: [
      insertBlockOp("_a", 1, line("_7", "7")),
      insertBlockOp("_b", 1, picture),
      insertContainerOp("_e", [line("_8", "8")]),
      insertContainerOp("_f", [line("_10")]),
      updateBlockOp("blocks", 1, table, toTable(["_a", "_b"], ["_c", "_d"], ["_e", "_f"])),
    ],
    shown: "above, 7, embed, 8, code, |one, |two, below",
  },
  {
    name: "in a cell whose row is deleted",
    removal: updateBlockOp("blocks", 1, table, toTable(["_a", "_b"])),
    writing: [write("_d", "more words and ")],
    shown: "above, table, a, text, more words and, code, |one, |two, below",
  },
  {
    name: "in a code block that is deleted",
    removal: deleteBlockOp("blocks", 2),
    writing: [write("_lines", "let "), insertBlockOp("_lines", 1, line("_7", "new", "code-line"))],
    shown: "above, table, a, text, text, d, let, new, below",
  },
  {
    name: "in a line of code that is deleted",
    removal: deleteBlockOp("_lines", 0),
    writing: [write("_lines", "let ")],
    shown: "above, table, a, text, text, d, code, |let, |two, below",
  },
])("words written $name get lines of their own, and stand once if that is undone", ({ removal, writing, shown }) => {
  const [removing, edited] = [removal, composeOps(writing)];
  for (const [mine, theirs] of [
    [removing, edited],
    [edited, removing],
  ] as const) {
    const merging = DocType.transform(mine, theirs, "left");
    const merged = composeOps([merging, followTexts(base, mine, theirs, merging)]);
    const result = DocType.apply(base, composeOps([theirs, merged]));
    expect(read(result).join(", ")).toBe(shown);
    const hidden = Object.keys(base).filter((key) => key.startsWith("_") && !readHolders(result).has(key));
    for (const key of hidden) expect(result[key]).toEqual(base[key]);
    // Whatever else others do there meanwhile must find it untouched.
    if (mine === edited) for (const key of hidden) expect(JSON.stringify(merged)).not.toContain(`"${key}"`);
  }
});

test("a line that one brings out of a deleted table stands once when another takes the deletion back", () => {
  const common = DocType.apply(base, deleteBlockOp("blocks", 1));
  const bringing = composeOps([deleteBlockOp("_d", 0), insertBlockOp("blocks", 1, line("_4", "d"))]);
  const restoring = insertBlockOp("blocks", 1, table);
  for (const [mine, theirs] of [
    [bringing, restoring],
    [restoring, bringing],
  ] as const) {
    const merging = DocType.transform(mine, theirs, "left");
    const result = DocType.apply(common, composeOps([theirs, merging, followTexts(common, mine, theirs, merging)]));
    expect(read(result).filter((text) => text === "d")).toEqual(["d"]);
  }
});

test("the text of a cell for which a merged table has no room stays in the note", () => {
  const reshape = (fields: object) => updateBlockOp("blocks", 1, table, { ...table, ...fields } as DocBlock);
  const common = DocType.apply(base, write("_c", "kept"));
  const flat = reshape({ rows: 1, cols: 3, children: ["_a", "_b", "_c"] });
  const spanned = reshape({ rows: 2, cols: 3, children: ["_b", "_c", "_d", "_a"], _b_colSpan: 3, _b_rowSpan: 1 });
  for (const [mine, theirs] of [
    [flat, spanned],
    [spanned, flat],
  ] as const) {
    const merging = DocType.transform(mine, theirs, "left");
    const result = DocType.apply(common, composeOps([theirs, merging, followTexts(common, mine, theirs, merging)]));
    expect(read(result).filter((text) => text === "kept")).toEqual(["kept"]);
  }
});
