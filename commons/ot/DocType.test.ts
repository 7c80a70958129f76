import { isPlainObject } from "es-toolkit";
import fuzz from "ot-fuzzer";

import { describe, expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { CellGrid } from "../doc/CellGrid.ts";
import { isTableDocBlock, type DocBlock, type DocData, type TextChangeOp, type TextOp } from "../doc/DocData.ts";
import { type TableFields, withGrid } from "../doc/mergeTables.ts";
import { assert } from "../support/assert.ts";
import { mergeOps, toPlainText } from "../text/richText.ts";
import { convertBlockOp, deleteBlockOp, editTextOp, insertBlockOp, replaceBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

const { randomInt, randomWord } = fuzz;
const line = (id: string, text: string, fields = {}): DocBlock => ({
  id,
  type: "text",
  text: [{ insert: text }],
  ...fields,
});
const docOf = (...blocks: DocBlock[]): DocData => ({ blocks, comments: {} });

function table(rows: number, cols: number, name: string, isMerged = false): DocBlock {
  const children = Array.from({ length: rows * cols - (isMerged ? cols - 1 : 0) }, (_, index) => `_${name}${index}`);
  const spans = isMerged && { [`${children[0]}_colSpan`]: cols, [`${children[0]}_rowSpan`]: 1 };
  return {
    id: "_table",
    type: "table",
    rows,
    cols,
    children,
    colsWidth: Array.from({ length: cols }, () => 50),
    ...spans,
  };
}

/** A change with the text that it must lead to, worked out character by character. */
function randomChange(text: TextOp[]): [TextChangeOp[], TextOp[]] {
  const chars = text.flatMap((run) => Array.from(run.insert, (insert) => ({ ...run, insert })));
  const at = randomInt(chars.length + 1);
  const count = Math.min(1 + randomInt(chars.length > 40 ? 20 : 4), chars.length - at);
  const attributes = randomInt(2) ? { attributes: { "style-bold": true } } : {};
  let step: TextChangeOp = { insert: `${randomWord()}.`, ...attributes };
  const roll = randomInt(4);
  if (count === 0 || roll < 2) {
    chars.splice(at, 0, step as TextOp);
  } else if (roll === 2) {
    step = { delete: count };
    chars.splice(at, count);
  } else {
    step = { retain: count, attributes: { "style-bold": null, ...attributes.attributes } };
    chars.splice(at, count, ...chars.slice(at, at + count).map(({ insert }) => ({ insert, ...attributes })));
  }
  return [at > 0 ? [{ retain: at }, step] : [step], mergeOps(structuredClone(chars))];
}

function randomOp({ blocks }: DocData): DocOp {
  const index = randomInt(blocks.length);
  const block = blocks[index];
  const roll = randomInt(10);
  if (!block || (roll === 0 && blocks.length < 5))
    return insertBlockOp("blocks", index, randomInt(3) ? line("_id", randomWord() || "a") : table(1, 2, "c"));
  if (roll === 1) return deleteBlockOp("blocks", index);
  if (roll === 2) return replaceBlockOp("blocks", index, line("_id", "replaced"));
  if (isTableDocBlock(block)) {
    const resized = { ...block, colsWidth: Array.from({ length: block.cols }, () => randomInt(99)) };
    return updateBlockOp(
      "blocks",
      index,
      block,
      roll < 5 ? resized : table(1 + randomInt(2), 2 + randomInt(2), `c${randomInt(2)}`, roll < 8),
    );
  }
  if (roll < 5) return updateBlockOp("blocks", index, block, { ...block, heading: randomInt(3) || undefined });
  return editTextOp("blocks", index, randomChange(block.text ?? [])[0]);
}

/** What both sides end with when `first` reaches the service before `second`. */
function merge(doc: DocData, first: DocOp, second: DocOp): DocData {
  const merged = DocType.apply(DocType.apply(doc, first), DocType.transform(second, first, "left"));
  expect(DocType.apply(DocType.apply(doc, second), DocType.transform(first, second, "right"))).toEqual(merged);
  return merged;
}

describe("under the fuzzer", () => {
  test("texts converge", () => {
    const onLists = { ...RichTextType, create: (text: TextOp[] = []) => text, serialize: undefined };
    expect(() => fuzz(onLists, randomChange, 1500)).not.toThrow();
  });

  test("documents converge, and their tables stay whole", () => {
    const apply = (doc: DocData, op: DocOp) => {
      const result = DocType.apply(doc, op);
      for (const block of result.blocks.filter(isTableDocBlock))
        expect(block.colsWidth).toHaveLength(new CellGrid(block).colCount);
      return result;
    };
    const step = (doc: DocData): [DocOp, DocData] => {
      const op = randomOp(doc);
      return [op, DocType.apply(doc, op)];
    };
    expect(() => fuzz({ ...DocType, apply, create: (doc = docOf()) => doc }, step, 1000)).not.toThrow();
  });
});

describe("two people at once", () => {
  const text = line("_a", "text");

  test("who insert at one place keep the order in which they reached the service", () => {
    const { blocks } = merge(
      docOf(text),
      editTextOp("blocks", 0, [{ insert: "1" }]),
      editTextOp("blocks", 0, [{ insert: "2" }]),
    );
    expect(toPlainText(blocks[0]?.text ?? [])).toBe("12text");
  });

  test("who set one field get the later value, and keep the rest of their work", () => {
    const first = composeOps([
      updateBlockOp("blocks", 0, text, { ...text, heading: 1 }),
      editTextOp("blocks", 0, [{ insert: "my " }]),
    ]);
    expect(merge(docOf(text), first, updateBlockOp("blocks", 0, text, { ...text, heading: 2 })).blocks).toEqual([
      line("_a", "my text", { heading: 2 }),
    ]);
  });

  test("who widen a table's columns keep them wide while another takes back the first widths", () => {
    const [widths, wider] = [table(1, 2, "a"), { ...table(1, 2, "a"), colsWidth: [50, 300] }];
    const { colsWidth: _, ...fresh } = widths;
    const [widening, back] = [wider, fresh].map((block) => updateBlockOp("blocks", 0, widths, block)) as [DocOp, DocOp];
    expect(merge(docOf(widths), widening, back).blocks).toEqual([wider]);
    expect(merge(docOf(widths), back, widening).blocks).toEqual([wider]);
  });

  test("keep what one types while the other stores the block with new fields and a new text", () => {
    const typing = editTextOp("blocks", 0, [{ insert: "my " }]);
    expect(
      merge(docOf(text), typing, updateBlockOp("blocks", 0, text, line("_a", "text!", { quoted: true }))).blocks,
    ).toEqual([line("_a", "my text!", { quoted: true })]);
  });

  test("who give a table two shapes for a second time get new cells where these cross", () => {
    const shapes = (index: number) =>
      [table(3, 2, "a"), table(2, 3, "b")].map((shape) => updateBlockOp("blocks", index, table(2, 2, "c"), shape));
    const [taller = null, wider = null] = shapes(0);
    // One side may have the keys of an operation in another order.
    const reordered = JSON.parse(JSON.stringify(taller), (_key, part: unknown) =>
      isPlainObject(part) ? Object.fromEntries(Object.entries(part).toReversed()) : part,
    ) as DocOp;
    expect(DocType.transform(reordered, wider, "left")).toEqual(DocType.transform(taller, wider, "left"));
    const merged = merge(docOf(table(2, 2, "c")), taller, wider);
    const [stored] = merged.blocks;
    assert(stored, "the table is there");
    const back = [updateBlockOp("blocks", 0, stored, table(2, 2, "c")), insertBlockOp("blocks", 0, text)];
    const [tallerAgain = null, widerAgain = null] = shapes(1);
    const { blocks } = merge(DocType.apply(merged, composeOps(back)), tallerAgain, widerAgain);
    expect(blocks[1]).toMatchObject({ rows: 3, cols: 3 });
  });

  test("who convert one block have it once, with what either typed", () => {
    const convert = (typed: string) => convertBlockOp("blocks", 0, text, line("_a", typed, { type: "list", level: 1 }));
    expect(merge(docOf(text), convert("my text"), convert("text!")).blocks).toEqual([
      line("_a", "my text!", { type: "list", level: 1 }),
    ]);
  });
});

test("the time for two shapes of a table that has a few cells grows with the columns that it claims", async () => {
  const reshape = ({ length }: string) => {
    const [row, below] = ["_a", "_b"].map((id) => Array.from({ length }, () => id)) as [string[], string[]];
    const shape = (...ids: string[][]) =>
      withGrid(table(1, 1, "a") as unknown as TableFields, ids) as unknown as DocBlock;
    const [first = null, second = null] = [shape(row, below), shape(["_c", ...row.slice(1)])].map((reshaped) =>
      updateBlockOp("blocks", 0, shape(row), reshaped),
    );
    merge(docOf(shape(row)), first, second);
  };
  expect(await measureGrowth(reshape, "column", 600)).toBeLessThan(4);
});

test("an edit shares what it leaves alone, and changes nothing in place", () => {
  const doc = docOf(line("_a", "one"), line("_b", "two"));
  const before = structuredClone(doc);
  expect(DocType.apply(doc, editTextOp("blocks", 0, [{ insert: "x" }])).blocks[1]).toBe(doc.blocks[1]);
  expect(doc).toEqual(before);
});

test("a field update names what differs, in normal form", () => {
  const stored = line("_a", "text", { heading: 2, quoted: false });
  expect(updateBlockOp("blocks", 3, stored, { ...stored })).toBeNull();
  expect(updateBlockOp("blocks", 3, stored, { ...stored, heading: undefined })).toEqual([
    "blocks",
    3,
    "heading",
    { r: true },
  ]);
  expect(updateBlockOp("blocks", 3, stored, { ...stored, quoted: true, align: "center" })).toEqual([
    "blocks",
    3,
    ["align", { i: "center" }],
    ["quoted", { r: true, i: true }],
  ]);
});

test("a part of a change that has no length changes nothing", () => {
  const empty = [{ retain: 0 }, { delete: 0 }, { insert: "" }];
  expect(RichTextType.apply([{ insert: "text" }], [...empty, { insert: "my " }])).toEqual([{ insert: "my text" }]);
});

test("positions move through a change, and past an insert at their place only when it is their owner's", () => {
  const insert = [{ retain: 2 }, { insert: "xy" }];
  expect([true, false].map((isOwn) => RichTextType.transformCursor(2, insert, isOwn))).toEqual([4, 2]);
  expect(RichTextType.transformPresence({ index: 1, length: 3, user: "ann" }, insert, false)).toEqual({
    index: 1,
    length: 5,
    user: "ann",
  });
});
