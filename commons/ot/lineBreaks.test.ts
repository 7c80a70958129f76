/*
 * Checks what becomes of lines that two people split, join, move and write in at the same time. A
 * `Writer` applies each edit to its own document and records it, `meet` turns two such records
 * into operations that fit behind each other, and `merge` applies one of them. The first tests use
 * fixed sentences and also take edits back with `takeBack`. The last one lets `Scene` make up
 * edits from a seed and checks rules that must hold for whatever comes out.
 */
import { range } from "es-toolkit";
import { describe, expect, test } from "vitest";
import type { DocBlock, DocData, TextChangeOp } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp } from "./blockOps.ts";
import { textOf } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";
import { invertOp } from "./invertOp.ts";
import { takeBack } from "./takeBack.ts";

let ids = 0;
/**
 * Each call gives a new id, so a line made by a split or a move is a different block from the one
 * its text came from. An empty text has no runs at all.
 */
const line = (text: string, comments?: string[]): DocBlock => ({
  id: `_${++ids}`,
  type: "text",
  text: text ? [{ insert: text }] : [],
  ...(comments && { comments }),
});
const noteOf = (...lines: string[]): DocData => ({ blocks: lines.map((text) => line(text)), comments: {} });
const read = ({ blocks }: DocData) => blocks.map(textOf).join("|");

/** Somebody at the keys, with what they have done since `base`. */
class Writer {
  readonly ops: DocOp[] = [];

  /**
   * `doc` may be given when the edits start from a later document. `op` then applies to that one
   * and not to `base`.
   */
  constructor(
    readonly base: DocData,
    public doc = base,
  ) {}

  get op(): DocOp {
    return composeOps(this.ops);
  }

  textAt(index: number): string {
    return textOf(this.doc.blocks[index] as DocBlock);
  }

  /**
   * The operation must fit the present `doc`. Both fields change together, so that `ops` composed
   * in order leads from the first document to this one.
   */
  do(op: DocOp): this {
    this.doc = DocType.apply(this.doc, op);
    this.ops.push(op);
    return this;
  }

  type(index: number, at: number, insert: string): this {
    return this.edit(index, at, { insert });
  }

  /**
   * The upper part keeps its id, and the rest goes into a new line below. `typed` is put before
   * that rest with no blank between, so a rest should begin with its own blank, as " and Ben the
   * wine." does.
   */
  split(index: number, at: number, typed = ""): this {
    const rest = this.textAt(index).slice(at);
    this.edit(index, at, { delete: rest.length }).do(insertBlockOp("blocks", index + 1, line(rest)));
    return typed ? this.type(index + 1, 0, typed) : this;
  }

  /**
   * Needs an `index` of at least 1. The texts are joined without a blank: "one day" and "two"
   * become "one daytwo".
   */
  join(index: number): this {
    const text = this.textAt(index);
    return this.type(index - 1, this.textAt(index - 1).length, text).do(deleteBlockOp("blocks", index));
  }

  /**
   * `to` counts the lines after the deletion, so the highest place is one less than the present
   * number of lines. Only the text goes along; comments on the line don't.
   */
  move(index: number, to: number): this {
    const text = this.textAt(index);
    return this.do(deleteBlockOp("blocks", index)).do(insertBlockOp("blocks", to, line(text)));
  }

  /**
   * A change at the very start gets no leading `retain` of 0.
   */
  private edit(index: number, at: number, change: TextChangeOp): this {
    return this.do(editTextOp("blocks", index, at > 0 ? [{ retain: at }, change] : [change]));
  }
}

/** How each of two comes to apply after the other. What `mine` adds to that is in both. */
function meet(mine: Writer, theirs: Writer): { mine: DocOp; theirs: DocOp } {
  const merging = DocType.transform(mine.op, theirs.op, "left");
  // Worked out once and put behind both ways, which is possible because both transforms lead to
  // the same document.
  const followed = followTexts(mine.base, mine.op, theirs.op, merging);
  return {
    mine: composeOps([merging, followed]),
    theirs: composeOps([DocType.transform(theirs.op, mine.op, "right"), followed]),
  };
}

const merge = (mine: Writer, theirs: Writer) => DocType.apply(theirs.doc, meet(mine, theirs).mine);

const [start, middle, end] = ["We meet.", " Ann brings bread", " and Ben the wine."];
const all = start + middle + end;

describe("a new line that one begins within another", () => {
  const base = noteOf("one", all, "two");
  test.each<{ name: string; other: Writer; lines: string; undone: string }>([
    {
      name: "splits it elsewhere",
      other: new Writer(base).split(1, start.length),
      lines: `one|${start}|${middle}|A knife.${end}|two`,
      undone: `one|${start}|${middle}${end}|two`,
    },
    {
      name: "joins it to the one above",
      other: new Writer(base).join(1),
      lines: `one${start}${middle}|A knife.${end}|two`,
      undone: `one${all}|two`,
    },
    {
      name: "moves it",
      other: new Writer(base).move(1, 0),
      lines: `${start}${middle}|A knife.${end}|one|two`,
      undone: `${all}|one|two`,
    },
  ])("stays when another $name, and goes with an undo", ({ other, lines, undone }) => {
    // `writing` repeats the same Enter and then types, while `entering` stops before that. The
    // undo below therefore starts from a new line in which "A knife." was never written.
    const entering = new Writer(base).split(1, all.length - end.length);
    const writing = new Writer(base).do(entering.op).type(2, 0, "A knife.");
    expect(read(merge(writing, other))).toBe(lines);

    // The other's edits as they apply to `entering.doc`, which is the form that `takeBack` needs
    // to carry the undo past them.
    const since = meet(entering, other).theirs;
    const merged = DocType.apply(entering.doc, since);
    const { op } = takeBack(entering.doc, invertOp(entering.op, base), since, merged);
    expect(read(DocType.apply(merged, op))).toBe(undone);
  });

  test("takes along the lines that are written before the rest, and the comments on them", () => {
    const writing = new Writer(base)
      .split(1, all.length - end.length)
      .do(insertBlockOp("blocks", 2, line("A knife.", ["hi"])));
    const moving = new Writer(base).move(1, 0);
    const { blocks } = merge(writing, moving);
    expect(read({ blocks, comments: {} })).toBe(`${start}${middle}|A knife.|${end}|one|two`);
    // The comment has to stay on "A knife.", the second of the five lines, and not pass to the
    // rest of the sentence.
    expect(blocks.map(({ comments = [] }) => comments)).toEqual([[], ["hi"], [], [], []]);
  });
});

test("who takes back a join gets the line back in one piece when another has split it and taken that back", () => {
  const base = noteOf("one", all, "two");
  const joining = new Writer(base).join(1);
  // Starts from the joined note, where "one" stands directly before the sentence. The cut at 3 + 8
  // = 11 thus falls right behind "We meet.".
  const splitting = new Writer(base, joining.doc).split(0, "one".length + start.length);
  const { op: way } = takeBack(joining.doc, invertOp(joining.op, base), splitting.op, splitting.doc);
  expect(read(DocType.apply(splitting.doc, way))).toBe(`one|${start}|${middle}${end}|two`);
  // Leads from the split note back to `joining.doc`, so that document is the present one when
  // `way` is carried on.
  const rejoined = invertOp(splitting.op, joining.doc);
  const { op } = takeBack(splitting.doc, way, rejoined, joining.doc);
  expect(read(DocType.apply(joining.doc, op))).toBe(`one|${all}|two`);
});

test("two words don't grow together where one joins two lines and another writes on at the end of the first", () => {
  const base = noteOf("one day", "two");
  const [joining, writing] = [new Writer(base).join(1), new Writer(base).type(0, 7, " more")];
  // The blank before "two" was typed by neither of them. Without it the words would run together
  // as "moretwo".
  expect(read(merge(joining, writing))).toBe("one day more two");
  expect(read(merge(writing, joining))).toBe("one day more two");
});

/** Two people split, join and move the same few lines, and write in them. Each word is there once. */
class Scene {
  readonly people: [Writer, Writer];
  /** What somebody has written right after they pressed Enter. */
  readonly begun: string[] = [];
  private words = 0;

  /**
   * Three lines of four words make twelve, and the two people then take turns until each has acted
   * twice. An act adds one word at most, so there are never more than sixteen, "wa" to "wp".
   */
  constructor(private state: number) {
    const base = noteOf(
      ...range(3).map(
        () =>
          `${range(4)
            .map(() => this.createWord())
            .join(" ")}.`,
      ),
    );
    this.people = [new Writer(base), new Writer(base)];
    for (const writer of [...this.people, ...this.people]) this.act(writer);
  }

  get allWords(): string[] {
    return range(this.words).map((index) => `w${String.fromCodePoint(97 + index)}`);
  }

  /**
   * The same seed gives the same scene again, so a failure can be repeated from the number in its
   * message. A state of 0 would stay 0 for good.
   */
  private below(bound: number): number {
    this.state = (this.state * 48_271) % 0x7fffffff;
    return this.state % bound;
  }

  private createWord(): string {
    this.words++;
    return this.allWords.at(-1) ?? "";
  }

  private act(writer: Writer): void {
    const index = this.below(writer.doc.blocks.length);
    const blanks = [...writer.textAt(index).matchAll(/ /g)].map((blank) => blank.index);
    // Edits fall on a blank so that they cut no word. In a line without blanks the index is NaN,
    // which finds nothing and gives 0.
    const at = blanks[this.below(blanks.length)] ?? 0;
    const kind = this.below(5);
    if (kind === 0 && index > 0) writer.join(index);
    else if (kind === 1) writer.move(index, this.below(writer.doc.blocks.length));
    else if (kind === 2) writer.type(index, at, ` ${this.createWord()}`);
    else if (at > 0) {
      const word = this.createWord();
      writer.split(index, at, word);
      this.begun.push(word);
    }
  }
}

test("whatever two people make of the same lines, no word is lost, doubled or joined to another, and no line is empty", () => {
  for (const seed of range(1, 300)) {
    const { people, allWords, begun } = new Scene(seed * 7919);
    // Words have two characters, so three in a row show that a join has already fused two of them.
    // Such scenes can't be judged and are skipped.
    const [one, other] = people;
    // Who joins lines makes one word of two.
    if (people.some(({ doc }) => /\w{3}/.test(read(doc)))) continue;
    const story = [one.base, one.doc, other.doc].map(read).join("\n");
    for (const merged of [merge(one, other), merge(other, one)].map(read)) {
      // One comparison finds all three faults: a lost word is missing, a doubled one is there
      // twice, and two grown together match as one unknown word.
      expect(merged.match(/\w+/g)?.toSorted(), `${seed}: ${merged}\n${story}`).toEqual(allWords);
      expect(merged.split("|").filter((text) => !text.trim())).toEqual([]);
      // A later join or insertion may have moved the word away from the start of its line, and
      // then nothing is asked of the merge. The added "|" lets the first line count too.
      const isBegun = (word: string) => people.some(({ doc }) => `|${read(doc)}`.includes(`|${word}`));
      for (const word of begun.filter(isBegun))
        expect(`|${merged}`, `${seed}: ${merged}\n${story}`).toContain(`|${word}`);
    }
  }
});
