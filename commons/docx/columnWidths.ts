import { type DocBlock, isListDocBlock } from "../doc/DocData.ts";
import { readText } from "./textRuns.ts";

const DEFAULT_COLUMN_PX = 100;
const MIN_COLUMN_PX = 40;
/** From one margin to the other. */
const TEXT_WIDTH_PX = 624;

/** What words take, in pixels: the cell's edges, a list's level, and the letters with some room for bold ones. */
const CELL_MARGIN = 24;
const LEVEL_WIDTH = 24;
const LETTER_WIDTH = 8;
const WIDE_LETTER_WIDTH = 11;
const WIDE_LETTERS = /[\p{Lu}mw]/gu;
/**
 * A line may break between letters without capitals, such as Chinese ones, and has to within a long address. That has a
 * sign in front of its slashes, unlike "Name/Address" and "01/02/2027".
 */
const WORDS = /(?:[^\s\p{Lo}/-]|(?<![.:]\S{0,20})\/){2,32}/gu;

const sum = (widths: readonly number[]) => widths.reduce((total, width) => total + width, 0);

/** The width of a cell in which no word of these blocks breaks; 0 when they have none. */
export function widthOfWords(blocks: readonly DocBlock[]): number {
  const widths = blocks.flatMap((block) => {
    const indent = isListDocBlock(block) ? (Math.trunc(block.level) || 1) * LEVEL_WIDTH : 0;
    const text = (block.text ?? []).map(readText).join("");
    return (text.match(WORDS) ?? []).map((word) => {
      const wideCount = word.match(WIDE_LETTERS)?.length ?? 0;
      const letters = (word.length - wideCount) * LETTER_WIDTH + wideCount * WIDE_LETTER_WIDTH;
      return CELL_MARGIN + indent + letters;
    });
  });
  return widths.reduce((a, b) => Math.max(a, b), 0);
}

/** As wide as their longest words. Where these don't all fit on the page, the longest ones give way. */
function getLeastWidths(longestWords: readonly number[]): number[] {
  const words = longestWords.map((width) => Math.max(width, MIN_COLUMN_PX));
  let room = TEXT_WIDTH_PX;
  let limit = Infinity;
  words
    .toSorted((a, b) => a - b)
    .forEach((width, index) => {
      const share = room / (words.length - index);
      if (width > share) limit = Math.min(limit, share);
      else room -= width;
    });
  return words.map((width) => Math.min(width, limit));
}

/** A table that would reach into the margin is narrowed, and one without widths of its own takes all the room. */
export function getColumnWidths(colsWidth: number[] | undefined, longestWords: readonly number[]): number[] {
  const stored = longestWords.map((_each, col) => Math.max(Number(colsWidth?.[col]) || 0, 0));
  const fresh = stored.some((width) => width > 0) ? DEFAULT_COLUMN_PX : TEXT_WIDTH_PX;
  const least = getLeastWidths(longestWords);
  if (sum(least) > TEXT_WIDTH_PX - 1) return least;
  const widthsAt = (share: number) => least.map((width, col) => Math.max(width, share * (stored[col] || fresh)));
  let share = 1;
  // What a column keeps for its words, the others have to give.
  while (sum(widthsAt(share)) > TEXT_WIDTH_PX + 1) share *= TEXT_WIDTH_PX / sum(widthsAt(share));
  return widthsAt(share);
}
