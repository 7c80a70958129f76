import { mergeMarks } from "./lineMark.ts";
import { type Addition, type LostWords, readSides, type Side, type Sides } from "./readSides.ts";
import { isBreak, isSpaced, isWord, type Word, writeWords } from "./readWords.ts";

const EMPTY_ITEM = /^\s*(?:[-*+]|\d+[.)])(?:\s+\[.\])?\s*$/;

type SideName = "theirs" | "mine";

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

/** A word of the result, by where it stands in each text. A text that lacks it has NaN, with which no comparison holds. */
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

const orNone = (place = -1) => (place < 0 ? NaN : place);
const byPlace = ({ additions }: Side) => new Map(additions.map((addition) => [addition.at, addition]));
const startsLine = ({ words }: Side, place: number) => isBreak(words[place]?.gap);

/** The words of the result, and what stands between them, from the first to the last. */
class MergedWords {
  private readonly words: Word[] = [];
  private readonly places: Place[] = [];
  private last: Place = { origin: -1, base: -1, theirs: -1, mine: -1 };
  /** The last word that both sides have. */
  private lastShared = this.last;
  private readonly additions: Record<SideName, Map<number, Addition>>;
  private readonly origins: Record<SideName, Map<number, number>>;

  constructor(private readonly sides: Sides) {
    const { theirs, mine } = sides;
    this.additions = { theirs: byPlace(theirs), mine: byPlace(mine) };
    this.origins = { theirs: invert(theirs.places), mine: invert(mine.places) };
  }

  merge(): Word[] {
    const { base, theirs, mine, restored } = this.sides;
    for (const index of base.keys()) {
      this.addAdditions(this.additions.theirs.get(index), this.additions.mine.get(index));
      const [theirPlace, myPlace] = [orNone(theirs.places[index]), orNone(mine.places[index])];
      const isKept = restored.has(index) ? theirPlace >= 0 || myPlace >= 0 : theirPlace >= 0 && myPlace >= 0;
      if (isKept) this.add({ origin: index, base: index, theirs: theirPlace, mine: myPlace });
    }
    return withLineStarts(this.words, this.places, this.sides);
  }

  /** Ann writes "buy red milk", Ben "buy oat milk": theirs comes first, "buy red oat milk". */
  private addAdditions(theirPart: Addition | undefined, myPart: Addition | undefined): void {
    const { theirs, mine } = this.sides;
    if (!theirPart || !myPart) {
      if (theirPart) this.addPart("theirs", theirPart);
      if (myPart) this.addPart("mine", myPart);
      return;
    }
    // What stands in place of a word comes before what was added behind it, and what goes on with a line before a new one.
    const isMineFirst =
      myPart.from === theirPart.from
        ? startsLine(theirs, theirPart.start) && !startsLine(mine, myPart.start)
        : myPart.from < theirPart.from;
    const [first, second] = isMineFirst ? (["mine", "theirs"] as const) : (["theirs", "mine"] as const);
    const [part, nextPart] = isMineFirst ? [myPart, theirPart] : [theirPart, myPart];
    // A second part that goes on with the line comes before what begins a new one in the first.
    const [side, nextSide] = [this.sides[first], this.sides[second]];
    let cut = part.start + 1;
    while (cut < part.end && (startsLine(nextSide, nextPart.start) || !startsLine(side, cut))) cut++;
    this.addPart(first, part, part.start, cut);
    this.addPart(second, nextPart);
    this.addPart(first, part, cut);
  }

  private addPart(side: SideName, { from, at, start, end }: Addition, first = start, behind = end): void {
    for (let place = first; place < behind; place++) {
      const origin = place === start && from < at ? from : NaN;
      this.add({ origin, base: NaN, theirs: NaN, mine: NaN, [side]: place });
    }
  }

  private add(place: Place): void {
    const { base, theirs, mine } = this.sides;
    const [old, theirWord, myWord] = [base[place.base], theirs.words[place.theirs], mine.words[place.mine]];
    const { text = "", look = [], mark = "" } = myWord ?? theirWord ?? {};
    const isOldLook = look.join("") === old?.look.join("");
    const gap = this.findGap(place, text);
    this.words.push({ text, gap, mark, look: theirWord && isOldLook ? theirWord.look : look });
    this.places.push(place);
    this.last = place;
    if (place.theirs >= 0 && place.mine >= 0) this.lastShared = place;
  }

  /** What comes before the next word. */
  private findGap(place: Place, text: string): string {
    const { last } = this;
    const oldGap = this.sides.base[place.origin]?.gap;
    let gap = this.readGap(place);
    // Who has typed a blank goes on behind it.
    for (const side of ["theirs", "mine"] as const) {
      const blank = Number.isNaN(place[side]) ? this.readBlank(side, last[side]) : "";
      if (!gap.startsWith(blank)) gap = blank + gap;
    }
    const isPushed = !isBreak(gap) && isBreak(oldGap);
    const change = !isBreak(gap) || gap === oldGap ? this.findBreak(place.origin, isPushed) : undefined;
    if (change && depthOf(change) === depthOf(gap)) gap = change;
    // Two texts that met here had nothing to part them. But signs such as "**" stand beside their word in one of them.
    const previous = this.words.at(-1)?.text;
    const isBeside = place.mine === last.mine + 1 || place.theirs === last.theirs + 1;
    const isParted = isBeside || !previous || !text || gap || !isSpaced(previous) || !isSpaced(text);
    const areWords = place.mine === 0 || place.theirs === 0 || (isWord(previous) && isWord(text));
    return !isParted && areWords ? " " : gap;
  }

  /** What stands before the next word in a text that has it and the last one, or else in that which has it. */
  private readGap(place: Place): string {
    const { last, lastShared } = this;
    const { base, theirs, mine } = this.sides;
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
    // Where both begin the text with a line, the first ends as it does in its own.
    const isAtStart = lastShared.base < 0 && isBreak(start?.gap);
    if (next && isAtStart && isBreak(next.gap) && depthOf(next.gap) === 0) return next.gap;
    // Else whether they share a line shows at the word before them that all have.
    const read = (of: Place) =>
      Number.isNaN(of.mine)
        ? readGap(theirs, Math.max(lastShared.theirs, 0), of.theirs)
        : readGap(mine, Math.max(lastShared.mine, 0), of.mine);
    const [gap, lastGap] = [read(place), read(last)];
    return isBreak(gap) || !isBreak(lastGap) ? gap : lastGap;
  }

  /** What a side has added to the blanks behind one of its words. */
  private readBlank(side: SideName, place: number): string {
    const index = this.origins[side].get(place + 1);
    if (index === undefined) return "";
    const [old = "", gap = ""] = [this.sides.base[index]?.gap, this.sides[side].words[place + 1]?.gap];
    return isBreak(old) || isBreak(gap) ? "" : gap.slice(old.length);
  }

  /**
   * The line break that a side has put before a word of the base, whatever has become of that word since: Ann makes "one
   * two" two lines, Ben "one deux", and "deux" begins the second.
   * @param isPushed Whether somebody has put other words before it: what began its line now begins theirs.
   */
  private findBreak(index: number, isPushed: boolean): string | undefined {
    const breaks = (["mine", "theirs"] as const).map((name) => {
      const { words, places } = this.sides[name];
      // Where a side has deleted what stood before the word, the gap is not of its making.
      const isMade = this.additions[name].has(index) || (!isPushed && (index === 0 || (places[index - 1] ?? -1) >= 0));
      return isMade ? words[places[index] ?? -1]?.gap : undefined;
    });
    return breaks.find((gap) => gap && isBreak(gap) && gap !== this.sides.base[index]?.gap) || undefined;
  }
}

/**
 * Puts together what two have made of the same lines. Each word that somebody has added or both have kept is there once,
 * and between two words is what stood between them: "buy oat milk" and "buy milk now" become "buy oat milk now".
 */
export function mergeWords(before: string, theirText: string, myText: string, hasLost: LostWords): string {
  const sides = readSides(before, theirText, myText, hasLost);
  // What both have written in an empty line becomes a line for each.
  if (sides.base.length === 1 || (!sides.haveBothAdded && EMPTY_ITEM.test(before))) return theirText + myText;
  return writeWords(new MergedWords(sides).merge());
}
