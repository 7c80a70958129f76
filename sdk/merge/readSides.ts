import { isOtherBox } from "./lineMark.ts";
import { matchItems } from "./matchItems.ts";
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

/** Fewer words in a row may be the same by chance… */
const LEAST_SHARED = 3;
/** …and within two lines even more: "on the way home". */
const LEAST_SHARED_WITHIN = 8;

function readSide(base: Word[], words: Word[]): Side {
  const [before = [], after = []] = [base, words].map((side) => side.slice(0, -1).map((word) => word.text));
  const places = [...matchItems(before, after), after.length];
  // Signs alone don't tie a text that was written anew to the one before.
  let start = 0;
  for (let index = 1; index <= before.length; index++) {
    const [last = -1, place = -1] = [places[index - 1], places[index]];
    if (last >= 0 && place === last + 1) continue;
    const isBetween = places[start - 1] === -1 && place === -1;
    if (isBetween && !before.slice(start, index).some(isWord)) places.fill(-1, start, index);
    start = index;
  }
  const additions: Addition[] = [];
  let [from, next] = [0, 0];
  places.forEach((place, at) => {
    if (place < 0) return;
    if (place > next) additions.push({ from, at, start: next, end: place });
    [from, next] = [at + 1, place + 1];
  });
  return { words, places, additions };
}

/**
 * Brings back the lines that one side has deleted, and not moved, and in which the other has written. So it does with an item
 * that the other has ticked, unless there is another text in its place.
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
      const lost = base.slice(start, end).filter((word) => hasLost(word.text));
      if (lost.length * 2 > end - start) for (let index = start; index < end; index++) restored.add(index);
    }
    start = end;
  }
  for (const addition of deleter.additions) {
    for (let index = addition.from; index < addition.at; index++) if (restored.has(index)) addition.at = index;
  }
}

/**
 * Finds what both have added, by the word of the base that it comes before. A few words may be alike by chance, unless one's
 * line goes on from the other's, or they are all that either has added there, or have taken the place of the same word.
 */
function findShared(theirs: Side, mine: Side): Map<number, Word[]> {
  const found = new Map<number, Word[]>();
  const startsLine = (list: Word[], index: number) => index === 0 || isBreak(list[index]?.gap);
  const endsLine = (list: Word[], index: number) => index === list.length - 1 || isBreak(list[index + 1]?.gap);
  const compare = (other: Addition, self: Addition) => {
    const [words, own] = [theirs.words.slice(other.start, other.end), mine.words.slice(self.start, self.end)];
    const places = matchItems(
      words.map(({ text }) => text),
      own.map(({ text }) => text),
    );
    const isReplacement = other.from === self.from && other.from < Math.min(other.at, self.at);
    for (let start = 0, end = 0; start < words.length; start = Math.max(end, start + 1)) {
      const place = places[start] ?? -1;
      if (place < 0) continue;
      for (end = start + 1; places[end] === place + end - start;) end++;
      const count = end - start;
      const run = words.slice(start, end);
      // Of a word that was still being typed at its line's end one side has the beginning.
      const [next, ownNext] = [words[end], own[place + count]];
      const half =
        (next && ownNext?.text.startsWith(next.text) && endsLine(words, end) && next) ||
        (ownNext && next?.text.startsWith(ownNext.text) && endsLine(own, place + count) && ownNext) ||
        undefined;
      const isLine =
        startsLine(words, start) &&
        startsLine(own, place) &&
        (half || endsLine(words, end - 1) || endsLine(own, place + count - 1));
      const isFirst = start === 0 && place === 0;
      const isTelling = count >= (isLine ? LEAST_SHARED : LEAST_SHARED_WITHIN) && run.some(({ text }) => isWord(text));
      if (!isTelling && !(isFirst && (isReplacement || count === Math.min(words.length, own.length)))) continue;
      if (half) run.push(half);
      found.set(other.at, [...(found.get(other.at) ?? []), ...run]);
    }
  };
  let first = 0;
  for (const self of mine.additions) {
    while ((theirs.additions[first]?.at ?? Infinity) < self.from) first++;
    for (let index = first; (theirs.additions[index]?.from ?? Infinity) <= self.at; index++)
      compare(theirs.additions[index] as Addition, self);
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
  hasShared: boolean;
}

/** @param hasLost Whether a side has a word less often than before, in all of its text. */
export function readSides(
  before: string,
  others: string,
  own: string,
  hasLost: { theirs: (word: string) => boolean; mine: (word: string) => boolean },
): Sides {
  let base = readWords(before);
  const texts = [others, own].map(readWords) as [Word[], Word[]];
  const compare = () => texts.map((words) => readSide(base, words)) as [Side, Side];
  let [theirs, mine] = compare();
  const shared = findShared(theirs, mine);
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
  return { base, theirs, mine, restored, hasShared: shared.size > 0 };
}
