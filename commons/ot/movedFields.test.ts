import { expect, test } from "vitest";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";

const line = (id: string, insert: string): DocBlock => ({ id, type: "text", text: [{ insert }] });
const picture = { id: "_picture", type: "embed", embedType: "image", embedData: { src: "a.png", width: 100 } };
const table = { id: "_table", type: "table", text: [], rows: 1, cols: 1, colsWidth: [9], children: ["_cell"] };
const first = [line("_one", "one"), line("_two", "two"), picture, table] as DocBlock[];
const base: DocData = { blocks: first, comments: {}, _cell: [line("_0", "cell")] };

function move(from: number, to: number, id: string, fields = {}): DocOp {
  const insertion = insertBlockOp("blocks", to, { ...(first[from] as DocBlock), ...fields, id });
  return composeOps([insertion, deleteBlockOp("blocks", to <= from ? from + 1 : from)]);
}

function update(index: number, fields: object): DocOp {
  const block = first[index] as DocBlock;
  return updateBlockOp("blocks", index, block, { ...block, ...fields });
}

function meet(mine: DocOp, theirs: DocOp): DocBlock[] {
  const merging = DocType.transform(mine, theirs, "left");
  return DocType.apply(base, composeOps([theirs, merging, followTexts(base, mine, theirs, merging)])).blocks;
}

test.each<[string, DocOp, DocOp, object]>([
  [
    "a picture is resized",
    move(2, 0, "_new"),
    update(2, { embedData: { src: "a.png", width: 50 } }),
    { embedData: { src: "a.png", width: 50 } },
  ],
  [
    "a line turns into a list item",
    move(1, 0, "_new"),
    update(1, { type: "list", level: 1 }),
    { type: "list", text: [{ insert: "two" }] },
  ],
  [
    "a table's columns are widened",
    move(3, 0, "_new"),
    update(3, { colsWidth: [50] }),
    { colsWidth: [50], children: ["_cell"] },
  ],
])("%s while another moves it, whoever comes first", (_name, moving, writing, expected) => {
  for (const blocks of [meet(moving, writing), meet(writing, moving)]) {
    expect(blocks).toHaveLength(first.length);
    expect(blocks.find(({ id }) => id === "_new")).toMatchObject(expected);
  }
});

test.each([1, 2, 3])("block %i stands once after two people have moved it", (index) => {
  const blocks = meet(move(index, 0, "_mine", { comments: ["_a"] }), move(index, 4, "_theirs", { comments: ["_b"] }));
  expect(blocks.map(({ id }) => id).filter((id) => !first.some((block) => block.id === id))).toEqual(["_theirs"]);
  expect(blocks).toHaveLength(first.length);
  expect(blocks.at(-1)?.comments).toEqual(["_b", "_a"]);
});

test("what is deleted, or only looks like what was moved, is left alone", () => {
  expect(meet(deleteBlockOp("blocks", 1), move(1, 0, "_new"))).toHaveLength(4);
  const retyped = composeOps([
    insertBlockOp("blocks", 0, line("_new", "two")),
    editTextOp("blocks", 1, [{ insert: "x" }]),
  ]);
  expect(meet(retyped, move(1, 0, "_other"))).toHaveLength(5);
});
