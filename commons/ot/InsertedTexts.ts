import { sumBy } from "es-toolkit";
import { isInWord, isWordEdge } from "./isInWord.ts";

/** The text with which a new block was put in, as the copy of a line that was moved. The rest was written there since. */
export interface Original {
  text: string;
  /** Where it still stands in the block. */
  parts: { start: number; length: number; at: number }[];
}

/** A text that was put into a block. */
export interface InsertedText {
  numbers: number[];
  start: number;
  text: string;
  /** The block's id. */
  line: string;
  /** Of a new block. */
  original: Original | undefined;
}

/** A part of a removed text that stands elsewhere now: in what was inserted, from `at` on. */
interface Piece {
  start: number;
  length: number;
  inserted: InsertedText;
  at: number;
}

type Beginning = Omit<Piece, "start">;

/** Fewer letters may stand anywhere by chance, unless they are all that came into a block. */
export const SHORTEST_PIECE = 3;
/** Of the shorter text. What shares fewer letters with a new one was not moved but deleted. */
const LEAST_SHARE = 0.5;
/** Shorter words are looked for so many letters around the others. */
const NEAR = 100;
/** So many letters hardly stand in two places by chance. */
const SURE_LENGTH = 8;

function isBlank(text: string, at: number): boolean {
  return /\s/.test(text.charAt(at));
}

function cutsNumber(text: string, at: number): boolean {
  return /\d{2}/.test(text.slice(Math.max(0, at - 1), at + 1));
}

/** A link or a formula hardly stands in two places by chance. */
export function hasBox(text: string): boolean {
  return /\p{Co}/u.test(text);
}

/** Whether this is a text's line still, in which it was joined to the one above, or moved. It may have changed. */
export function isOwnLine({ line, original }: InsertedText, ownLines: readonly (string | undefined)[]): boolean {
  return ownLines.includes(line) || !!original?.text;
}

/** The next place behind `at`, or before it, where the text can be cut. */
function findEdge(text: string, at: number, step: 1 | -1): number {
  let edge = at + step;
  while (edge > 0 && edge < text.length && !isWordEdge(text, edge)) edge += step;
  return edge;
}

/** Where a part stands in a text as words of their own. */
function findWords(whole: string, part: string): number {
  let at = whole.indexOf(part);
  while (at >= 0 && (isInWord(whole, at) || isInWord(whole, at + part.length))) at = whole.indexOf(part, at + 1);
  return at;
}

/** As words of their own, if there is such a place, and never as the rest of a number. */
function findPart(whole: string, part: string): number {
  const words = findWords(whole, part);
  if (words >= 0) return words;
  let inWord = -1;
  for (let at = whole.indexOf(part); at >= 0; at = whole.indexOf(part, at + 1)) {
    if (!isInWord(whole, at)) return at;
    // "25" is no part of "125".
    if (inWord < 0 && !cutsNumber(whole, at)) inWord = at;
  }
  return inWord;
}

/** How many letters of `text`, from its start on, are in `whole` in one piece. The first ones are known to be. */
function countShared(text: string, whole: string, known: number): number {
  let [length, tooLong] = [known, text.length + 1];
  while (tooLong - length > 1) {
    const middle = (length + tooLong) >> 1;
    if (whole.includes(text.slice(0, middle))) length = middle;
    else tooLong = middle;
  }
  return length;
}

const hasTwoWords = (text: string) => /\S\s+\S/.test(text);

/** The longest beginning of `text`, in whole words, of `least` to `most` letters, that is in one of the texts. */
function findBeginning(
  text: string,
  texts: readonly InsertedText[],
  least: number,
  most: number,
): Beginning | undefined {
  let best: Beginning | undefined;
  let longer = text.slice(0, findEdge(text, least - 1, 1));
  for (const inserted of texts) {
    const { text: whole } = inserted;
    const longest = best?.length ?? 0;
    if (longest === most) break;
    if (!whole.includes(longer)) continue;
    let length = countShared(text, whole, longer.length);
    const at = findPart(whole, text.slice(0, length));
    if (at < 0) continue;
    // Where lines were joined, the last word of one and the first of the next have become one. Two words are sure enough.
    const isBeginning = !isInWord(whole, at);
    const isWhole = !cutsNumber(whole, at + length) && (isBeginning || !isInWord(whole, at + length));
    const isRest = length === text.length && (isWhole || hasTwoWords(text));
    while (length > 0 && !isRest && !(isWordEdge(text, length) && !isInWord(whole, at + length))) length--;
    if (length > longest && (isBeginning || isRest || hasTwoWords(text.slice(0, length)))) {
      best = { length, inserted, at };
      longer = text.slice(0, findEdge(text, length, 1));
    }
  }
  return best;
}

/** Adds words that are too short to be known elsewhere, but stand near the same others as before, as "to" in "go to Bern". */
function withShortWords(text: string, pieces: readonly Piece[]): Piece[] {
  const all: Piece[] = [];
  const add = (from: number, to: number, inserted: InsertedText, nearFrom: number, nearTo: number) => {
    const near = inserted.text.slice(0, nearTo);
    for (let [start, next, at] = [from, from, nearFrom]; start < to; start = next) {
      const wordEnd = Math.min(findEdge(text, start, 1), to);
      next = wordEnd;
      while (next < to && isBlank(text, next)) next++;
      // With the blanks behind it, if they are still there.
      for (const end of isBlank(text, start) ? [] : [next, wordEnd]) {
        const found = near.indexOf(text.slice(start, end), at);
        if (found < 0 || isInWord(inserted.text, found) || isInWord(inserted.text, found + end - start)) continue;
        all.push({ start, length: end - start, inserted, at: found });
        at = found + end - start;
        break;
      }
    }
  };
  let last: Piece | undefined;
  for (const piece of pieces) {
    const { start, inserted, at } = piece;
    const nearFrom = last?.inserted === inserted ? last.at + last.length : 0;
    add(last ? last.start + last.length : 0, start, inserted, Math.max(nearFrom, at - NEAR), at);
    all.push((last = piece));
  }
  if (last) {
    const end = last.at + last.length;
    add(last.start + last.length, text.length, last.inserted, end, end + NEAR);
  }
  return all;
}

function textOf({ inserted, at, length }: Piece): string {
  return inserted.text.slice(at, at + length);
}

/** Whether a piece holds too many letters in whole words to stand there by chance. */
function isSure({ inserted: { text }, at, length }: Piece): boolean {
  const end = at + length;
  return (isInWord(text, end) ? findEdge(text, end, -1) : end) - at >= SURE_LENGTH;
}

/** Whether all of a text stands elsewhere, in words of their own. */
function standsWhole(text: string, pieces: readonly Piece[]): boolean {
  let end = 0;
  for (const { start, length, inserted, at } of pieces) {
    if (text.slice(end, start).trim() || isInWord(inserted.text, at + length)) return false;
    end = start + length;
  }
  return !text.slice(end).trim();
}

/** All that somebody has put into blocks. What they have taken from its place and moved is found here again. */
export class InsertedTexts {
  private readonly whole = new Map<string, InsertedText[]>();
  /** By what they came with: blocks in which somebody has written since, but deleted nothing. */
  private readonly copies = new Map<string, InsertedText[]>();
  /** The texts that hold some letters, by the number of these. */
  private readonly indexes = new Map<number, Map<string, InsertedText[]>>();

  constructor(readonly all: readonly InsertedText[]) {
    const add = (texts: Map<string, InsertedText[]>, text: string, inserted: InsertedText) => {
      const equals = texts.get(text);
      if (equals) equals.push(inserted);
      else texts.set(text, [inserted]);
    };
    for (const inserted of all.toReversed()) {
      const { text, original } = inserted;
      add(this.whole, text, inserted);
      if (original && original.text !== text && sumBy(original.parts, ({ length }) => length) === original.text.length)
        add(this.copies, original.text, inserted);
    }
  }

  /** Whether just this text was put in somewhere. */
  has(text: string): boolean {
    return this.whole.has(text) || this.copies.has(text);
  }

  /**
   * Where the parts of a removed text are now; nothing when it was deleted. Who moves "buy milk" may then write "buy oat
   * milk" there, or split it: so it has two parts.
   * @param ownLines The line in which it stood, and the one above if that has gone.
   */
  findPieces(text: string, ownLines: readonly (string | undefined)[]): Piece[] {
    if (this.all.length === 0) return [];
    const copied = this.findInCopy(text);
    if (copied) return copied;
    const isOwn = (inserted: InsertedText) => isOwnLine(inserted, ownLines);
    if (!text.trim()) {
      // A blank is deleted here and put in there all the time, but not with a line.
      const inserted = this.whole.get(text)?.find((each) => each.text === text && isOwn(each));
      return inserted ? [{ start: 0, length: text.length, inserted, at: 0 }] : [];
    }
    const pieces = this.findWordsOf(text, isOwn);
    const found = withShortWords(text, pieces);
    if (standsWhole(text, found)) return found;
    // Who types "Call Tom" in a new line hasn't moved "Call Ann" there: few words may begin alike, or be among others.
    const likely = pieces.filter((piece) => isOwn(piece.inserted) || hasBox(textOf(piece)) || isSure(piece));
    // Or its new place is made of it: the mover may have known, or left, only a part.
    let arrived = 0;
    for (const { text: whole, original } of new Set(likely.map(({ inserted }) => inserted)))
      arrived += Math.min(whole.length, original?.text.length ?? Infinity);
    const kept = sumBy(likely, ({ length }) => length);
    if (kept >= Math.min(text.length, arrived) * LEAST_SHARE) return withShortWords(text, likely);
    return likely.filter((piece) => hasBox(textOf(piece)));
  }

  /** In a block that came with just this text, and in which somebody has only written since. */
  private findInCopy(text: string): Piece[] | undefined {
    const copy = this.whole.has(text) ? undefined : this.copies.get(text)?.pop();
    const parts = copy?.original?.parts ?? [];
    const isThere = parts.every(({ start, length, at }) =>
      copy?.text.startsWith(text.slice(start, start + length), at),
    );
    return copy && isThere ? parts.map((part) => ({ ...part, inserted: copy })) : undefined;
  }

  /** From the first word to the last, as many together as stand elsewhere. */
  private findWordsOf(text: string, isOwnLine: (inserted: InsertedText) => boolean): Piece[] {
    let pieces: Piece[] = [];
    /** Few letters can be anywhere by chance, but not those of the text's own line. */
    const isShortWord = (word: string, inserted: InsertedText) =>
      word === inserted.text.trim() ||
      hasBox(word) ||
      (word === text.trim() && findWords(inserted.text, word) >= 0 && isOwnLine(inserted));
    for (let start = 0; start < text.length;) {
      const last = pieces.at(-1);
      // A blank stands everywhere, and belongs to the word before it.
      const isLoose = start > 0 && isBlank(text, start) && last?.start !== start - (last?.length ?? 0);
      const piece = isWordEdge(text, start) && !isLoose ? this.find(text.slice(start), isShortWord) : undefined;
      // Two words may end with the blank that only one of them has left.
      const isTaken =
        last && last.inserted === piece?.inserted && last.at <= piece.at && piece.at < last.at + last.length;
      if (piece && !isTaken) {
        // Words that the text has twice, and of which only one is there, have come with the others around them.
        const end = piece.at + piece.length;
        const isInside = ({ inserted, at }: Piece) => inserted === piece.inserted && at >= piece.at && at < end;
        pieces = pieces.filter((other) => !isInside(other));
        pieces.push({ ...piece, start });
        start += piece.length;
      } else start++;
    }
    return pieces;
  }

  private find(text: string, isShortWord: (word: string, inserted: InsertedText) => boolean): Beginning | undefined {
    // Most lines arrive as they were.
    const equals = (text.length >= SURE_LENGTH && this.whole.get(text)) || [];
    while (equals.length > 0 && equals.at(-1)?.text !== text) equals.pop();
    const [inserted] = equals.slice(-1);
    if (inserted) return { length: text.length, inserted, at: 0 };

    for (let most = text.length; most > 0;) {
      const least = Math.min(SURE_LENGTH, most);
      const beginning = text.slice(0, least);
      const texts = this.indexOf(least).get(beginning) ?? [];
      const likely =
        least < SHORTEST_PIECE ? texts.filter((inserted) => isShortWord(beginning.trim(), inserted)) : texts;
      const best = findBeginning(text, likely, least, most);
      if (best && best.length >= least) return best;
      most = findEdge(text, least, -1);
    }
    return undefined;
  }

  private indexOf(length: number): Map<string, InsertedText[]> {
    let index = this.indexes.get(length);
    if (index) return index;
    this.indexes.set(length, (index = new Map()));
    for (const inserted of this.all) {
      for (let at = 0; at + length <= inserted.text.length; at++) {
        const key = inserted.text.slice(at, at + length);
        const texts = index.get(key);
        if (!texts) index.set(key, [inserted]);
        else if (texts.at(-1) !== inserted) texts.push(inserted);
      }
    }
    return index;
  }
}
