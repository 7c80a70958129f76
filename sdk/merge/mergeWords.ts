import { mergeMarks } from "./lineMark.ts";
import { type Addition, type LostWords, readSides, type Side, type Sides } from "./readSides.ts";
import { isBreak, isSpaced, isWord, type Word, writeWords } from "./readWords.ts";

const EMPTY_ITEM = /^\s*(?:[-*+]|\d+[.)])(?:\s+\[.\])?\s*$/;

const invert = (places: number[]) => new Map(places.map((place, index) => [place, index]));

/** How many more elements there are behind a gap than before it. */
function depthOf(gap: string): number {
  return (gap.match(/<(?!\/|br)/gi) ?? []).length - (gap.match(/<\//g) ?? []).length;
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
  /** The word of the base that it is, or in whose place it has come. */
  origin: number;
  base: number;
  theirs: number;
  mine: number;
}

/** For each word the first one of its line. */
function findLineStarts(words: Word[]): Word[] {
  let start: Word | undefined;
  return words.map((word) => (start = !start || isBreak(word.gap) ? word : start));
}

/** An item's belongs to its mark. */
const INDENT = /(?<=\n)[ \t]*$/;

const isPlainBreak = ({ gap }: Word) => /^\s*\n\s*$/.test(gap);

/** Gives each line the mark and the distance from the line above that a side has changed, and a new line its writer's. */
function withLineStarts(merged: Word[], places: Place[], { base, theirs, mine }: Sides): Word[] {
  const [starts = [], theirStarts = [], myStarts = []] = [base, theirs.words, mine.words].map(findLineStarts);
  const isOld = ({ origin }: Place) => origin >= 0 && origin < base.length - 1;
  const readStart = (start: number): Word => {
    const word = merged[start] as Word;
    let end = start + 1;
    while (end < merged.length && !isBreak(merged[end]?.gap)) end++;
    const line = places.slice(start, end);
    const known = line.find((each) => isOld(each) && each.theirs >= 0 && each.mine >= 0) ?? line.find(isOld);
    const old = starts[known?.origin ?? -1];
    if (!known || !old) {
      const writer = mine.words[places[start]?.mine ?? -1] ?? theirs.words[places[start]?.theirs ?? -1];
      if (!writer || !isPlainBreak(word) || !isPlainBreak(writer)) return word;
      return { ...word, gap: word.gap.replace(INDENT, "") + (INDENT.exec(writer.gap)?.[0] ?? "") };
    }
    const theirStart = theirStarts[known.theirs >= 0 ? known.theirs : (theirs.places[known.origin] ?? -1)];
    const myStart = myStarts[known.mine >= 0 ? known.mine : (mine.places[known.origin] ?? -1)];
    const mark = mergeMarks(old.mark, (theirStart ?? old).mark, (myStart ?? old).mark);
    if (!theirStart || !myStart || ![word, old, theirStart, myStart].every(isPlainBreak)) return { ...word, mark };
    return { ...word, mark, gap: myStart.gap === old.gap ? theirStart.gap : myStart.gap };
  };
  return merged.map((word, index) => (index === 0 || isBreak(word.gap) ? readStart(index) : { ...word, mark: "" }));
}

/**
 * Puts together what two have made of the same lines. Each word that somebody has added or both have kept is there once,
 * and between two words is what stood between them.
 */
export function mergeWords(before: string, theirText: string, myText: string, hasLost: LostWords): string {
  const sides = readSides(before, theirText, myText, hasLost);
  const { base, theirs, mine, restored, hasShared } = sides;
  // What both have written in an empty line becomes a line for each.
  if (base.length === 1 || (!hasShared && EMPTY_ITEM.test(before))) return theirText + myText;

  const merged: Word[] = [];
  const places: Place[] = [];
  let last: Place = { origin: -1, base: -1, theirs: -1, mine: -1 };
  let lastShared = last;
  const byPlace = ({ additions }: Side) => new Map(additions.map((addition) => [addition.at, addition]));
  const [theirAdditions, myAdditions] = [byPlace(theirs), byPlace(mine)];

  /**
   * The line break that a side has put before a word of the base, whatever has become of that word since.
   * @param isPushed Whether somebody has put other words before it: what began its line now begins theirs.
   */
  const findBreak = (index: number, isPushed: boolean): string | undefined => {
    // Where a side has deleted what stood before the word, the gap is not of its making.
    const readMade = ({ words, places }: Side, additions: Map<number, Addition>) => {
      const isMade = additions.has(index) || (!isPushed && (index === 0 || (places[index - 1] ?? -1) >= 0));
      return isMade ? words[places[index] ?? -1]?.gap : undefined;
    };
    const breaks = [readMade(mine, myAdditions), readMade(theirs, theirAdditions)];
    return breaks.find((gap) => gap && isBreak(gap) && gap !== base[index]?.gap) || undefined;
  };

  const origins = { theirs: invert(theirs.places), mine: invert(mine.places) };
  /** What a side has added to the blanks behind one of its words. */
  const readBlank = (side: "theirs" | "mine", place: number): string => {
    const index = origins[side].get(place + 1);
    const [old = "", gap = ""] = index === undefined ? [] : [base[index]?.gap, sides[side].words[place + 1]?.gap];
    return isBreak(old) || isBreak(gap) ? "" : gap.slice(old.length);
  };

  const findGap = (place: Place): string => {
    const isNext = { theirs: place.theirs === last.theirs + 1, mine: place.mine === last.mine + 1 };
    const [theirGap = "", myGap = ""] = [theirs.words[place.theirs]?.gap, mine.words[place.mine]?.gap];
    if (isNext.theirs && isNext.mine)
      return place.base === last.base + 1 && myGap === base[place.base]?.gap ? theirGap : myGap;
    if (isNext.mine) return myGap;
    if (isNext.theirs) return theirGap;
    if (place.mine > last.mine) return readGap(mine, last.mine, place.mine);
    if (place.theirs > last.theirs) return readGap(theirs, last.theirs, place.theirs);
    // No text has both. One may end a line of Markdown, and the other begin one.
    const next = Number.isNaN(last.mine) ? theirs.words[last.theirs + 1] : mine.words[last.mine + 1];
    const start = Number.isNaN(place.mine) ? theirs.words[place.theirs] : mine.words[place.mine];
    if (next && start && isPlainBreak(next) && isPlainBreak(start)) return start.gap;
    // Else whether they share a line shows at the word before them that all have.
    const read = (of: Place) =>
      Number.isNaN(of.mine)
        ? readGap(theirs, Math.max(lastShared.theirs, 0), of.theirs)
        : readGap(mine, Math.max(lastShared.mine, 0), of.mine);
    const [gap, lastGap] = [read(place), read(last)];
    return isBreak(gap) || !isBreak(lastGap) ? gap : lastGap;
  };

  const add = (place: Place) => {
    const [old, theirWord, myWord] = [base[place.base], theirs.words[place.theirs], mine.words[place.mine]];
    const { text = "", look = [], mark = "" } = myWord ?? theirWord ?? {};
    const previous = merged.at(-1)?.text;
    let gap = findGap(place);
    // Who has typed a blank goes on behind it.
    for (const side of ["theirs", "mine"] as const) {
      const blank = Number.isNaN(place[side]) ? readBlank(side, last[side]) : "";
      if (!gap.startsWith(blank)) gap = blank + gap;
    }
    const isPushed = !isBreak(gap) && isBreak(base[place.origin]?.gap);
    const change = !isBreak(gap) || gap === base[place.origin]?.gap ? findBreak(place.origin, isPushed) : undefined;
    if (change && depthOf(change) === depthOf(gap)) gap = change;
    // Two texts that met here had nothing to part them. But signs such as "**" stand beside their word in one of them.
    const isBeside = place.mine === last.mine + 1 || place.theirs === last.theirs + 1;
    const isParted = isBeside || !previous || !text || gap || !isSpaced(previous) || !isSpaced(text);
    if (!isParted && (place.mine === 0 || place.theirs === 0 || (isWord(previous) && isWord(text)))) gap = " ";
    const isOldLook = look.join("") === old?.look.join("");
    merged.push({ text, gap, mark, look: theirWord && isOldLook ? theirWord.look : look });
    places.push(place);
    last = place;
    if (place.theirs >= 0 && place.mine >= 0) lastShared = place;
  };
  const addAll = (side: "theirs" | "mine", { from, at, start, end }: Addition, first = start, behind = end) => {
    for (let place = first; place < behind; place++) {
      const origin = place === start && from < at ? from : NaN;
      add({ origin, base: NaN, theirs: NaN, mine: NaN, [side]: place });
    }
  };
  const startsLine = ({ words }: Side, place: number) => place > 0 && isBreak(words[place]?.gap);

  base.forEach((_, index) => {
    const [theirPart, myPart] = [theirAdditions.get(index), myAdditions.get(index)];
    if (theirPart && myPart) {
      // What stands in place of a word comes before what was added behind it, and what goes on with a line before a new one.
      const isMineFirst =
        myPart.from === theirPart.from
          ? startsLine(theirs, theirPart.start) && !startsLine(mine, myPart.start)
          : myPart.from < theirPart.from;
      const [first, second] = isMineFirst ? (["mine", "theirs"] as const) : (["theirs", "mine"] as const);
      const [part, nextPart] = isMineFirst ? [myPart, theirPart] : [theirPart, myPart];
      // A second part that goes on with the line comes before what begins a new one in the first.
      let cut = part.start + 1;
      while (cut < part.end && (startsLine(sides[second], nextPart.start) || !startsLine(sides[first], cut))) cut++;
      addAll(first, part, part.start, cut);
      addAll(second, nextPart);
      addAll(first, part, cut);
    } else if (theirPart) addAll("theirs", theirPart);
    else if (myPart) addAll("mine", myPart);
    const [theirPlace = -1, myPlace = -1] = [theirs.places[index], mine.places[index]];
    const isKept = restored.has(index) ? Math.max(theirPlace, myPlace) >= 0 : Math.min(theirPlace, myPlace) >= 0;
    const orNone = (place: number) => (place < 0 ? NaN : place);
    if (isKept) add({ origin: index, base: index, theirs: orNone(theirPlace), mine: orNone(myPlace) });
  });
  return writeWords(withLineStarts(merged, places, sides));
}
