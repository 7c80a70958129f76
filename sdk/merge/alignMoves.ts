import { countBy, groupBy, range } from "es-toolkit";
import { matchItems, UNSPACED_SCRIPTS } from "../../base/index.ts";
import { withoutMarks } from "./lineMark.ts";
import { matchLines, toLetters } from "./matchLines.ts";
import { UNSPACED } from "./readWords.ts";

/** The lines of a text, and for each line of the text before its place there, or -1. */
export interface Lines {
  lines: string[];
  places: number[];
}

interface Move {
  line: number;
  /** It comes behind this one; -1 stands for the start. */
  behind: number;
}

/** In scripts without spaces, each character. Elsewhere a run of letters, marks and digits: all that the classes leave. */
const WORDS = new RegExp(String.raw`${UNSPACED}|[^\p{P}\p{S}\p{Z}\p{C}${UNSPACED_SCRIPTS}]+`, "gu");

const wordsOf = (line: string) => line.replace(/<[^<>]*>/g, " ").match(WORDS) ?? [];

/** The lines with words that are in only one of these places, by their letters. */
function findSingleLines(lines: string[], places: number[]): Map<string, number> {
  const found = new Map<string, number>();
  for (const place of places) {
    const letters = toLetters(lines[place] ?? "");
    found.set(letters, found.has(letters) || !letters ? -1 : place);
  }
  return found;
}

/** The lines that a side has elsewhere, by their places there. */
function findMovedLines(before: string[], { lines, places }: Lines): Map<number, number> {
  const taken = new Set(places);
  const removed = [...places.keys()].filter((line) => places[line] === -1);
  const added = findSingleLines(
    lines,
    [...lines.keys()].filter((place) => !taken.has(place)),
  );
  const pairs = [...findSingleLines(before, removed)].map(
    ([letters, line]) => [added.get(letters) ?? -1, line] as const,
  );
  return new Map(pairs.filter((pair) => Math.min(...pair) >= 0).toSorted(([a], [b]) => a - b));
}

/** Pairs the lines that no other line of either text has words of, but for a few that may be the same by chance. */
function pairLines(before: string[], after: string[]): Iterable<[line: number, place: number]> {
  const read = (lines: string[]) =>
    lines.flatMap((text, line) => {
      const words = wordsOf(withoutMarks(text));
      return words.map((word) => ({ line, word, length: words.length }));
    });
  const [words, others] = [read(before), read(after)];
  const matches = matchItems(
    words.map(({ word }) => word),
    others.map(({ word }) => word),
  );
  const found = words.flatMap(({ line, length }, index) => {
    const other = others[matches[index] ?? -1];
    return other ? [{ line, place: other.line, least: Math.min(length, other.length) / 5 }] : [];
  });
  const pairs = Object.values(groupBy(found, ({ line, place }) => `${line} ${place}`)).flatMap((pair) =>
    pair[0] && pair.length >= pair[0].least ? [pair[0]] : [],
  );
  const [lines, places] = [countBy(pairs, ({ line }) => line), countBy(pairs, ({ place }) => place)];
  return pairs.flatMap(({ line, place }) => (lines[line] === 1 && places[place] === 1 ? [[line, place]] : []));
}

/** Looks for further places between the known ones. */
export function fillPlaces(
  before: string[],
  { lines, places }: Lines,
  pair: (before: string[], after: string[]) => Iterable<[line: number, place: number]>,
): number[] {
  const found = [...places];
  let [start, otherStart] = [0, 0];
  for (let end = 0; end <= places.length; end++) {
    const otherEnd = end < places.length ? (places[end] ?? -1) : lines.length;
    if (otherEnd < 0) continue;
    if (start < end && otherStart < otherEnd) {
      for (const [line, place] of pair(before.slice(start, end), lines.slice(otherStart, otherEnd)))
        found[start + line] = otherStart + place;
    }
    [start, otherStart] = [end + 1, otherEnd + 1];
  }
  return found;
}

/** Adds the places of lines that a side has changed, to those that it has kept. */
export const findChangedLines = (before: string[], side: Lines): number[] => fillPlaces(before, side, pairLines);

/** Adds those of lines that it has written anew: each is the only one between two others. */
export function findRewrittenLines(before: string[], { lines, places }: Lines): number[] {
  return fillPlaces(before, { lines, places }, (old, now) => (old.length === 1 && now.length === 1 ? [[0, 0]] : []));
}

function moveLines(lines: string[], moves: Move[]): string[] {
  const moved = new Set(moves.map(({ line }) => line));
  const groups = groupBy(moves, ({ behind }) => behind);
  const order = range(-1, lines.length).flatMap((index) => [
    ...(index < 0 || moved.has(index) ? [] : [index]),
    ...(groups[index] ?? []).map(({ line }) => line),
  ]);
  return order.map((line) => lines[line] ?? "");
}

/** Makes the moves of one side in the text before and in the other's. */
function followMoves(before: string[], mover: Lines, other: Lines): [before: string[], other: string[]] | undefined {
  const moved = findMovedLines(before, mover);
  if (moved.size === 0) return undefined;
  const origins = new Map(findChangedLines(before, mover).map((place, line) => [place, line]));
  const moves: Move[] = [];
  let behind = -1;
  for (const place of mover.lines.keys()) {
    const line = moved.get(place);
    if (line === undefined) behind = origins.get(place) ?? behind;
    else moves.push({ line, behind });
  }

  const places = findChangedLines(before, other);
  for (const [place, line] of findMovedLines(before, other)) places[line] = place;
  /** The last line up to each that the other side still has. */
  const lastPlaces: number[] = [];
  for (const place of places) lastPlaces.push(place < 0 ? (lastPlaces.at(-1) ?? -1) : place);
  const otherMoves = new Map<number, Move>();
  for (const { line, behind: target } of moves) {
    const place = places[line] ?? -1;
    if (place >= 0 && !otherMoves.has(place)) otherMoves.set(place, { line: place, behind: lastPlaces[target] ?? -1 });
  }
  return [moveLines(before, moves), moveLines(other.lines, [...otherMoves.values()])];
}

/**
 * Matches both sides with the text before. Ann moves "buy milk" to the end, Ben makes it "buy oat milk": first it goes to the
 * end in Ben's text and the one before as well, so that all three have it there.
 */
export function alignMoves(before: string[], theirs: string[], mine: string[]): [string[], Lines, Lines] {
  const match = (lines: string[]): Lines => ({ lines, places: matchLines(before, lines) });
  let [theirLines, myLines] = [match(theirs), match(mine)];
  const myMoves = followMoves(before, myLines, theirLines);
  if (myMoves) {
    [before, theirs] = myMoves;
    [theirLines, myLines] = [match(theirs), match(mine)];
  }
  const theirMoves = followMoves(before, theirLines, myLines);
  if (theirMoves) {
    [before, mine] = theirMoves;
    [theirLines, myLines] = [match(theirs), match(mine)];
  }
  return [before, theirLines, myLines];
}
