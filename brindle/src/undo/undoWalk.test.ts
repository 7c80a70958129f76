// Random edits of two people in one document, without a page: whatever the one undoes, the other's words stay.
import { range } from "es-toolkit";
import { describe, expect, test } from "vitest";
import {
  createTextBlockData,
  deleteBlockOp,
  DocType,
  editTextOp,
  insertBlockOp,
  invertOp,
  toPlainText,
  type DocBlock,
  type DocData,
  type DocOp,
} from "../../../commons/index.ts";
import { EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { UndoState } from "./UndoState.ts";

const START = ["one bright morning", "two birds sang", "while snow fell slowly", "four", "then all became silent"];
const STEPS = 30;
const SEEDS = 12;

const textOf = ({ text }: DocBlock) => toPlainText(text ?? []);

class Walk {
  doc: DocData = {
    blocks: START.map((insert, index) => ({ id: `_${index}`, type: "text", text: [{ insert }] })),
    comments: {},
  };
  readonly log: string[] = [];
  readonly marks: string[] = [];
  readonly history = new UndoState({
    data: () => this.doc,
    mayApply: () => true,
    apply: (op) => (this.doc = DocType.apply(this.doc, op)),
    getCaretPos: () => EMPTY_CARET_POS,
    setCaretPos: () => {},
    fixSelection: () => {},
    later: () => {},
  });
  private state: number;

  constructor(
    seed: number,
    private readonly arranges: boolean,
  ) {
    this.state = seed * 7919 + 13;
    for (let step = 0; step < 5; step++) this.below(2);
  }

  below(bound: number): number {
    this.state = (this.state * 48_271) % 0x7fffffff;
    return this.state % bound;
  }

  get text(): string {
    return this.doc.blocks.map(textOf).join("\n");
  }

  /** Before a word or at the end. */
  pickPlace(): [index: number, offset: number] {
    const index = this.below(this.doc.blocks.length);
    const text = textOf(this.doc.blocks[index] as DocBlock);
    const places = range(text.length + 1).filter((at) => at === 0 || at === text.length || text[at - 1] === " ");
    return [index, places[this.below(places.length)] ?? 0];
  }

  do(byAnn: boolean, op: DocOp): void {
    const change = { op, inverse: invertOp(op, this.doc) };
    const after = DocType.apply(this.doc, op);
    expect(DocType.apply(after, change.inverse)).toEqual(this.doc);
    this.doc = after;
    if (byAnn) this.history.addAction(change);
    else this.history.onForeignChange(change);
  }

  insert(byAnn: boolean, word: string): void {
    const [index, offset] = this.pickPlace();
    const insert = offset === textOf(this.doc.blocks[index] as DocBlock).length ? ` ${word}` : `${word} `;
    this.do(byAnn, editTextOp("blocks", index, offset > 0 ? [{ retain: offset }, { insert }] : [{ insert }]));
  }

  /** As the editor does it: text goes from line to line as a copy and a removal. */
  arrange(byAnn: boolean): string {
    const [index, offset] = this.pickPlace();
    const to = this.below(this.doc.blocks.length);
    const kind = this.below(3);
    if (kind === 0) return this.split(byAnn, index, offset);
    return kind === 1 && this.doc.blocks[index + 1] ? this.join(byAnn, index) : this.move(byAnn, index, to);
  }

  private split(byAnn: boolean, index: number, offset: number): string {
    const line = textOf(this.doc.blocks[index] as DocBlock);
    const rest = line.slice(offset);
    const cut = [{ retain: offset }, { delete: rest.length }].filter((op) => op.retain || op.delete);
    if (rest) this.do(byAnn, editTextOp("blocks", index, cut));
    this.do(
      byAnn,
      insertBlockOp("blocks", index + 1, { ...createTextBlockData(), text: rest ? [{ insert: rest }] : [] }),
    );
    return `splits ${index} at ${offset}`;
  }

  private join(byAnn: boolean, index: number): string {
    const [line, below] = this.doc.blocks.slice(index, index + 2).map(textOf);
    const added = [...(line ? [{ retain: line.length }] : []), { insert: below ?? "" }];
    if (below) this.do(byAnn, editTextOp("blocks", index, added));
    this.do(byAnn, deleteBlockOp("blocks", index + 1));
    return `joins ${index}`;
  }

  private move(byAnn: boolean, index: number, to: number): string {
    const copy = { ...(this.doc.blocks[index] as DocBlock), id: createTextBlockData().id };
    if (to === index) return "moves nothing";
    this.do(byAnn, insertBlockOp("blocks", to > index ? to + 1 : to, copy));
    this.do(byAnn, deleteBlockOp("blocks", to > index ? index : index + 1));
    return `moves ${index} to ${to}`;
  }

  step(): void {
    const kind = this.below(12);
    if (kind < 3) {
      const mark = `bob${100 + this.marks.length}`;
      this.marks.push(mark);
      this.insert(false, mark);
      this.log.push(`bob writes ${mark}`);
    } else if (kind === 3 && this.arranges) this.log.push(`bob ${this.arrange(false)}`);
    else if (kind < 6) {
      const word = `ann${100 + this.log.length}`;
      this.insert(true, word);
      this.log.push(`ann writes ${word}`);
    } else if (kind < 9) {
      this.history.beginGroup();
      this.log.push(`ann ${this.arrange(true)}`);
      this.history.endGroup();
    } else if (kind === 9) this.log.push(`ann redoes ${this.history.redo()}`);
    else this.log.push(`ann undoes ${this.history.undo()}`);
    this.log.push(`   ${this.doc.blocks.map(textOf).join(" | ")}`);
    this.checkDoubled();
  }

  checkDoubled(): void {
    const doubled = START.join(" ")
      .split(" ")
      .filter((word) => this.text.split(word).length !== 2);
    expect(doubled, this.log.slice(-6).join("\n")).toEqual([]);
  }

  check(when: string): void {
    const faults = this.marks.filter((mark) => this.text.split(mark).length !== 2);
    expect(faults, `${when}: ${this.text}\n${this.log.join("\n")}`).toEqual([]);
  }
}

const lettersOf = (text: string) => text.replaceAll(/bob\d+|\s/g, "");

describe.each([false, true])("undo takes back one's own words only, others arrange the lines: %s", (arranges) => {
  test.each(range(SEEDS))("seed %i", (seed) => {
    const walk = new Walk(seed, arranges);
    const start = walk.text;
    for (let step = 0; step < STEPS; step++) walk.step();
    walk.check("at the end");
    while (walk.history.undo()) {
      walk.log.push(`undo   ${walk.doc.blocks.map(textOf).join(" | ")}`);
      walk.checkDoubled();
    }
    walk.check("after undoing all");
    const sorted = (text: string) => (arranges ? lettersOf(text).split("").toSorted().join("") : lettersOf(text));
    expect(sorted(walk.text), `${walk.text}\n${walk.log.join("\n")}`).toBe(sorted(start));
    while (walk.history.redo());
    walk.check("after redoing all");
  });
});
