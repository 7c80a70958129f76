/** A text that was put into a block. */
export interface Received {
  numbers: number[];
  start: number;
  text: string;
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
    const at = whole.indexOf(text.slice(0, length));
    // Where lines were joined, the last word of one and the first of the next have become one.
    const isSure = (piece: string) => /\S\s+\S/.test(piece);
    // But "25" is no part of "125".
    if (cutsNumber(whole, at)) continue;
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

/** All that somebody has put into blocks. What others have lost is found here again. */
export class Arrivals {
  private readonly whole = new Map<string, Received[]>();
  /** The texts that hold some letters, by the number of these. */
  private readonly indexes = new Map<number, Map<string, Received[]>>();

  constructor(readonly all: readonly Received[]) {
    for (const received of all.toReversed()) {
      const equals = this.whole.get(received.text);
      if (equals) equals.push(received);
      else this.whole.set(received.text, [received]);
    }
  }

  /** Whether just this text was put in somewhere. */
  has(text: string): boolean {
    return this.whole.has(text);
  }

  /** Empty when the text was deleted. Its new place may have been changed since, and may be several. */
  findPieces(text: string): Piece[] {
    // An empty line is deleted here and added there all the time.
    if (!text.trim() || this.all.length === 0) return [];
    const pieces: Piece[] = [];
    let kept = 0;
    for (let start = 0; start < text.length;) {
      const last = pieces.at(-1);
      // A blank stands everywhere, and belongs to the word before it.
      const isLoose = start > 0 && isBlank(text, start) && last?.start !== start - (last?.length ?? 0);
      const piece = isWordEdge(text, start) && !isLoose ? this.find(text.slice(start)) : undefined;
      const isLong =
        piece &&
        (piece.length >= SHORTEST_PIECE ||
          text.slice(start, start + piece.length).trim() === piece.received.text.trim());
      // Two words may end with the blank that only one of them has left.
      const isTaken =
        last && last.received === piece?.received && last.at <= piece.at && piece.at < last.at + last.length;
      if (piece && !isTaken && (isLong || hasBox(text.slice(start, start + piece.length)))) {
        pieces.push({ ...piece, start });
        kept += piece.length;
        start += piece.length;
      } else start++;
    }
    // Or its new place is made of it: the mover may have known, or left, only a part.
    let arrived = 0;
    for (const { text: whole } of new Set(pieces.map(({ received }) => received))) arrived += whole.length;
    if (kept >= Math.min(text.length, arrived) * LEAST_SHARE) return withShortWords(text, pieces);
    return pieces.filter(({ start, length }) => hasBox(text.slice(start, start + length)));
  }

  private find(text: string): Beginning | undefined {
    // Most lines arrive as they were.
    const equals = (text.length >= SURE_LENGTH && this.whole.get(text)) || [];
    while (equals.length > 0 && equals.at(-1)?.text !== text) equals.pop();
    const [received] = equals.slice(-1);
    if (received) return { length: text.length, received, at: 0 };

    for (let most = text.length; most > 0;) {
      const least = Math.min(SURE_LENGTH, most);
      const best = findBeginning(text, this.indexOf(least).get(text.slice(0, least)) ?? [], least, most);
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
