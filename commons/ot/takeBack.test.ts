import { expect, test } from "vitest";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, updateBlockOp } from "./blockOps.ts";
import { DocType, type DocOp } from "./DocType.ts";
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
