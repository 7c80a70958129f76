// What undo costs without a page, the more so the more others have written meanwhile.
import { range } from "es-toolkit";
import { test } from "vitest";
import { type DocData, type DocOp, DocType, editTextOp, insertBlocksOp, invertOp } from "../../../commons/index.ts";
import { EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { UndoState } from "./UndoState.ts";

const createLines = (count: number, name: string) =>
  range(count).map((index) => {
    const insert = `${name}: the quick brown fox jumps over the lazy dog ${index}`;
    return { id: `_${name}${index}`, type: "text", text: [{ insert }] };
  });

class Note {
  private doc: DocData = { blocks: createLines(200, "old"), comments: {} };
  private readonly history = new UndoState({
    data: () => this.doc,
    mayApply: () => true,
    apply: (op) => (this.doc = DocType.apply(this.doc, op)),
    getCaretPos: () => EMPTY_CARET_POS,
    setCaretPos: () => {},
    fixSelection: () => {},
    later: () => {},
  });

  do(op: DocOp, isOwn: boolean): void {
    const change = { op, inverse: invertOp(op, this.doc) };
    this.doc = DocType.apply(this.doc, op);
    if (isOwn) this.history.addAction(change);
    else this.history.onForeignChange(change);
  }

  write(index: number, insert: string, isOwn: boolean): void {
    this.do(editTextOp("blocks", index, [{ retain: isOwn ? 4 : 10 }, { insert }]), isOwn);
  }

  measureUndo(name: string): void {
    const start = performance.now();
    while (this.history.undo());
    process.stdout.write(`${name}: ${Math.round(performance.now() - start)} ms\n`);
  }
}

test("undoing all", () => {
  const alone = new Note();
  for (const index of range(4000)) alone.write(index % 200, "mine ", true);
  alone.measureUndo("4,000 words");

  const together = new Note();
  for (const index of range(1000)) {
    together.write(index % 200, "mine ", true);
    together.write((index * 7) % 200, "theirs ", false);
  }
  together.measureUndo("1,000 words, with one of another after each");

  for (const count of [300, 1000]) {
    const pasted = new Note();
    pasted.do(insertBlocksOp("blocks", 10, createLines(count, "new")), true);
    for (const index of range(count)) pasted.write(10 + index, "theirs ", false);
    pasted.measureUndo(`${count} pasted lines, with a word of another in each`);
  }
});
