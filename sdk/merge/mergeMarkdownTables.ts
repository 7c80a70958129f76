import { matchItems } from "../../base/index.ts";

/** Lines of cells: rows or columns. */
type Grid = string[][];

/** Of more rows, columns or tables the comparison would take minutes, so they are merged as any other text. */
const MOST_LINES = 10_000;

type Sides<Value> = [before: Value, theirs: Value, mine: Value];

type Merge = (before: string | undefined, theirs: string, mine: string) => string;

const ROW = String.raw`(?=[^\n|]*\|)[^\n]*`;
/** What tells that the row above it is the head of a table. */
const RULE = String.raw`(?=[^\n|]*\|)\|?(?:[ \t]*:?-+:?[ \t]*(?:\||(?![^\n])))+[ \t]*`;
/** An item or heading ends the table. */
const NEXT_ROW = String.raw`(?!\s|(?:>|[-*+]|#{1,6}|\d{1,9}[.)])[ \t])${ROW}`;
/** It may be indented or quoted, and each row may go without a bar at its ends. */
const TABLE = new RegExp(String.raw`^(?=([ \t>]*))\1(?!\s)${ROW}\n\1${RULE}(?:\n\1${NEXT_ROW})*$`, "gm");
const MARGIN = /^[ \t>]*/;
/** One behind a backslash is text. */
const BAR = /\|(?<=(?<!\\)(?:\\\\)*\|)/;

/** Not the characters of a Chinese text: rows that have nothing to do with each other share some. */
const wordsOf = (cells: string[]) =>
  cells
    .join(" ")
    .replace(/<[^<>]*>/g, " ")
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

const withoutMargin = (row: string) => row.replace(MARGIN, "");

const mapSides = <From, To>(sides: Sides<From>, map: (side: From, index: number) => To) => sides.map(map) as Sides<To>;

const transpose = (grid: Grid): Grid => (grid[0] ?? []).map((_, at) => grid.map((line) => line[at] ?? ""));

const invert = (places: number[]) => new Map(places.map((place, line) => [place, line]));

/** A row stays the same in a new column, which is mostly empty there. */
const toKey = (line: string[]) => line.filter(Boolean).join("\0");

/** For each line its place in the other grid, or -1. */
function findPlaces(before: Grid, after: Grid): number[] {
  const [old, lines] = [before, after].map((grid) => grid.map(toKey)) as [string[], string[]];
  const places = matchItems(old, lines);
  const taken = new Set(places);
  const take = (line: number, place = -1) => {
    if (place < 0 || places[line] !== -1 || taken.has(place)) return;
    places[line] = place;
    taken.add(place);
  };
  // The same line may be elsewhere now.
  const others = new Map<string, number[]>();
  for (const [place, text] of lines.entries()) {
    if (taken.has(place)) continue;
    if (others.has(text)) others.get(text)?.push(place);
    else others.set(text, [place]);
  }
  for (const [line, text] of old.entries()) if (places[line] === -1) take(line, others.get(text)?.shift());
  /** Lines between two known ones are the same, written anew, if there are as many of them. */
  const pairBetween = (most: number) => {
    let [start, otherStart] = [0, 0];
    for (const [end, otherEnd] of [...places, after.length].entries()) {
      if (otherEnd < 0) continue;
      const free: number[] = [];
      for (let place = otherStart; start < end && place < otherEnd; place++) if (!taken.has(place)) free.push(place);
      if (free.length === end - start && free.length <= most)
        for (const [index, place] of free.entries()) take(start + index, place);
      [start, otherStart] = [end + 1, otherEnd + 1];
    }
  };
  // Mostly one row or column was edited, and its words needn't be compared.
  pairBetween(1);
  const readWords = (grid: Grid, isKnown: (at: number) => boolean) =>
    grid.flatMap((line, at) => (isKnown(at) ? [] : wordsOf(line).map((text) => ({ at, text }))));
  const words = readWords(before, (line) => places[line] !== -1);
  const otherWords = readWords(after, (place) => taken.has(place));
  const matches = matchItems(
    words.map(({ text }) => text),
    otherWords.map(({ text }) => text),
  );
  for (const [index, { at }] of words.entries()) take(at, otherWords[matches[index] ?? -1]?.at);
  pairBetween(Infinity);
  return places;
}

/** What tells the new lines of a grid apart: their text, or of empty ones the line that they follow. */
function findNewLines(grid: Grid, origins: Map<number, number>): Map<string, number> {
  let behind = -1;
  const found = new Map<string, number>();
  for (const [place, line] of grid.entries()) {
    const origin = origins.get(place);
    if (origin === undefined) found.set(toKey(line) || String(behind), place);
    else behind = origin;
  }
  return found;
}

/** Where each line of the result is in each grid, or -1. One that a side has deleted stays if the other has written in it. */
function alignLines([before, theirs, mine]: Sides<Grid>): Sides<number>[] {
  const [theirPlaces, myPlaces] = [findPlaces(before, theirs), findPlaces(before, mine)];
  const hasMoved = (places: number[]) => {
    const found = places.filter((place) => place >= 0);
    return found.some((place, index) => place < (found[index - 1] ?? 0));
  };
  // The result is in the order of `mine`. So whoever has sorted the lines takes that place.
  if (hasMoved(theirPlaces) && !hasMoved(myPlaces))
    return alignLines([before, mine, theirs]).map(([origin, myPlace, theirPlace]) => [origin, theirPlace, myPlace]);
  const [theirOrigins, myOrigins] = [invert(theirPlaces), invert(myPlaces)];
  const [theirNewLines, myNewLines] = [findNewLines(theirs, theirOrigins), findNewLines(mine, myOrigins)];
  // What both have added is there once.
  const shared = new Map([...myNewLines].map(([text, place]) => [place, theirNewLines.get(text) ?? -1]));
  const lines = mine.map((_, at): Sides<number> => {
    const origin = myOrigins.get(at) ?? -1;
    return [origin, (origin < 0 ? shared.get(at) : theirPlaces[origin]) ?? -1, at];
  });
  const known = new Set(lines.map((line) => line[1]));
  /** Their other lines, by the known one that they follow. */
  const following = new Map<number, Sides<number>[]>();
  let group: Sides<number>[] = [];
  following.set(-1, group);
  for (const at of theirs.keys()) {
    if (known.has(at)) following.set(at, (group = []));
    else group.push([theirOrigins.get(at) ?? -1, at, -1]);
  }
  const all = [
    ...(following.get(-1) ?? []),
    ...lines.flatMap((line) => [line, ...(line[1] < 0 ? [] : (following.get(line[1]) ?? []))]),
  ];
  return all.filter(([origin, theirPlace, myPlace]) => {
    if (origin < 0 || (theirPlace >= 0 && myPlace >= 0)) return true;
    return (theirs[theirPlace] ?? mine[myPlace])?.some((cell) => cell && !before[origin]?.includes(cell));
  });
}

/**
 * The rows, of which the second is the rule. Nothing if there are too many, or some are longer than the head, whose further
 * cells nobody sees.
 */
function readGrid(table: string): Grid | undefined {
  const grid = table.split("\n").map((line) => {
    const cells = withoutMargin(line).trimEnd().split(BAR);
    return cells.slice(cells[0] ? 0 : 1, cells.length > 1 && !cells.at(-1) ? -1 : undefined);
  });
  const [head = [], rule = []] = grid;
  if (Math.max(grid.length, head.length) > MOST_LINES) return undefined;
  if (head.length !== rule.length || grid.some((row) => row.length > head.length)) return undefined;
  return grid.map((row) => head.map((_, column) => row[column] ?? " "));
}

function mergeGrids(grids: Sides<Grid>, merge: Merge): Grid {
  const rules = mapSides(grids, (grid) => grid.slice(1, 2));
  const rows = mapSides(grids, (grid) => grid.toSpliced(1, 1));
  const trimmed = mapSides(rows, (grid) => grid.map((row) => row.map((cell) => cell.trim())));
  const columns = alignLines(mapSides(trimmed, transpose));
  const writeRow = (from: Sides<Grid>, row: Sides<number>, mergeCell: Merge) => {
    return columns.map((column) => {
      const [old, theirCell, myCell] = mapSides(from, (grid, side) => grid[row[side] ?? -1]?.[column[side] ?? -1]);
      if (theirCell === undefined || myCell === undefined) return theirCell ?? myCell ?? " ";
      const merged = mergeCell(old?.trim(), theirCell.trim(), myCell.trim());
      const cell = myCell === old || !myCell.trim() ? theirCell : myCell;
      return cell.replace(cell.trim(), () => merged);
    });
  };
  const lines = alignLines(trimmed).map((row) => writeRow(rows, row, merge));
  const rule = writeRow(rules, [0, 0, 0], (old, theirCell, myCell) => (myCell === old ? theirCell : myCell));
  return lines.toSpliced(1, 0, rule);
}

function mergeTable([before, theirs, mine]: Sides<string>, merge: Merge): string | undefined {
  if (theirs === before || theirs === mine) return mine;
  if (mine === before) return theirs;
  const [old, theirGrid, myGrid] = [before, theirs, mine].map(readGrid);
  if (!old || !theirGrid || !myGrid) return undefined;
  const margin = MARGIN.exec(mine)?.[0] ?? "";
  // A row that is as somebody has it also keeps the bars at its ends.
  const known = new Map<string, string>();
  for (const [table, grid] of [[theirs, theirGrid] as const, [mine, myGrid] as const])
    for (const [at, row] of table.split("\n").entries()) known.set(grid[at]?.join("|") ?? "", withoutMargin(row));
  return mergeGrids([old, theirGrid, myGrid], merge)
    .map((cells) => cells.join("|"))
    .map((row) => margin + (known.get(row) ?? `|${row}|`))
    .join("\n");
}

function findCommonTable(
  theirs: string,
  mine: string,
  findCommon: (theirs: string, mine: string) => string,
): string | undefined {
  const [theirGrid, myGrid] = [readGrid(theirs), readGrid(mine)];
  if (!theirGrid || !myGrid) return undefined;
  const trim = (grid: Grid) => grid.toSpliced(1, 1).map((row) => row.map((cell) => cell.trim()));
  const [rows, columns] = [
    findPlaces(trim(theirGrid), trim(myGrid)),
    findPlaces(transpose(trim(theirGrid)), transpose(trim(myGrid))),
  ];
  const places = [rows[0] ?? -1, 1, ...rows.slice(1).map((place) => (place > 0 ? place + 1 : -1))];
  const common = theirGrid.flatMap((row, at) => {
    const myRow = myGrid[places[at] ?? -1];
    const pairs = row.flatMap((cell, column) => {
      const myCell = myRow?.[columns[column] ?? -1];
      return myCell === undefined ? [] : [[cell, myCell] as const];
    });
    const cells = pairs.map(([cell, myCell]) => {
      if (cell === myCell) return cell;
      // A column that only one has aligned was not before.
      return at === 1 ? cell.replaceAll(":", "-") : findCommon(cell.trim(), myCell.trim());
    });
    // Of two rows that are merely alike, each stands for itself.
    if (at > 1 && pairs.some((pair, index) => !cells[index] && pair.every((cell) => cell.trim()))) return [];
    return cells.length === 0 ? [] : [`${MARGIN.exec(theirs)?.[0] ?? ""}|${cells.join("|")}|`];
  });
  return common.join("\n");
}

/** Tells whether a line that somebody has put into a table cuts it: what is below is a table no more, and no row was deleted. */
function findCutTables(texts: string[]): (table: string) => boolean {
  const outside = new Set(texts.flatMap((text) => text.replace(TABLE, "").split("\n").map(withoutMargin)));
  return (table) => table.split("\n").some((row) => outside.has(withoutMargin(row)));
}

/** Puts what the tables of two texts have in common into both. */
export function withCommonTables(
  texts: [theirs: string, mine: string],
  findCommon: (theirs: string, mine: string) => string,
): [string, string] {
  const [theirTables, myTables] = texts.map((text): string[] => text.match(TABLE) ?? []) as [string[], string[]];
  const counts = [theirTables.length, myTables.length];
  if (Math.min(...counts) === 0 || Math.max(...counts) > MOST_LINES) return texts;
  const isCut = findCutTables(texts);
  for (const [index, place] of findPlaces(
    theirTables.map((table) => [table]),
    myTables.map((table) => [table]),
  ).entries()) {
    const [theirs, mine] = [theirTables[index], myTables[place]];
    if (theirs === undefined || mine === undefined || theirs === mine || isCut(theirs) || isCut(mine)) continue;
    const common = findCommonTable(theirs, mine, findCommon);
    if (common !== undefined) theirTables[index] = myTables[place] = common;
  }
  return [
    texts[0].replace(TABLE, () => theirTables.shift() ?? ""),
    texts[1].replace(TABLE, () => myTables.shift() ?? ""),
  ];
}

/** Puts each Markdown table together cell by cell, so that its rows stay as long as its head, and into all three texts. */
export function mergeMarkdownTables(texts: Sides<string>, merge: Merge): Sides<string> {
  const tables = mapSides(texts, (text): string[] => text.match(TABLE) ?? []);
  if (tables.every((found) => found.length === 0) || tables.some((found) => found.length > MOST_LINES)) return texts;
  const results = structuredClone(tables);
  const isCut = findCutTables(texts.slice(1));
  for (const [old, theirPlace, myPlace] of alignLines(mapSides(tables, (all) => all.map((table) => [table])))) {
    if (old < 0) continue;
    const [before = "", theirs, mine] = [tables[0][old], tables[1][theirPlace], tables[2][myPlace]];
    if (isCut(before)) continue;
    // What is left of a table that the other has deleted would be none.
    if (theirs === undefined || mine === undefined) results[0][old] = "";
    else {
      const merged = mergeTable([before, theirs, mine], merge);
      if (merged !== undefined)
        [results[0][old], results[1][theirPlace], results[2][myPlace]] = [merged, merged, merged];
    }
  }
  return mapSides(texts, (text, side) => text.replace(TABLE, () => results[side]?.shift() ?? ""));
}
