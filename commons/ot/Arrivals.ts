import { sumBy } from "es-toolkit";

/** What a new block came with, as the copy of a line is that was moved. The rest was written there. */
export interface Original {
  text: string;
  /** Where it still stands in the block. */
  parts: { start: number; length: number; at: number }[];
}

/** A text that was put into a block. */
export interface Received {
  numbers: number[];
  start: number;
  text: string;
  /** The block's id. */
  line: string;
  /** Of a new block. */
  original: Original | undefined;
}

/** A part of a removed text that stands elsewhere now: in what was received, from `at` on. */
interface Piece {
  start: number;
  length: number;
  received: Received;
  at: number;
}

type Beginning = Omit<Piece, "start">;

/** Fewer letters may stand anywhere by chance, unless they are all that a block has received. */
export const SHORTEST_PIECE = 3;
/** A text that shares fewer letters with what has arrived was not moved but deleted. */
const LEAST_SHARE = 0.5;
/** Shorter words are looked for so many letters around the others. */
const NEAR = 100;
/** So many letters hardly stand in two places by chance. */
const SURE_LENGTH = 8;

function isBlank(text: string, at: number): boolean {
  return /\s/.test(text.charAt(at));
}

/** Of scripts that write without blanks. Each may begin a word. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}]/u;

/** Whether a word goes on here. */
export function isInWord(text: string, at: number): boolean {
  const after = text.charAt(at);
  return /[\p{L}\p{N}]{2}/u.test(text.charAt(at - 1) + after) && !UNSPACED.test(after);
}

/** Whether a text can be cut here without cutting a word or taking its brackets and punctuation away. */
export function isWordEdge(text: string, at: number): boolean {
  const [before, after] = [text.charAt(at - 1), text.charAt(at)];
  if (!before || !after) return true;
  return !/[<\p{Ps}\p{Pi}]/u.test(before) && !/[>\p{Pe}\p{Pf}\p{Po}]/u.test(after) && !isInWord(text, at);
}

function cutsNumber(text: string, at: number): boolean {
  return /\d{2}/.test(text.slice(Math.max(0, at - 1), at + 1));
}

/** A link or a formula hardly stands in two places by chance. */
function hasBox(text: string): boolean {
  return /\p{Co}/u.test(text);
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

/** The longest beginning of `text`, in whole words, of `least` to `most` letters, that is in one of the texts. */
function findBeginning(text: string, texts: readonly Received[], least: number, most: number): Beginning | undefined {
  let best: Beginning | undefined;
  let longer = text.slice(0, findEdge(text, least - 1, 1));
  for (const received of texts) {
    const { text: whole } = received;
    const longest = best?.length ?? 0;
    if (longest === most) break;
    if (!whole.includes(longer)) continue;
    let [length, tooLong] = [longer.length, text.length + 1];
    while (tooLong - length > 1) {
      const middle = (length + tooLong) >> 1;
      if (whole.includes(text.slice(0, middle))) length = middle;
      else tooLong = middle;
    }
    const at = findPart(whole, text.slice(0, length));
    // Where lines were joined, the last word of one and the first of the next have become one.
    const isSure = (piece: string) => /\S\s+\S/.test(piece);
    if (at < 0) continue;
    const isBeginning = !isInWord(whole, at);
    const isWhole = !cutsNumber(whole, at + length) && (isBeginning || !isInWord(whole, at + length));
    const isRest = length === text.length && (isWhole || isSure(text));
    while (length > 0 && !isRest && !(isWordEdge(text, length) && !isInWord(whole, at + length))) length--;
    if (length > longest && (isBeginning || isRest || isSure(text.slice(0, length)))) {
      best = { length, received, at };
      longer = text.slice(0, findEdge(text, length, 1));
    }
  }
  return best;
}

/** Adds the words that are too short to be known elsewhere, but stand near the same others as before. */
function withShortWords(text: string, pieces: readonly Piece[]): Piece[] {
  const all: Piece[] = [];
  const add = (from: number, to: number, received: Received, nearFrom: number, nearTo: number) => {
    const near = received.text.slice(0, nearTo);
    for (let [start, next, at] = [from, from, nearFrom]; start < to; start = next) {
      const wordEnd = Math.min(findEdge(text, start, 1), to);
      next = wordEnd;
      while (next < to && isBlank(text, next)) next++;
      // With the blanks behind it, if they are still there.
      for (const end of isBlank(text, start) ? [] : [next, wordEnd]) {
        const found = near.indexOf(text.slice(start, end), at);
        if (found < 0 || isInWord(received.text, found) || isInWord(received.text, found + end - start)) continue;
        all.push({ start, length: end - start, received, at: found });
        at = found + end - start;
        break;
      }
    }
  };
  let last: Piece | undefined;
  for (const piece of pieces) {
    const { start, received, at } = piece;
    const nearFrom = last?.received === received ? last.at + last.length : 0;
    add(last ? last.start + last.length : 0, start, received, Math.max(nearFrom, at - NEAR), at);
    all.push((last = piece));
  }
  if (last) {
    const end = last.at + last.length;
    add(last.start + last.length, text.length, last.received, end, end + NEAR);
  }
  return all;
}

function textOf({ received, at, length }: Piece): string {
  return received.text.slice(at, at + length);
}

/** Whether a piece holds too many letters in whole words to stand there by chance. */
function isSure({ received: { text }, at, length }: Piece): boolean {
  const end = at + length;
  return (isInWord(text, end) ? findEdge(text, end, -1) : end) - at >= SURE_LENGTH;
}

/** Whether all of a text stands elsewhere, in words of their own. */
function standsWhole(text: string, pieces: readonly Piece[]): boolean {
  let end = 0;
  for (const { start, length, received, at } of pieces) {
    if (text.slice(end, start).trim() || isInWord(received.text, at + length)) return false;
    end = start + length;
  }
  return !text.slice(end).trim();
}

/** All that somebody has put into blocks. What others have lost is found here again. */
export class Arrivals {
  private readonly whole = new Map<string, Received[]>();
  /** By what they came with: blocks in which somebody has written since, but deleted nothing. */
  private readonly copies = new Map<string, Received[]>();
  /** The texts that hold some letters, by the number of these. */
  private readonly indexes = new Map<number, Map<string, Received[]>>();

  constructor(readonly all: readonly Received[]) {
    const add = (texts: Map<string, Received[]>, text: string, received: Received) => {
      const equals = texts.get(text);
      if (equals) equals.push(received);
      else texts.set(text, [received]);
    };
    for (const received of all.toReversed()) {
      const { text, original } = received;
      add(this.whole, text, received);
      if (original && original.text !== text && sumBy(original.parts, ({ length }) => length) === original.text.length)
        add(this.copies, original.text, received);
    }
  }

  /** Whether just this text was put in somewhere. */
  has(text: string): boolean {
    return this.whole.has(text) || this.copies.has(text);
  }

  /**
   * Empty when the text was deleted. Its new place may have been changed since, and may be several.
   * @param ownLines The line in which it stood, and the one above if that has gone.
   */
  findPieces(text: string, ownLines: readonly (string | undefined)[]): Piece[] {
    if (this.all.length === 0) return [];
    const copy = this.whole.has(text) ? undefined : this.copies.get(text)?.pop();
    const keptParts = copy?.original?.parts ?? [];
    if (copy && keptParts.every(({ start, length, at }) => copy.text.startsWith(text.slice(start, start + length), at)))
      return keptParts.map((part) => ({ ...part, received: copy }));

    const pieces: Piece[] = [];
    /** Whether this is the text's line still, in which it was joined to the one above, or moved. It may have changed. */
    const isLine = ({ line, original }: Received) => ownLines.includes(line) || !!original?.text;
    if (!text.trim()) {
      // A blank is deleted here and put in there all the time, but not with a line.
      const received = this.whole.get(text)?.find((each) => each.text === text && isLine(each));
      return received ? [{ start: 0, length: text.length, received, at: 0 }] : [];
    }
    /** Few letters can be anywhere by chance, but not those of such a line. */
    const isShortWord = (word: string, received: Received) =>
      word === received.text.trim() ||
      hasBox(word) ||
      (word === text.trim() && findWords(received.text, word) >= 0 && isLine(received));
    for (let start = 0; start < text.length;) {
      const last = pieces.at(-1);
      // A blank stands everywhere, and belongs to the word before it.
      const isLoose = start > 0 && isBlank(text, start) && last?.start !== start - (last?.length ?? 0);
      const piece = isWordEdge(text, start) && !isLoose ? this.find(text.slice(start), isShortWord) : undefined;
      // Two words may end with the blank that only one of them has left.
      const isTaken =
        last && last.received === piece?.received && last.at <= piece.at && piece.at < last.at + last.length;
      if (piece && !isTaken) {
        pieces.push({ ...piece, start });
        start += piece.length;
      } else start++;
    }
    const found = withShortWords(text, pieces);
    if (standsWhole(text, found)) return found;
    // Few words that merely begin alike, or are among others, were typed there.
    const likely = pieces.filter((piece) => isLine(piece.received) || hasBox(textOf(piece)) || isSure(piece));
    // Or its new place is made of it: the mover may have known, or left, only a part.
    let arrived = 0;
    for (const { text: whole, original } of new Set(likely.map(({ received }) => received)))
      arrived += Math.min(whole.length, original?.text.length ?? Infinity);
    const kept = sumBy(likely, ({ length }) => length);
    if (kept >= Math.min(text.length, arrived) * LEAST_SHARE) return withShortWords(text, likely);
    return likely.filter((piece) => hasBox(textOf(piece)));
  }

  private find(text: string, isShortWord: (word: string, received: Received) => boolean): Beginning | undefined {
    // Most lines arrive as they were.
    const equals = (text.length >= SURE_LENGTH && this.whole.get(text)) || [];
    while (equals.length > 0 && equals.at(-1)?.text !== text) equals.pop();
    const [received] = equals.slice(-1);
    if (received) return { length: text.length, received, at: 0 };

    for (let most = text.length; most > 0;) {
      const least = Math.min(SURE_LENGTH, most);
      const beginning = text.slice(0, least);
      const texts = this.indexOf(least).get(beginning) ?? [];
      const likely =
        least < SHORTEST_PIECE ? texts.filter((received) => isShortWord(beginning.trim(), received)) : texts;
      const best = findBeginning(text, likely, least, most);
      if (best && best.length >= least) return best;
      most = findEdge(text, least, -1);
    }
    return undefined;
  }

  private indexOf(length: number): Map<string, Received[]> {
    let index = this.indexes.get(length);
    if (index) return index;
    this.indexes.set(length, (index = new Map()));
    for (const received of this.all) {
      for (let at = 0; at + length <= received.text.length; at++) {
        const key = received.text.slice(at, at + length);
        const texts = index.get(key);
        if (!texts) index.set(key, [received]);
        else if (texts.at(-1) !== received) texts.push(received);
      }
    }
    return index;
  }
}
