// An operation knows no way for a text from one block to another: who moves, joins or splits lines inserts a copy and
// removes the original. Here each character has a number that stays with it wherever it goes.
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
import { Arrivals, isInWord, isWordEdge, type Original, type Received, SHORTEST_PIECE } from "./Arrivals.ts";
import { DocType, type DocOp } from "./DocType.ts";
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

/** Some of the characters, by their numbers. With hundreds of thousands a built-in set takes ten times as long. */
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

/** What somebody has made of a document. */
export interface Branch extends Result {
  typed: CharacterSet;
  /** Taken from one place and put into another. */
  carried: CharacterSet;
  /** Deleted, alone or with their block. */
  gone: CharacterSet;
  /** Deleted from a text of which the rest is still there. */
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
 * How much of what a step puts into `text` at `at` only takes its own place again: who writes on behind a letter of their
 * own sends that once more (`repeatLetter`). It stays the letter that it was.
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

function hasSeveralWords(text: string): boolean {
  const trimmed = text.trim();
  for (let at = 1; at < trimmed.length; at++) if (isWordEdge(trimmed, at)) return true;
  return false;
}

/** Numbers what an operation puts into a block. `former` had the same id. */
type Put = (length: number, id: string, former: DocBlock | undefined) => readonly number[] | undefined;

/** Numbers the characters in several versions of a document. */
export class Characters {
  private readonly numbers = new Map<DocBlock, number[]>();
  /** The next number. */
  count = 0;

  of(block: DocBlock): number[] {
    let numbers = this.numbers.get(block);
    if (!numbers) this.numbers.set(block, (numbers = this.next(textOf(block).length)));
    return numbers;
  }

  follow(doc: DocData, op: DocOp, put?: Put): Result {
    const result = DocType.apply(doc, op);
    const [shownBefore, shownAfter] = [readHolders(doc), readHolders(result)];
    const listOf = (data: DocData, key: string) => (isContainerKey(data, key) && getContainerBlocks(data, key)) || [];
    const old: DocBlock[] = [];
    const now: DocBlock[] = [];
    const unseen = new Set<DocBlock>();
    const shownNow = new Set<DocBlock>();
    const places = new Set<string>();
    const linesAbove = new Map<DocBlock, string>();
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
      places.add(key);
      for (const block of added) shownNow.add(block);
    }
    const [oldBlocks, nowBlocks] = [new Set(old), new Set(now)];
    for (const block of oldBlocks) shownNow.delete(block);
    const hidden: DocBlock[] = [];
    for (const key of shownBefore.keys()) if (!shownAfter.has(key)) hidden.push(...listOf(doc, key));
    for (const key of shownAfter.keys()) {
      if (shownBefore.has(key)) continue;
      places.add(key);
      for (const block of listOf(result, key)) shownNow.add(block);
    }
    const gone = [...old.filter((block) => !nowBlocks.has(block)), ...hidden];
    const before = new Map(gone.map((block) => [block.id, block]));
    const oldById = new Map(old.map((block) => [block.id, block]));

    const putIn = new Map<unknown, string>();
    const edits = new Map<unknown, TextChangeOp[]>();
    const cursor = json1.readCursor(op);
    cursor.traverse(null, ({ e, i }) => {
      const [key, index, field] = cursor.getPath();
      const block = typeof key === "string" && typeof index === "number" && getContainerBlocks(result, key)?.[index];
      if (block && i !== undefined && field === undefined) putIn.set(block, textOf(i as DocBlock));
      if (block && i !== undefined && field === "text")
        edits.set(block, [{ delete: Infinity }, { insert: textOf(block) }]);
      if (block && e && field === "text") edits.set(block, e as TextChangeOp[]);
    });

    const changed = new Map<DocBlock, ChangedBlock>();
    for (const [place, block] of now.entries()) {
      if (oldBlocks.has(block)) continue;
      const isBelow = (rest: string) => {
        let next = place + 1;
        while (putIn.has(now[next]) && !textOf(now[next] as DocBlock).endsWith(rest)) next++;
        return putIn.has(now[next]);
      };
      const former = oldById.get(block.id);
      const previous = putIn.has(block) ? undefined : former;
      const change: TextChangeOp[] = previous ? (edits.get(block) ?? []) : [{ insert: textOf(block) }];
      const text = previous ? textOf(previous) : "";
      const runs: ChangedBlock["runs"] = [];
      const numbers = previous ? this.of(previous) : [];
      let result: number[] = [];
      let at = 0;
      for (const [index, step] of change.entries()) {
        const { insert, retain = 0, delete: removed = 0 } = step;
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
      const copy = putIn.get(block);
      const original = copy === undefined ? undefined : readOriginal(copy, edits.get(block) ?? [], isBelow);
      changed.set(block, { block, previous, runs, original });
    }
    // Or it is shown again, with the table that holds it.
    const shown = places.size > 1 ? blocksInOrder(result).map(({ block }) => block) : [...shownNow];
    const inOrder = shown.filter((block) => shownNow.has(block));
    const after = inOrder.map((block) => changed.get(block) ?? { block, previous: undefined, runs: [] });
    const cells = [...shownBefore.keys(), ...shownAfter.keys()].filter(
      (key) => doc[key] !== result[key] || shownBefore.has(key) !== shownAfter.has(key),
    );
    const names = after.flatMap(({ block, previous }) => (previous ? [block.id] : [block.id, textOf(block)]));
    const touched = new Set([...before.keys(), ...names, ...cells]);
    touched.delete("");
    touched.delete(ROOT_CONTAINER);
    return { doc: result, before, unseen, after, linesAbove, touched };
  }

  /**
   * Finds where texts were put that were taken away from their place. They keep their numbers.
   * @param shared What the other side has touched as well. Texts that only one has touched needn't be followed.
   */
  findMoves(result: Result, shared: ReadonlySet<string>): Branch {
    const { before, unseen, after, linesAbove } = result;
    // All of them need their numbers before they are counted.
    for (const block of before.values()) this.of(block);
    const kept = new Set(after.map(({ previous }) => previous));
    const present = new CharacterSet(this.count);
    for (const { previous, block } of after) if (previous) for (const number of this.of(block)) present.add(number);
    const all = after.flatMap(({ block, runs, original }) =>
      runs.map(({ start: from, end, repeated = 0 }): Received => {
        const start = from + repeated;
        return { numbers: this.of(block), start, text: textOf(block).slice(start, end), line: block.id, original };
      }),
    );
    const arrivals = new Arrivals(all);
    const carried = new CharacterSet(this.count);
    const gone = new CharacterSet(this.count);
    const struckOut = new CharacterSet(this.count);
    const runs = [...before.values()].flatMap((block) => {
      const [text, numbers] = [textOf(block), this.of(block)];
      const isShared = shared.has(block.id) || shared.has(text);
      const taken: { block: DocBlock; text: string; numbers: number[]; mayHaveMoved: boolean; isAtEdge: boolean }[] =
        [];
      for (let start = 0, end = 0; start < text.length; start = end) {
        const isPresent = present.has(numbers[start] ?? 0);
        while (end < text.length && present.has(numbers[end] ?? 0) === isPresent) end++;
        if (isPresent) continue;
        const run = text.slice(start, end);
        const isAtEdge = start === 0 || end === text.length;
        const mayHaveMoved = isShared && (isAtEdge || hasSeveralWords(run));
        taken.push({ block, text: run, numbers: numbers.slice(start, end), mayHaveMoved, isAtEdge });
      }
      return taken;
    });
    // Words may have stood in two places. What arrived as a whole has come from where they were taken as a whole.
    const [whole, parts] = partition(runs, ({ text }) => arrivals.has(text));
    // A short word may be one of a longer text.
    const [short, long] = partition(parts, ({ text }) => text.length < SHORTEST_PIECE);
    for (const { block, text, numbers, mayHaveMoved, isAtEdge } of [...whole, ...long, ...short]) {
      const found = mayHaveMoved ? arrivals.findPieces(text, [block.id, linesAbove.get(block)]) : [];
      // Words that go from the middle of a text were deleted, unless several together are elsewhere.
      const pieces = isAtEdge || sumBy(found, ({ length }) => length) === text.length ? found : [];
      for (const { start, received, at, length } of pieces) {
        numbers.slice(start, start + length).forEach((number, index) => {
          received.numbers[received.start + at + index] = number;
          carried.add(number);
        });
        // It has come from one place only.
        received.text = received.text.slice(0, at) + "\0".repeat(length) + received.text.slice(at + length);
      }
      for (const number of numbers) {
        if (carried.has(number) || unseen.has(block)) continue;
        gone.add(number);
        if (kept.has(block) || pieces.length > 0) struckOut.add(number);
      }
    }
    const typed = new CharacterSet(this.count);
    for (const { numbers, start, text } of all)
      for (const number of numbers.slice(start, start + text.length)) if (!carried.has(number)) typed.add(number);
    return { ...result, typed, carried, gone, struckOut };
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
