import { range } from "es-toolkit";
import { wordsOf } from "./alignMoves.ts";
import { matchItems } from "./matchItems.ts";

/** Lines of cells: rows or columns. */
type Grid = string[][];

/** Of more rows, columns or tables the comparison would take minutes, so they are merged as any other text. */
const MOST_LINES = 10_000;

type Sides<Value> = [before: Value, theirs: Value, mine: Value];

type Merge = (...texts: Sides<string>) => string;

const TABLE = /^\|.*\|[ \t]*\n\|(?:[ \t]*:?-+:?[ \t]*\|)+[ \t]*(?:\n\|.*\|[ \t]*)*$/gm;
/** One behind a backslash is text. */
const BAR = /\|(?<=(?<!\\)(?:\\\\)*\|)/;

const mapSides = <From, To>(sides: Sides<From>, map: (side: From, index: number) => To) => sides.map(map) as Sides<To>;

const transpose = (grid: Grid): Grid => (grid[0] ?? []).map((_, at) => grid.map((line) => line[at] ?? ""));

/** For each line its place in the other grid, or -1. */
function findPlaces(before: Grid, after: Grid): number[] {
  const readWords = (grid: Grid) => grid.flatMap((line, at) => wordsOf(line.join(" ")).map((text) => ({ at, text })));
  const [words, others] = [readWords(before), readWords(after)];
  const matches = matchItems(
    words.map(({ text }) => text),
    others.map(({ text }) => text),
  );
  const [old, lines] = [before, after].map((grid) => grid.map(String)) as [string[], string[]];
  const places = old.map(() => -1);
  const take = (line: number, place = -1) => {
    if (places[line] === -1 && !places.includes(place)) places[line] = place;
  };
  // The same line may be elsewhere now.
  for (const [line, text] of old.entries())
    for (const from of [(places[line - 1] ?? -1) + 1, 0]) take(line, lines.indexOf(text, from));
  for (const [index, { at }] of words.entries()) take(at, others[matches[index] ?? -1]?.at);
  // Lines between two known ones are the same, written anew, if there are as many of them.
  let [start, otherStart] = [0, 0];
  for (const [end, otherEnd] of [...places, after.length].entries()) {
    if (otherEnd < 0) continue;
    const free = range(otherStart, otherEnd).filter((at) => !places.includes(at));
    if (free.length === end - start) places.splice(start, free.length, ...free);
    [start, otherStart] = [end + 1, otherEnd + 1];
  }
  return places;
}

/** Where each line of the result is in each grid, or -1. One that a side has deleted stays if the other has written in it. */
function alignLines([before, theirs, mine]: Sides<Grid>): Sides<number>[] {
  const [others, own] = [findPlaces(before, theirs), findPlaces(before, mine)];
  const hasMoved = (places: number[]) => {
    const found = places.filter((place) => place >= 0);
    return found.some((place, index) => place < (found[index - 1] ?? 0));
  };
  if (hasMoved(others) && !hasMoved(own))
    return alignLines([before, mine, theirs]).map(([origin, self, other]) => [origin, other, self]);
  const lines = mine.map((_, at): Sides<number> => [own.indexOf(at), others[own.indexOf(at)] ?? -1, at]);
  for (const at of theirs.keys()) {
    if (lines.some((line) => line[1] === at)) continue;
    const behind = at && lines.findIndex((line) => line[1] === at - 1) + 1;
    lines.splice(behind, 0, [others.indexOf(at), at, -1]);
  }
  return lines.filter(([origin, other, self]) => {
    if (origin < 0 || (other >= 0 && self >= 0)) return true;
    return (theirs[other] ?? mine[self])?.some((cell) => cell && !before[origin]?.includes(cell));
  });
}

function mergeGrids(grids: Sides<Grid>, merge: Merge): string {
  const rules = mapSides(grids, (grid) => grid.splice(1, 1));
  const trimmed = mapSides(grids, (grid) => grid.map((row) => row.map((cell) => cell.trim())));
  const columns = alignLines(mapSides(trimmed, transpose));
  const writeRow = (from: Sides<Grid>, row: Sides<number>, mergeCell: Merge) => {
    const cells = columns.map((column) => {
      const [old = " ", other = old, self = old] = mapSides(
        from,
        (grid, side) => grid[row[side] ?? -1]?.[column[side] ?? -1],
      );
      return mergeCell(old, other, self);
    });
    return `|${cells.join("|")}|`;
  };
  const rows = alignLines(trimmed).map((row) => writeRow(grids, row, merge));
  const rule = writeRow(rules, [0, 0, 0], (old, other, self) => (self === old ? other : self));
  return rows.toSpliced(1, 0, rule).join("\n");
}

/** Puts each Markdown table together cell by cell, so that its rows stay as long as its head, and into all three texts. */
export function mergeTables(texts: Sides<string>, merge: Merge): Sides<string> {
  const tables = mapSides(texts, (text): string[] => text.match(TABLE) ?? []);
  if (tables.some((all) => all.length > MOST_LINES)) return texts;
  for (const places of alignLines(mapSides(tables, (all) => all.map((table) => [table])))) {
    const found = mapSides(places, (place, side) => tables[side]?.[place] ?? "");
    const grids = mapSides(found, (table) => table.split("\n").map((row) => row.split(BAR).slice(1, -1)));
    const isEven = grids.every((grid) => grid.every((row) => row.length > 0 && row.length === grid[0]?.length));
    const isLong = grids.some((grid) => Math.max(grid.length, grid[0]?.length ?? 0) > MOST_LINES);
    if (!isEven || isLong || new Set(found).size === 1) continue;
    const merged = mergeGrids(grids, merge);
    for (const [side, place] of places.entries()) tables[side]?.splice(place, 1, merged);
  }
  return mapSides(texts, (text, side) => text.replace(TABLE, () => tables[side]?.shift() ?? ""));
}
