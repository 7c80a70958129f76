// Places in the text of an element, and where they are once it has changed.
import { followGap, matchItems } from "../../../../base/index.ts";

/** Sentences, then words: comparing all words of a long note takes seconds. */
const PARTS = [/[^.:!?。]*./gs, /\w+|\W/g];
/** What Markdown has between the letters of its text. */
const MARKS = /\]\([^()\s]*\)|\]|[^\p{L}\]]+/gu;
const WORDS_LENGTH = 24;
const SEARCHED_LENGTH = 1000;

/** A place in the text of an element. */
export interface TextPlace {
  text: string;
  offset: number;
}

export function readPlace({ startContainer, startOffset }: Range, root = document.body): TextPlace {
  const before = new Range();
  before.setStart(root, 0);
  before.setEnd(startContainer, startOffset);
  return { text: root.textContent, offset: before.toString().length };
}

export function findPlace(offset: number, root = document.body): Range | undefined {
  let rest = offset;
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    if (rest <= node.length) {
      const range = new Range();
      range.setStart(node, rest);
      return range;
    }
    rest -= node.length;
  }
  return undefined;
}

/** Where the same words are in another version of the text, which may have got others above, below and beside them. */
export function followText({ text, offset }: TextPlace, now: string, [pattern, ...finer] = PARTS): number {
  // That knows one changed stretch, so it gets the one between the nearest parts that are the same.
  if (!pattern || text === now) return followGap(text, now, offset);
  const [parts = [], others = []] = [text, now].map((each) => [...each.matchAll(pattern)]);
  const places = matchItems(parts.map(String), others.map(String));
  const isBefore = (index: number) => (parts[index]?.index ?? 0) < offset;
  const before = places.findLastIndex((place, index) => place >= 0 && isBefore(index));
  const after = places.findIndex((place, index) => place >= 0 && !isBefore(index));
  const [start = 0, end] = [parts[before]?.index, parts[after]?.index];
  const [otherStart = 0, otherEnd] = [others[places[before] ?? -1]?.index, others[places[after] ?? -1]?.index];
  const place = { text: text.slice(start, end), offset: offset - start };
  return otherStart + followText(place, now.slice(otherStart, otherEnd), finer);
}

/** Where the words behind this place of a text stand in its other form: rendered, or as Markdown. */
export function followWords({ text, offset }: TextPlace, other: string): number | undefined {
  const [before = "", after = "", letters = ""] = [text.slice(0, offset), text.slice(offset), other].map((part) =>
    part.replace(MARKS, ""),
  );
  const all = before + after;
  // Some words exist in one form only, as the name of a picture does. Then those behind them are taken.
  const end = Math.min(before.length + SEARCHED_LENGTH, all.length);
  for (let start = before.length; start < end; start += WORDS_LENGTH) {
    const words = all.slice(start, start + WORDS_LENGTH);
    let [hit, found] = [-1, -1];
    // The same words may come often.
    do [hit, found] = [all.indexOf(words, hit + 1), letters.indexOf(words, found + 1)];
    while (hit < start && found >= 0);
    if (found < 0) continue;
    for (const { 0: mark, index } of other.matchAll(MARKS)) {
      if (index > found) break;
      found += mark.length;
    }
    return found;
  }
  return undefined;
}
