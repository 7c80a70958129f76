// An operation knows no way for a text from one block to another: who moves, joins or splits lines inserts a copy and
// removes the original. Here each letter has a number that stays with it wherever it goes, as in a sequence CRDT. So a
// merge can tell that Ann has moved "buy milk", and that the "oat" which Ben has put into it belongs into her copy.
import { omitBy, partition, sumBy } from "es-toolkit";
import { type as json1 } from "ot-json1";
import { blocksInOrder } from "../doc/commentThreads.ts";
import {
  getContainerBlocks,
  isContainerKey,
  ROOT_CONTAINER,
  type DocBlock,
  type DocData,
  type TextAttributes,
  type TextChangeOp,
} from "../doc/DocData.ts";
import { hashOf } from "../support/hashOf.ts";
import { FILL_CHAR } from "../text/richText.ts";
import { DocType, type DocOp } from "./DocType.ts";
import { hasBox, type InsertedText, InsertedTexts, isOwnLine, type Original, SHORTEST_PIECE } from "./InsertedTexts.ts";
import { isInWord, isWordEdge } from "./isInWord.ts";
import { readHolders, trim } from "./shown.ts";

const FIRST_PRIVATE_LETTER = 0xe000;
const PRIVATE_LETTERS = 0x1900;

/** A block that an operation has changed or put in. */
export interface ChangedBlock {
  block: DocBlock;
  /** None for one that was put in, perhaps in the place of another with the same id. */
  previous: DocBlock | undefined;
  /** Where in its text there is something that was put in; `repeated` letters of it only take their own place again. */
  runs: { start: number; end: number; repeated?: number }[];
  /** Of a new block. */
  original?: Original;
}

export interface Result {
  doc: DocData;
  /** The blocks that are gone or have changed, as they were. */
  before: Map<string, DocBlock>;
  /** Among them those of cells that nobody saw. Their text can be brought out, but nobody has deleted it. */
  unseen: Set<DocBlock>;
  after: ChangedBlock[];
  /** By the lines that are gone: the next one above them that is still there. */
  linesAbove: Map<DocBlock, string>;
  /**
   * Two who have nothing of this in common are not in each other's way: the ids of changed blocks, the texts of new ones,
   * and the containers, but for the root, that have changed, come or gone.
   */
  touched: Set<string>;
}

/** Some of the letters, by their numbers. With hundreds of thousands a built-in set takes ten times as long. */
export class CharacterSet {
  size = 0;
  private readonly marks: Uint8Array;

  constructor(count: number) {
    this.marks = new Uint8Array(count);
  }

  has(number: number): boolean {
    return this.marks[number] === 1;
  }

  add(number: number): void {
    if (!this.has(number)) this.size++;
    this.marks[number] = 1;
  }
}

/**
 * What somebody has made of a document. Who moves "buy milk" and makes it "buy oat" there has typed "oat", moved "buy", and
 * struck out "milk".
 */
export interface Branch extends Result {
  typed: CharacterSet;
  /** Taken from one place and put into another. */
  moved: CharacterSet;
  /** Deleted, alone or with their block. */
  gone: CharacterSet;
  /** Deleted from a text of which the rest is still there. A whole line that one deletes stays where another has moved it. */
  struckOut: CharacterSet;
}

/** A letter for a box, which must not be taken for the blank that stands for it, nor for a box that shows something else. */
function letterOf(box: TextAttributes): string {
  if (box.type === "br") return FILL_CHAR;
  const content = omitBy(box, (_, field) => /^(id|created|(style|comment)-.*)$/.test(String(field)));
  return String.fromCharCode(FIRST_PRIVATE_LETTER + (Number.parseInt(hashOf(content).slice(-6), 36) % PRIVATE_LETTERS));
}

export function textOf({ text = [] }: DocBlock): string {
  return text
    .map(({ insert, attributes }) => (attributes?.box ? letterOf(attributes).repeat(insert.length) : insert))
    .join("");
}

/**
 * How much of what a step puts into `text` at `at` only takes its own place again: who writes "milk" and then "milks" sends
 * "ks" in the place of "k" (`repeatLetter`). That stays the letter that it was.
 * @param isBelow Whether a text stands at the end of a new line below.
 */
function countRepeated(
  text: string,
  at: number,
  [step, next]: readonly TextChangeOp[],
  isBelow: (rest: string) => boolean,
): number {
  const letter = String.fromCodePoint(text.codePointAt(at) ?? 0);
  if (!next?.delete || !step?.insert?.startsWith(letter)) return 0;
  if (next.delete === letter.length) return letter.length;
  // What followed it may have gone as well, as with an Enter. A word that is typed anew may begin with the same letter.
  const [end, removed] = [at + letter.length, text.slice(at, at + next.delete)];
  const isWordEnd = isInWord(text, at) && !isInWord(text, end);
  return isWordEnd || (isBelow(removed.slice(letter.length)) && !isBelow(removed)) ? letter.length : 0;
}

/** @param writing What was done to the text of a block after that was put in. */
function readOriginal(text: string, writing: readonly TextChangeOp[], isBelow: (rest: string) => boolean): Original {
  const parts: Original["parts"] = [];
  let [start, at] = [0, 0];
  for (const [index, step] of [...writing, { retain: Infinity }].entries()) {
    const { insert = "", retain = 0, delete: removed = 0 }: TextChangeOp = step;
    const repeated = countRepeated(text, start, writing.slice(index, index + 2), isBelow);
    const length = Math.min(retain, text.length - start) + repeated;
    if (length > 0) parts.push({ start, length, at });
    start += retain + removed;
    at += retain + insert.length;
  }
  return { text, parts };
}

/** Whether somebody has left no letter of a line. Who types its text again has changed nothing, or only added to it. */
function isWrittenAnew({ block, previous, runs }: ChangedBlock): boolean {
  if (!previous) return false;
  const [former, text] = [textOf(previous), textOf(block)];
  const put = sumBy(runs, ({ start, end, repeated = 0 }) => end - start - repeated);
  const mayHaveKept = text.includes(former.trim()) || (hasBox(text) && hasBox(former));
  return put === text.length && !mayHaveKept;
}

function hasSeveralWords(text: string): boolean {
  const trimmed = text.trim();
  for (let at = 1; at < trimmed.length; at++) if (isWordEdge(trimmed, at)) return true;
  return false;
}

/** Numbers what an operation puts into a block. `former` had the same id. */
type Put = (length: number, id: string, former: DocBlock | undefined) => readonly number[] | undefined;

/** What an operation does to a block. */
interface Write {
  /** The text with which it was put in. */
  copy?: string;
  edit?: TextChangeOp[];
}

function readWrites(op: DocOp, result: DocData): Map<DocBlock, Write> {
  const writes = new Map<DocBlock, Write>();
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const [key, index, field] = cursor.getPath();
    const block = typeof key === "string" && typeof index === "number" && getContainerBlocks(result, key)?.[index];
    if (!block) return;
    const add = (write: Write) => writes.set(block, { ...writes.get(block), ...write });
    if (i !== undefined && field === undefined) add({ copy: textOf(i as DocBlock) });
    if (i !== undefined && field === "text") add({ edit: [{ delete: Infinity }, { insert: textOf(block) }] });
    if (e && field === "text") add({ edit: e as TextChangeOp[] });
  });
  return writes;
}

/** Finds the blocks in which two versions of a document differ. */
function compareBlocks(doc: DocData, result: DocData) {
  const [shownBefore, shownAfter] = [readHolders(doc), readHolders(result)];
  const listOf = (data: DocData, key: string) => (isContainerKey(data, key) && getContainerBlocks(data, key)) || [];
  const old: DocBlock[] = [];
  const now: DocBlock[] = [];
  const unseen = new Set<DocBlock>();
  const linesAbove = new Map<DocBlock, string>();
  const shownNow = new Set<DocBlock>();
  const changedPlaces = new Set<string>();
  for (const key of Object.keys({ ...doc, ...result })) {
    if (doc[key] === result[key]) continue;
    const { removed, added } = trim(listOf(doc, key), listOf(result, key));
    old.push(...removed);
    now.push(...added);
    const left = new Set(added.map(({ id }) => id));
    let above: string | undefined;
    for (const block of removed) {
      if (left.has(block.id)) above = block.id;
      else if (above) linesAbove.set(block, above);
    }
    // Text may also come out of a cell that nobody sees.
    if (!shownBefore.has(key)) for (const block of removed) unseen.add(block);
    if (!shownAfter.has(key)) continue;
    changedPlaces.add(key);
    for (const block of added) shownNow.add(block);
  }
  for (const block of old) shownNow.delete(block);
  // A table that goes or comes back takes its cells along.
  const hidden = [...shownBefore.keys()].filter((key) => !shownAfter.has(key)).flatMap((key) => listOf(doc, key));
  for (const key of shownAfter.keys()) {
    if (shownBefore.has(key)) continue;
    changedPlaces.add(key);
    for (const block of listOf(result, key)) shownNow.add(block);
  }
  const nowBlocks = new Set(now);
  const gone = [...old.filter((block) => !nowBlocks.has(block)), ...hidden];
  const inOrder = changedPlaces.size > 1 ? blocksInOrder(result).map(({ block }) => block) : [...shownNow];
  const containers = [...shownBefore.keys(), ...shownAfter.keys()].filter(
    (key) => doc[key] !== result[key] || shownBefore.has(key) !== shownAfter.has(key),
  );
  return { old, now, gone, unseen, linesAbove, shown: inOrder.filter((block) => shownNow.has(block)), containers };
}

/** A part of a text that is no longer in its place. */
interface RemovedRun {
  block: DocBlock;
  text: string;
  numbers: number[];
  mayHaveMoved: boolean;
  isAtEdge: boolean;
}

/** Numbers the letters in several versions of a document. */
export class Characters {
  private readonly numbers = new Map<DocBlock, number[]>();
  /** The next number. */
  count = 0;

  of(block: DocBlock): number[] {
    let numbers = this.numbers.get(block);
    if (!numbers) this.numbers.set(block, (numbers = this.next(textOf(block).length)));
    return numbers;
  }

  /** Numbers what an operation leaves: letters that it doesn't touch keep their numbers, and others get new ones. */
  follow(doc: DocData, op: DocOp, put?: Put): Result {
    const result = DocType.apply(doc, op);
    const { old, now, gone, unseen, linesAbove, shown, containers } = compareBlocks(doc, result);
    const writes = readWrites(op, result);
    const [oldBlocks, oldById] = [new Set(old), new Map(old.map((block) => [block.id, block]))];
    const changed = new Map<DocBlock, ChangedBlock>();
    for (const [place, block] of now.entries()) {
      if (oldBlocks.has(block)) continue;
      const copyAt = (index: number) => writes.get(now[index] as DocBlock)?.copy;
      const isBelow = (rest: string) => {
        let next = place + 1;
        while (copyAt(next) !== undefined && !textOf(now[next] as DocBlock).endsWith(rest)) next++;
        return copyAt(next) !== undefined;
      };
      changed.set(block, this.followBlock(block, oldById.get(block.id), writes.get(block) ?? {}, isBelow, put));
    }
    const after = shown.map((block) => changed.get(block) ?? { block, previous: undefined, runs: [] });
    const before = new Map(gone.map((block) => [block.id, block]));
    const names = after.flatMap(({ block, previous }) => (previous ? [block.id] : [block.id, textOf(block)]));
    const touched = new Set([...before.keys(), ...names, ...containers]);
    touched.delete("");
    touched.delete(ROOT_CONTAINER);
    return { doc: result, before, unseen, after, linesAbove, touched };
  }

  /** @param isBelow Whether a text stands at the end of a new line below. */
  private followBlock(
    block: DocBlock,
    former: DocBlock | undefined,
    { copy, edit = [] }: Write,
    isBelow: (rest: string) => boolean,
    put?: Put,
  ): ChangedBlock {
    const previous = copy === undefined ? former : undefined;
    const change = previous ? edit : [{ insert: textOf(block) }];
    const [text, numbers] = previous ? [textOf(previous), this.of(previous)] : ["", []];
    const runs: ChangedBlock["runs"] = [];
    let result: number[] = [];
    let at = 0;
    for (const [index, step] of change.entries()) {
      const { insert, retain = 0, delete: removed = 0 }: TextChangeOp = step;
      const repeated = insert ? countRepeated(text, at, change.slice(index, index + 2), isBelow) : 0;
      const known = numbers.slice(at, at + (insert ? repeated : retain));
      const added = insert
        ? (put?.(insert.length, block.id, former) ?? [...known, ...this.next(insert.length - repeated)])
        : known;
      if (insert) runs.push({ start: result.length, end: result.length + added.length, repeated });
      result = result.concat(added);
      at += retain + removed;
    }
    this.numbers.set(block, result.concat(numbers.slice(at)));
    return { block, previous, runs, original: copy === undefined ? undefined : readOriginal(copy, edit, isBelow) };
  }

  private readInserted({ after }: Result): InsertedText[] {
    return after.flatMap(({ block, runs, original }) =>
      runs.map(({ start: from, end, repeated = 0 }): InsertedText => {
        const start = from + repeated;
        return { numbers: this.of(block), start, text: textOf(block).slice(start, end), line: block.id, original };
      }),
    );
  }

  /** The lines that one side has written anew, and of which the other has left nothing either, there or elsewhere. */
  findReplaced(one: Result, other: Result): ReadonlySet<string> {
    const [written, changed] = partition([...one.after, ...other.after], isWrittenAnew);
    const kept = new Set(changed.map(({ block }) => block.id));
    const isGone = (id: string) => !kept.has(id) && one.before.has(id) && other.before.has(id);
    const replaced = new Set(written.map(({ block }) => block.id).filter(isGone));
    if (replaced.size === 0) return replaced;
    const moved = [one, other].flatMap((side) => {
      const elsewhere = new InsertedTexts(this.readInserted(side).filter(({ line }) => !replaced.has(line)));
      const lines = [...side.before.values()].filter(({ id }) => replaced.has(id));
      return lines.filter((line) => {
        const [text, above] = [textOf(line), [side.linesAbove.get(line)]];
        const pieces = elsewhere.findPieces(text, above);
        // Who types some of its words elsewhere hasn't moved it.
        return pieces.some(({ inserted }) => inserted.text.includes(text) || isOwnLine(inserted, above));
      });
    });
    for (const { id } of moved) replaced.delete(id);
    return replaced;
  }

  /**
   * Finds where texts were put that were taken away from their place, and gives them their numbers again: "buy milk", which
   * went at the top while "buy milk" came at the end, was moved.
   * @param shared What the other side has touched as well. Texts that only one has touched needn't be followed.
   * @param replaced See `findReplaced`. Where only some words of such a line stand again, they were typed, and haven't moved.
   */
  findMoves(result: Result, shared: ReadonlySet<string>, replaced?: ReadonlySet<string>): Branch {
    const { before, unseen, after, linesAbove } = result;
    // All of them need their numbers before they are counted.
    for (const block of before.values()) this.of(block);
    const kept = new Set(after.map(({ previous }) => previous));
    const present = new CharacterSet(this.count);
    for (const { previous, block } of after) if (previous) for (const number of this.of(block)) present.add(number);
    const all = this.readInserted(result);
    const insertedTexts = new InsertedTexts(all);
    const moved = new CharacterSet(this.count);
    const gone = new CharacterSet(this.count);
    const struckOut = new CharacterSet(this.count);
    const runs = [...before.values()].flatMap((block) => this.readRemoved(block, present, shared));
    // Words may have stood in two places. What arrived as a whole has come from where they were taken as a whole.
    const [whole, parts] = partition(runs, ({ text }) => insertedTexts.has(text));
    // A short word may be one of a longer text.
    const [short, long] = partition(parts, ({ text }) => text.length < SHORTEST_PIECE);
    for (const { block, text, numbers, mayHaveMoved, isAtEdge } of [...whole, ...long, ...short]) {
      const known = mayHaveMoved ? insertedTexts.findPieces(text, [block.id, linesAbove.get(block)]) : [];
      const found = replaced?.has(block.id) ? known.filter(({ inserted }) => inserted.text.includes(text)) : known;
      // The middle of a text moves as a whole: who deletes "some milk" there, and writes "milk" below, has typed that.
      const pieces = isAtEdge || sumBy(found, ({ length }) => length) === text.length ? found : [];
      for (const { start, inserted, at, length } of pieces) {
        numbers.slice(start, start + length).forEach((number, index) => {
          inserted.numbers[inserted.start + at + index] = number;
          moved.add(number);
        });
        // It has come from one place only.
        inserted.text = inserted.text.slice(0, at) + "\0".repeat(length) + inserted.text.slice(at + length);
      }
      for (const number of numbers) {
        if (moved.has(number) || unseen.has(block)) continue;
        gone.add(number);
        if (kept.has(block) || pieces.length > 0) struckOut.add(number);
      }
    }
    const typed = new CharacterSet(this.count);
    for (const { numbers, start, text } of all)
      for (const number of numbers.slice(start, start + text.length)) if (!moved.has(number)) typed.add(number);
    return { ...result, typed, moved, gone, struckOut };
  }

  private readRemoved(block: DocBlock, present: CharacterSet, shared: ReadonlySet<string>): RemovedRun[] {
    const [text, numbers] = [textOf(block), this.of(block)];
    const isShared = shared.has(block.id) || shared.has(text);
    const removed: RemovedRun[] = [];
    for (let start = 0, end = 0; start < text.length; start = end) {
      const isPresent = present.has(numbers[start] ?? 0);
      while (end < text.length && present.has(numbers[end] ?? 0) === isPresent) end++;
      if (isPresent) continue;
      const run = text.slice(start, end);
      const isAtEdge = start === 0 || end === text.length;
      const mayHaveMoved = isShared && (isAtEdge || hasSeveralWords(run));
      removed.push({ block, text: run, numbers: numbers.slice(start, end), mayHaveMoved, isAtEdge });
    }
    return removed;
  }

  /** Numbers what `branch` has put into texts as there, where the same is put in again. */
  repeat({ after }: Result): Put {
    const put = new Map(
      after.map(({ block, runs }) => {
        const numbers = this.of(block);
        return [block.id, runs.flatMap(({ start, end }) => numbers.slice(start, end))];
      }),
    );
    return (length, id) => {
      const numbers = put.get(id)?.splice(0, length);
      if (numbers && numbers.length < length) throw new Error("the merge has put in something else");
      return numbers;
    };
  }

  private next(length: number): number[] {
    return Array.from({ length }, () => this.count++);
  }
}
