import { isEqual } from "es-toolkit";
import { expect, test, vi } from "vitest";
import { deleteBlockOp, DocType, editTextOp, insertBlockOp, text2doc } from "../../../../commons/index.ts";
import { decodeDocData } from "./OfflineDb.ts";
import { SnapshotEncoder } from "./SnapshotEncoder.ts";

const longNote = () => text2doc(Array.from({ length: 500 }, (_, index) => `línea ${index} 😀`).join("\n"));

test("every state of a document reads back as it was, down to one without blocks", () => {
  const encoder = new SnapshotEncoder();
  let doc = longNote();
  for (let step = 0; doc.blocks.length > 0; step++) {
    const index = (step * 31) % doc.blocks.length;
    const edits = [
      editTextOp("blocks", index, [{ insert: "é" }]),
      insertBlockOp("blocks", index, { id: `_${step}`, type: "text", text: [] }),
    ];
    doc = DocType.apply(doc, edits[step % 8] ?? deleteBlockOp("blocks", index));
    expect(isEqual(decodeDocData(encoder.encode(doc)), doc), `step ${step}`).toBe(true);
  }
});

test("blocks far from an insertion are not encoded again", () => {
  const encoder = new SnapshotEncoder();
  const doc = longNote();
  const toJSON = vi.fn(() => ({}));
  Object.assign(doc.blocks[300] ?? {}, { toJSON });
  encoder.encode(doc);
  encoder.encode(DocType.apply(doc, insertBlockOp("blocks", 3, { id: "_new", type: "text", text: [] })));
  expect(toJSON).toHaveBeenCalledOnce();
});
