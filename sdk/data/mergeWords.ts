import { matchItems } from "./matchItems.ts";
import { isBreak, isSpaced, isWord, readWords, type Word, writeWords } from "./readWords.ts";

/** Some words of a text. */
interface Span {
  start: number;
  end: number;
}

/** Words that a side has put into the base. */
interface Addition extends Span {
  /** They have taken the place of the base's words from here on… */
  from: number;
  /** …to before this one. */
  at: number;
}

/** What one side has made of the base. */
interface Side {
  words: Word[];
  /** Where it has each word of the base, or -1. */
  places: number[];
  /** In the order of the text. */
  additions: Addition[];
  /** Where the other side has a word that both have added. */
  twins: Map<number, number>;
}

function readSide(base: Word[], text: string): Side {
  const words = readWords(text);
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
  return { words, places, additions, twins: new Map() };
}

/** Brings back the lines that one side has deleted, and not moved, and in which the other has written. */
function restoreLines(
  base: Word[],
  deleter: Side,
  writer: Side,
  hasLost: (word: string) => boolean,
  restored: Set<number>,
): void {
  const added = new Set<number>();
  for (const { start, end } of writer.additions) for (let place = start; place < end; place++) added.add(place);
  const isWritten = (places: number[]) => {
    let [first = 0, last = 0] = [places[0], places.at(-1)];
    while (first > 0 && !isBreak(writer.words[first]?.gap)) first--;
    while (last + 2 < writer.words.length && !isBreak(writer.words[last + 1]?.gap)) last++;
    for (let place = first; place <= last; place++) if (added.has(place)) return true;
    return false;
  };
  for (let start = 0, end = 1; end < base.length; end++) {
    if (end < base.length - 1 && !isBreak(base[end]?.gap)) continue;
    const places = writer.places.slice(start, end).filter((place) => place >= 0);
    const isGone = deleter.places.slice(start, end).every((place) => place < 0);
    if (isGone && places.length > 0 && isWritten(places)) {
      const lost = base.slice(start, end).filter((word) => hasLost(word.text));
      if (lost.length * 2 > end - start) for (let index = start; index < end; index++) restored.add(index);
    }
    start = end;
  }
  for (const addition of deleter.additions) {
    for (let index = addition.from; index < addition.at; index++) if (restored.has(index)) addition.at = index;
  }
}

/** @returns Where some words of one side stand among those of the other, or -1. */
function findWords(words: Word[], { start, end }: Span, part: Word[], { start: first, end: last }: Span): number {
  for (let place = start; place + last - first <= end; place++) {
    let count = 0;
    while (first + count < last && words[place + count]?.text === part[first + count]?.text) count++;
    if (first + count === last) return place;
  }
  return -1;
}

/** What both have added at one place stays once, also when one has added more there. */
function joinTwins(one: Side, other: Side): void {
  let first = 0;
  other.additions = other.additions.filter((addition) => {
    while ((one.additions[first]?.at ?? Infinity) < addition.from) first++;
    for (let index = first; index < one.additions.length; index++) {
      const twin = one.additions[index] as Addition;
      if (twin.from > addition.at) break;
      const place = findWords(one.words, twin, other.words, addition);
      if (place < 0) continue;
      for (let own = addition.start; own < addition.end; own++) one.twins.set(place + own - addition.start, own);
      return false;
    }
    return true;
  });
}

/** Where both have put something in place of the same words, a beginning that is the same stays once. */
function joinBeginnings(theirs: Side, mine: Side): void {
  const others = new Map(theirs.additions.map((addition) => [addition.from, addition]));
  for (const addition of mine.additions) {
    const twin = others.get(addition.from);
    if (!twin || addition.from === Math.min(addition.at, twin.at)) continue;
    const [[first, one], [last, other]] =
      twin.at <= addition.at
        ? [
            [twin, theirs],
            [addition, mine],
          ]
        : [
            [addition, mine],
            [twin, theirs],
          ];
    for (let place = first.start; place < first.end && last.start < last.end; place++, last.start++) {
      if (one.words[place]?.text !== other.words[last.start]?.text) break;
      one.twins.set(place, last.start);
    }
  }
}

/** What stands between two words of a side, less the words there. */
function readGap({ words }: Side, left: number, right: number): string {
  if (right === left + 1) return words[right]?.gap ?? "";
  const gaps = words.slice(left + 1, right + 1).map((word) => word.gap);
  const breaks = gaps.filter(isBreak);
  if (!breaks.some((gap) => gap.includes("<"))) {
    if (left < 0) return gaps[0] ?? "";
    if (right === words.length - 1) return gaps.at(-1) ?? "";
    return breaks.toSorted((a, b) => b.length - a.length)[0] ?? gaps.at(-1) ?? "";
  }
  // Lines that have lost all words are gone.
  let [text, last] = [breaks.join("\0"), ""];
  while (text !== last) [text, last] = [text.replace(/<(\w+)(?:\s[^>]*)?>\s*\0\s*<\/\1>/gi, "\0"), text];
  return text.replaceAll("\0", "");
}

/** A word of the result, by where it stands in each text. A text that lacks it has NaN. */
interface Place {
  base: number;
  theirs: number;
  mine: number;
}

/**
 * Puts together what two have made of the same lines. Each word that somebody has added or both have kept is there once,
 * and between two words is what stood between them.
 * @param hasLost Whether a side has a word less often than before, in all of its text.
 */
export function mergeWords(
  before: string,
  others: string,
  own: string,
  hasLost: { theirs: (word: string) => boolean; mine: (word: string) => boolean },
): string {
  const base = readWords(before);
  const [theirs, mine] = [readSide(base, others), readSide(base, own)];
  if (base.length === 1) {
    // New lines stay apart.
    joinTwins(theirs, mine);
    joinTwins(mine, theirs);
    return (theirs.additions.length > 0 ? others : "") + (mine.additions.length > 0 ? own : "") || own;
  }
  const restored = new Set<number>();
  restoreLines(base, theirs, mine, hasLost.theirs, restored);
  restoreLines(base, mine, theirs, hasLost.mine, restored);
  joinTwins(theirs, mine);
  joinTwins(mine, theirs);
  joinBeginnings(theirs, mine);

  const merged: Word[] = [];
  let last: Place = { base: -1, theirs: -1, mine: -1 };
  let lastShared = last;

  /** What a side has made of the gap before a word of the base. */
  const readChange = ({ words, places }: Side, index: number) => {
    const [place = -1, previous = -1] = [places[index], places[index - 1]];
    return place === previous + 1 && (previous >= 0 || index === 0) ? words[place]?.gap : undefined;
  };

  const findGap = (place: Place): string => {
    const isNext = { theirs: place.theirs === last.theirs + 1, mine: place.mine === last.mine + 1 };
    const [other = "", self = ""] = [theirs.words[place.theirs]?.gap, mine.words[place.mine]?.gap];
    if (isNext.theirs && isNext.mine)
      return place.base === last.base + 1 && self === base[place.base]?.gap ? other : self;
    if (isNext.theirs || isNext.mine) {
      const [side, another, gap] = isNext.mine ? [mine, theirs, self] : [theirs, mine, other];
      const next = place.base >= 0 ? place.base : side.places[last.base + 1] === -1 ? last.base + 1 : NaN;
      const change = readChange(another, next);
      return change && isBreak(change) && gap === base[next]?.gap ? change : gap;
    }
    if (place.mine > last.mine) return readGap(mine, last.mine, place.mine);
    if (place.theirs > last.theirs) return readGap(theirs, last.theirs, place.theirs);
    // No text has both. Whether they share a line shows at the word before them that all have.
    const read = (of: Place) =>
      Number.isNaN(of.mine)
        ? readGap(theirs, Math.max(lastShared.theirs, 0), of.theirs)
        : readGap(mine, Math.max(lastShared.mine, 0), of.mine);
    const [gap, lastGap] = [read(place), read(last)];
    return isBreak(gap) || !isBreak(lastGap) ? gap : lastGap;
  };

  const add = (place: Place) => {
    const [old, other, self] = [base[place.base], theirs.words[place.theirs], mine.words[place.mine]];
    const { text = "", look = [] } = self ?? other ?? {};
    const previous = merged.at(-1)?.text;
    let gap = findGap(place);
    // Two texts that met here had nothing to part them.
    const isFirst = place.mine === 0 || place.theirs === 0;
    if (
      !gap &&
      previous &&
      text &&
      isSpaced(previous) &&
      isSpaced(text) &&
      (isFirst || (isWord(previous) && isWord(text)))
    )
      gap = " ";
    merged.push({ text, gap, look: old && other && look.join("") === old.look.join("") ? other.look : look });
    last = place;
    if (place.theirs >= 0 && place.mine >= 0) lastShared = place;
  };
  const addFrom = (side: Side, addition: Addition | undefined) => {
    for (let place = addition?.start ?? 0; place < (addition?.end ?? 0); place++) {
      const twin = side.twins.get(place) ?? NaN;
      add(side === mine ? { base: NaN, theirs: twin, mine: place } : { base: NaN, theirs: place, mine: twin });
    }
  };
  const startsLine = ({ words }: Side, { start }: Addition) => start > 0 && isBreak(words[start]?.gap);

  const [added, written] = [theirs, mine].map((side) => new Map(side.additions.map((each) => [each.at, each])));
  base.forEach((_, index) => {
    const [other, self] = [added?.get(index), written?.get(index)];
    // What stands in place of a word comes before what was added behind it, and what goes on with a line before a new one.
    const isMineFirst =
      other &&
      self &&
      (self.from === other.from ? startsLine(theirs, other) && !startsLine(mine, self) : self.from < other.from);
    if (isMineFirst) addFrom(mine, self);
    addFrom(theirs, other);
    if (!isMineFirst) addFrom(mine, self);
    const [place = -1, ownPlace = -1] = [theirs.places[index], mine.places[index]];
    const isKept = restored.has(index) ? Math.max(place, ownPlace) >= 0 : Math.min(place, ownPlace) >= 0;
    if (isKept) add({ base: index, theirs: place < 0 ? NaN : place, mine: ownPlace < 0 ? NaN : ownPlace });
  });
  return writeWords(merged);
}
