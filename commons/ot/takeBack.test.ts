import { describe, expect, test } from "vitest";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { takeBack } from "./takeBack.ts";

const line = (id: string, insert: string): DocBlock => ({ id, type: "text", text: [{ insert }] });

test("a new line that another has made a list item and then written in loses its first words only", () => {
  const added = line("_new", "bread");
  const item: DocBlock = { ...added, type: "list", level: 1 };
  let doc: DocData = { blocks: [line("_first", "to buy"), added], comments: {} };
  let back: DocOp = deleteBlockOp("blocks", 1);
  for (const since of [
    updateBlockOp("blocks", 1, added, item),
    editTextOp("blocks", 1, [{ retain: "bread".length }, { insert: "and milk" }]),
  ]) {
    const present = DocType.apply(doc, since);
    back = takeBack(doc, back, since, present).op;
    doc = present;
  }
  expect(DocType.apply(doc, back).blocks).toEqual([
    line("_first", "to buy"),
    { ...item, text: [{ insert: "and milk" }] },
  ]);
});

test("a line that one has written anew, and another deleted since, comes back whole with words that both texts had", () => {
  const [old, written] = [line("_old", "Call the plumber"), line("_old", "Call the bank")];
  const doc: DocData = { blocks: [line("_first", "to do"), written], comments: {} };
  const since = deleteBlockOp("blocks", 1);
  const present = DocType.apply(doc, since);
  const back = editTextOp("blocks", 1, [{ insert: "Call the plumber" }, { delete: "Call the bank".length }]);
  const { blocks } = DocType.apply(present, takeBack(doc, back, since, present).op);
  expect(blocks.map(({ text }) => text)).toEqual([[{ insert: "to do" }], old.text]);
});

test("an encrypted text that has been written since stays when its insertion is undone, and is as it was when a move is", () => {
  const first = line("_first", "to buy");
  const secret = (id: string, embedData: object): DocBlock => ({
    id,
    type: "embed",
    embedType: "encrypt-text",
    embedData: { id: "own", ownerId: "ann", ...embedData },
  });
  const undo = (blocks: DocBlock[], back: DocOp, changes: object) => {
    const doc: DocData = { blocks, comments: {} };
    const old = blocks[1] as DocBlock;
    const since = updateBlockOp("blocks", 1, old, secret(old.id, changes));
    const present = DocType.apply(doc, since);
    return DocType.apply(present, takeBack(doc, back, since, present).op).blocks;
  };
  const insertion = [first, secret("_new", {})];
  const written = { realText: "0123", hasPassword: true, height: 200 };
  expect(undo(insertion, deleteBlockOp("blocks", 1), { height: 200 })).toEqual([first]);
  expect(undo(insertion, deleteBlockOp("blocks", 1), written)).toEqual([first, secret("_new", written)]);

  const moveBack = composeOps([
    deleteBlockOp("blocks", 1),
    insertBlockOp("blocks", 0, secret("_old", { height: 160 })),
  ]);
  const { height: _, ...text } = written;
  expect(undo([first, secret("_moved", { height: 160 })], moveBack, { height: 160, ...text })).toEqual([
    secret("_old", { height: 160, ...text }),
    first,
  ]);
});

describe("a diagram", () => {
  const diagram = (plantumlText: string, src?: string): DocBlock => ({
    id: "_plan",
    type: "embed",
    embedType: "plantuml",
    embedData: { plantumlText, ...(src && { src }) },
  });
  const start = diagram("A->B", "start.svg");
  const typed = diagram("A->Be");

  test("whose source is taken back step by step has the picture of each again", () => {
    const last = diagram("A->Ben");
    let since = updateBlockOp("blocks", 0, last, diagram("A->Ben", "last.svg"));
    let present = DocType.apply({ blocks: [last], comments: {} }, since);
    for (const [before, after] of [
      [typed, last],
      [start, typed],
    ] as const) {
      const doc: DocData = { blocks: [after], comments: {} };
      const { op, others } = takeBack(doc, updateBlockOp("blocks", 0, after, before), since, present);
      present = DocType.apply(present, op);
      since = others;
      expect(present.blocks).toEqual([before]);
    }
  });

  test("in which another has written on keeps that source, without the picture of the old one", () => {
    const doc: DocData = { blocks: [typed], comments: {} };
    const since = updateBlockOp("blocks", 0, typed, diagram("A->Bea"));
    const present = DocType.apply(doc, since);
    const { op } = takeBack(doc, updateBlockOp("blocks", 0, typed, start), since, present);
    expect(DocType.apply(present, op).blocks).toEqual([diagram("A->Bea")]);
  });
});
