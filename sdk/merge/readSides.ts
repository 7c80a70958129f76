import { range, sumBy } from "es-toolkit";
import { matchItems } from "../../base/index.ts";
import { fillPlaces } from "./alignMoves.ts";
import { isOtherBox, withoutTick } from "./lineMark.ts";
import { isBreak, isWord, readWords, type Word } from "./readWords.ts";

/** Words that a side has put into the base. */
export interface Addition {
  /** They have taken the place of the base's words from here on… */
  from: number;
  /** …to before this one. */
  at: number;
  /** Where they are in the side's text. */
  start: number;
  end: number;
}

/** What one side has made of the base. */
export interface Side {
  words: Word[];
  /** Where it has each word of the base, or -1. */
  places: number[];
  /** In the order of the text. */
  additions: Addition[];
}

const isCell = (gap = "") => /<t[dh]\b/i.test(gap);

/** @param hasRows Takes a table's row for one line, up to where a cell goes on with another: two may begin with the same cell. */
function splitLines(words: Word[], hasRows = true): Word[][] {
  const lines: Word[][] = [];
  for (const word of words) {
    const isNextCell = hasRows && isCell(word.gap) && !/<tr\b/i.test(word.gap) && isCell(lines.at(-1)?.[0]?.gap);
    if (lines.length === 0 || (isBreak(word.gap) && !isNextCell)) lines.push([]);
    lines.at(-1)?.push(word);
  }
  return lines;
}

const textOf = (words: Word[]) => words.map(({ text }) => `${text} `).join("");

/** Finds whole lines and cells first: where several are alike, the words of one could stand for those of another. */
function matchWords(base: Word[], words: Word[]): number[] {
  const [lines = [], others = []] = [base, words].map((all) => splitLines(all, false));
  let end = 0;
  const starts = others.map(({ length }) => (end += length) - length);
  const places = matchItems(lines.map(textOf), others.map(textOf)).flatMap((other, line) =>
    (lines[line] ?? []).map((_, at) => (other < 0 ? -1 : (starts[other] ?? 0) + at)),
  );
  const [before = [], after = []] = [base, words].map((side) => side.map(({ text }) => text));
  return fillPlaces(before, { lines: after, places }, (some, others) =>
    [...matchItems(some, others).entries()].filter(([, place]) => place >= 0),
  );
}

/** Of lines that begin alike the whole one is gone: not "Call [Ann, call] Bob", but "[Call Ann,] call Bob". */
function alignDeletions(base: Word[], words: Word[], places: number[]): void {
  for (const [end, place] of places.entries()) {
    if (place < 0) continue;
    const shift = place - end;
    const isMisplaced = (at: number) => places[at] === -1 && base[at]?.text === words[at + shift]?.text;
    let start = end;
    while (!isBreak(base[start]?.gap) && isMisplaced(start - 1)) start--;
    if (start === end || !isBreak(base[start]?.gap)) continue;
    for (let at = start; at < end; at++) places[at] = at + shift;
    // The lines above had these words.
    for (let at = start - 1; at >= 0; at--) {
      const other = places[at] ?? -1;
      if (other >= 0 && other < start + shift) break;
      places[at] = -1;
    }
  }
}

function readSide(base: Word[], words: Word[]): Side {
  const before = base.slice(0, -1).map((word) => word.text);
  const places = [...matchWords(base.slice(0, -1), words.slice(0, -1)), words.length - 1];
  alignDeletions(base, words, places);
  // Signs alone don't tie a text that was written anew to the one before.
  let start = 0;
  for (let index = 1; index <= before.length; index++) {
    const [last = -1, place = -1] = [places[index - 1], places[index]];
    if (last >= 0 && place === last + 1) continue;
    const isBetween = places[start - 1] === -1 && place === -1;
    if (isBetween && !before.slice(start, index).some(isWord)) places.fill(-1, start, index);
    start = index;
  }
  return createSide(words, places);
}

function createSide(words: Word[], places: number[]): Side {
  const additions: Addition[] = [];
  let [from, next] = [0, 0];
  places.forEach((place, at) => {
    if (place < 0) return;
    if (place > next) additions.push({ from, at, start: next, end: place });
    [from, next] = [at + 1, place + 1];
  });
  return { words, places, additions };
}

/** For each word of the base what a side has put in its place. */
function findReplacements(base: Word[], { additions }: Side): (Addition | undefined)[] {
  const found = base.map((): Addition | undefined => undefined);
  for (const addition of additions) found.fill(addition, addition.from, addition.at);
  return found;
}

/** Whether both have written the same, or one has gone on from there. */
function areAlike([theirs, theirPart]: [Side, Addition], [mine, myPart]: [Side, Addition]): boolean {
  const length = Math.min(theirPart.end - theirPart.start, myPart.end - myPart.start);
  const read = ({ words }: Side, { start }: Addition) => textOf(words.slice(start, start + length));
  return read(theirs, theirPart) === read(mine, myPart);
}

/** Of all words of a line that two have corrected, at least so many are in both texts. */
const LEAST_SHARED = 1 / 6;

/** A longer line is a paragraph, in which each sentence stands for itself. */
const MOST_WORDS_OF_ITEM = 30;

/** @param line The places of its words in the base. */
function splitSentences(base: Word[], line: number[]): number[][] {
  if (line.length <= MOST_WORDS_OF_ITEM) return [line];
  const ends = line.flatMap((place, index) => (/^[.!?。！？]$/.test(base[place]?.text ?? "") ? index + 1 : []));
  return [0, ...ends].map((start, index) => line.slice(start, ends[index]));
}

/**
 * Finds the words of the lines that both have replaced. Ann writes "pay the rent" over "call the plumber", Ben "ask the bank":
 * these are two new lines, though all three have a "the".
 */
function findReplacedLines(base: Word[], theirs: Side, mine: Side): Set<number> {
  const [theirParts = [], myParts = []] = [theirs, mine].map((side) => findReplacements(base, side));
  /** The words in whose place both have written, but not the same. */
  const disputed = new Set<number>();
  for (const [index, theirPart] of theirParts.entries()) {
    const myPart = myParts[index];
    if (!theirPart || !myPart) continue;
    const isKnown = theirPart === theirParts[index - 1] && myPart === myParts[index - 1];
    if (isKnown ? disputed.has(index - 1) : !areAlike([theirs, theirPart], [mine, myPart])) disputed.add(index);
  }
  const startsCell = ({ words }: Side, part?: Addition) => isCell(words[part?.start ?? -1]?.gap);
  const isLost = ({ places }: Side, index: number) => places[index] === -1;
  /** Signs alone don't make two lines the same. */
  const findWords = (line: number[]) => line.filter((index) => isWord(base[index]?.text));
  const compare = (line: number[]) => {
    const parts = new Set<Addition>();
    let conflicts = 0;
    for (const index of line) {
      const both = [theirParts[index], myParts[index]].filter((part) => part !== undefined);
      if (both.length === 2 && both.some((part) => !parts.has(part))) conflicts++;
      for (const part of both) parts.add(part);
    }
    const atOdds = line.filter((index) => disputed.has(index));
    const words = findWords(line);
    const shared = words.filter((index) => !isLost(theirs, index) && !isLost(mine, index));
    const length = words.length + sumBy([...parts], ({ start, end }) => end - start);
    return {
      areOthers: atOdds.length > 0 && shared.length < length * LEAST_SHARED,
      hasSeveral: atOdds.length > 0 && conflicts > 1,
      needsColumn: atOdds.some((index) => startsCell(theirs, theirParts[index]) && startsCell(mine, myParts[index])),
    };
  };

  /** The line, or the sentences of a paragraph. */
  const findReplaced = (line: number[]): number[] => {
    const { areOthers, needsColumn } = compare(line);
    if (areOthers) return line;
    // Two texts for one cell would need two columns. In a row's only cell a letter may stand, which isn't to come twice.
    if (isCell(base[line[0] ?? -1]?.gap)) {
      const hasColumns = line.slice(1).some((index) => isCell(base[index]?.gap));
      return needsColumn && hasColumns ? line : [];
    }
    return splitSentences(base, line).flatMap((sentence) => {
      const { areOthers, hasSeveral } = compare(sentence);
      return areOthers || hasSeveral ? sentence : [];
    });
  };

  const found = new Set<number>();
  /** Neighbouring lines of which each side has lost words. */
  let changed: number[][] = [];
  const addReplaced = () => {
    const areAllOthers = compare(changed.flat()).areOthers;
    for (const line of changed) {
      const [first = -1, ...others] = findWords(line);
      // Two numbers stay in their line.
      if (others.length === 0 && /^\d/.test(base[first]?.text ?? "") && !isCell(base[line[0] ?? -1]?.gap)) continue;
      for (const index of areAllOthers ? line : findReplaced(line)) found.add(index);
    }
    changed = [];
  };
  let end = 0;
  for (const { length } of splitLines(base.slice(0, -1))) {
    const line = range(end, (end += length));
    if ([theirs, mine].every((side) => line.some((index) => isLost(side, index)))) changed.push(line);
    else addReplaced();
  }
  addReplaced();
  return found;
}

/**
 * Brings back the lines that one side has deleted, and not moved, and in which the other has written: Ann deletes "buy milk",
 * Ben makes it "buy oat milk". So it does with an item that he has ticked, unless she has put another text in its place.
 */
function restoreLines(
  base: Word[],
  deleter: Side,
  writer: Side,
  hasLost: (word: string) => boolean,
  restored: Set<number>,
): void {
  const added = new Set<number>();
  for (const { start, end } of writer.additions) for (let place = start; place < end; place++) added.add(place);
  const isWritten = (places: number[], start: number) => {
    let [first = 0, last = 0] = [places[0], places.at(-1)];
    while (first > 0 && !isBreak(writer.words[first]?.gap)) first--;
    if (isOtherBox(base[start]?.mark, writer.words[first]?.mark))
      return !deleter.additions.some(({ from, at }) => from <= start && start < at);
    while (last + 2 < writer.words.length && !isBreak(writer.words[last + 1]?.gap)) last++;
    for (let place = first; place <= last; place++) if (added.has(place)) return true;
    return false;
  };
  for (let start = 0, end = 1; end < base.length; end++) {
    if (end < base.length - 1 && !isBreak(base[end]?.gap)) continue;
    const places = writer.places.slice(start, end).filter((place) => place >= 0);
    const isGone = deleter.places.slice(start, end).every((place) => place < 0);
    if (isGone && places.length > 0 && isWritten(places, start)) {
      // A line that she has moved and changed is elsewhere, and would stand there twice.
      const lost = base.slice(start, end).filter((word) => hasLost(word.text));
      if (lost.length * 2 > end - start) for (let index = start; index < end; index++) restored.add(index);
    }
    start = end;
  }
  for (const addition of deleter.additions) {
    for (let index = addition.from; index < addition.at; index++) if (restored.has(index)) addition.at = index;
  }
}

/** Fewer words may begin two lines by chance. */
const TELLING_WORDS = 4;

/** A line of an addition. */
interface NewLine {
  words: Word[];
  /** Its words, each with a blank behind it. */
  text: string;
  /** With this begins what plainly goes on from it: its last word may have been half typed. */
  start: string | undefined;
}

/** @param isWithin Whether it goes on with a line of the base, as the other's does. */
function readLines({ words }: Side, { start, end }: Addition, isWithin: boolean): NewLine[] {
  return splitLines(words.slice(start, end)).map((line) => {
    const text = textOf(line);
    const isTelling = line.length >= TELLING_WORDS;
    return { words: line, text, start: isTelling ? text.replace(/(?<=\p{L}) $/u, "") : isWithin ? text : undefined };
  });
}

const goesOnFrom = (line: NewLine, { text, start }: NewLine) =>
  line.text === text || (start !== undefined && line.text.startsWith(start));

/** What opens or ends a block of code, say, or parts two texts. */
const FENCE = /^(?:` ` `|~ ~ ~|- - -|\$ \$)/;

/**
 * The lines with which one text begins and that the other has, too. Each item of a list stands for itself, whatever is above
 * it, and what opens a block counts only with its end.
 */
function findCommonLines(lines: NewLine[], others: NewLine[]): Word[] {
  const found: Word[] = [];
  let [next, closed] = [0, 0];
  let isOpen = false;
  for (const line of lines) {
    const place = others.findIndex((other, at) => at >= next && (goesOnFrom(other, line) || goesOnFrom(line, other)));
    const other = others[place];
    if (!other && line.words[0]?.mark) continue;
    if (!other) break;
    const { words } = goesOnFrom(other, line) ? line : other;
    found.push(...words.map((word) => ({ ...word, mark: withoutTick(word.mark) })));
    next = place + 1;
    if (FENCE.test(line.text)) isOpen = !isOpen;
    if (!isOpen) closed = found.length;
  }
  return found.slice(0, closed);
}

/**
 * Finds what both have added, by the word of the base that it comes before: it is to stand there once. Two who write "- tea"
 * have written one line, and two who correct "teh" one "the". "- tea" and "- teapot" are two, but a longer line and the
 * same one half typed are one.
 */
function findAddedByBoth(theirs: Side, mine: Side): Map<number, Word[]> {
  const found = new Map<number, Word[]>();
  let first = 0;
  for (const myPart of mine.additions) {
    while ((theirs.additions[first]?.at ?? Infinity) < myPart.from) first++;
    for (let index = first; (theirs.additions[index]?.from ?? Infinity) <= myPart.at; index++) {
      const theirPart = theirs.additions[index] as Addition;
      const isReplacement = theirPart.from === myPart.from && theirPart.from < Math.min(theirPart.at, myPart.at);
      const isWithin = isReplacement || !isBreak(mine.words[myPart.start]?.gap);
      const [theirLines, myLines] = [readLines(theirs, theirPart, isWithin), readLines(mine, myPart, isWithin)];
      const [one, another] = [findCommonLines(theirLines, myLines), findCommonLines(myLines, theirLines)];
      const shared = one.length < another.length ? another : one;
      if (shared.length > 0) found.set(theirPart.at, [...(found.get(theirPart.at) ?? []), ...shared]);
    }
  }
  return found;
}

export interface Sides {
  /** The text before, with what both have added: that is no news to either. */
  base: Word[];
  theirs: Side;
  mine: Side;
  /** The words of the base that stay although a side has deleted their line. */
  restored: ReadonlySet<number>;
  /** Whether both have added something. */
  haveBothAdded: boolean;
}

/** Whether a side has a word less often than before, in all of its text. */
export type LostWords = Record<"theirs" | "mine", (word: string) => boolean>;

export function readSides(before: string, theirText: string, myText: string, hasLost: LostWords): Sides {
  let base = readWords(before);
  const texts = [theirText, myText].map(readWords) as [Word[], Word[]];
  const compare = () => texts.map((words) => readSide(base, words)) as [Side, Side];
  let [theirs, mine] = compare();
  // Without the old line, each of those that took its place is new.
  const replaced = findReplacedLines(base, theirs, mine);
  const isLeft = (_: unknown, index: number) => !replaced.has(index);
  base = base.filter(isLeft);
  [theirs, mine] = [theirs, mine].map(({ words, places }) => createSide(words, places.filter(isLeft))) as [Side, Side];
  const shared = findAddedByBoth(theirs, mine);
  if (shared.size > 0) {
    base = base.flatMap((word, index) => {
      const [first, ...others] = shared.get(index) ?? [];
      if (!first) return [word];
      const next = theirs.words[theirs.places[index] ?? -1];
      // What stands before the first word of a line now begins it.
      if (!isBreak(word.gap) || !next || isBreak(next.gap)) return [first, ...others, word];
      return [{ ...first, gap: word.gap, mark: word.mark }, ...others, { ...word, gap: next.gap, mark: "" }];
    });
    [theirs, mine] = compare();
  }
  const restored = new Set<number>();
  restoreLines(base, theirs, mine, hasLost.theirs, restored);
  restoreLines(base, mine, theirs, hasLost.mine, restored);
  return { base, theirs, mine, restored, haveBothAdded: shared.size > 0 };
}
