import { isEqual } from "es-toolkit";
import { CellGrid } from "./CellGrid.ts";
import { claimsTooManyCells } from "./claimsTooManyCells.ts";
import type { TableBlockFields } from "./DocData.ts";

/** A table's own fields, with the flat keys of its cells. */
export type TableFields = TableBlockFields & Record<string, unknown>;

/** The id of the cell that covers each slot, row by row. A merged cell fills a rectangle. */
export type IdGrid = string[][];

/** Where one line of a merged grid stands in the grid before, and in that of either side. */
interface Line {
  before?: number;
  left?: number;
  right?: number;
}

const DEFAULT_WIDTH = 100;
const CELL_KEY = /^(.+)_(colSpan|rowSpan|align|background|fontColor)$/;

/** Null when the cells don't tile the table, or claim too large a one. */
export function readIdGrid(table: Record<string, unknown>): IdGrid | null {
  const { rows, cols, children } = table as TableFields;
  if (!Array.isArray(children) || !(rows * cols > 0) || claimsTooManyCells(rows, cols, children.length)) return null;
  try {
    const grid = new CellGrid({ ...table, rows, cols, children });
    const ids = Array.from({ length: rows }, (_, row) =>
      Array.from({ length: cols }, (__, col) => grid.getCell({ row, col }).cellId),
    );
    return new Set(ids.flat()).size === children.length ? ids : null;
  } catch {
    return null;
  }
}

/** The data with this grid in place of its own. Cells that are gone take their looks along. */
export function withGrid(data: TableFields, ids: IdGrid): TableFields {
  const cells = new Map<string, { row: number; col: number; rowSpan: number; colSpan: number }>();
  ids.forEach((line, row) =>
    line.forEach((id, col) => {
      const first = cells.get(id) ?? { row, col };
      cells.set(id, { ...first, rowSpan: row - first.row + 1, colSpan: col - first.col + 1 });
    }),
  );
  const kept = Object.entries(data).filter(([key]) => {
    const [, cellId, suffix] = CELL_KEY.exec(key) ?? [];
    return cellId === undefined || (cells.has(cellId) && suffix !== "colSpan" && suffix !== "rowSpan");
  });
  const shaped = {
    ...(Object.fromEntries(kept) as TableFields),
    rows: ids.length,
    cols: ids[0]?.length ?? 0,
    children: [...cells.keys()],
  };
  for (const [id, { rowSpan, colSpan }] of cells) {
    if (rowSpan * colSpan > 1) Object.assign(shaped, { [`${id}_rowSpan`]: rowSpan, [`${id}_colSpan`]: colSpan });
  }
  return shaped;
}

export function transpose<Value>(lines: Value[][]): Value[][] {
  return (lines[0] ?? []).map((_, at) => lines.map((line) => line[at] as Value));
}

function countSlots(ids: readonly (readonly (string | undefined)[])[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const id of ids.flat()) if (id) counts.set(id, (counts.get(id) ?? 0) + 1);
  return counts;
}

/** A line and its partner, with the chain of pairs above them. */
interface Pair {
  at: number;
  partner: number;
  /** Of the whole chain. */
  weight: number;
  above?: Pair;
}

/** A Fenwick tree: it finds the heaviest chain that ends before a line without looking at all of them. */
class HeaviestChains {
  private readonly chains: (Pair | undefined)[] = [];

  constructor(private readonly lineCount: number) {}

  add(chain: Pair): void {
    for (let place = chain.partner + 1; place <= this.lineCount; place += place & -place)
      if (chain.weight > (this.chains[place]?.weight ?? 0)) this.chains[place] = chain;
  }

  findBefore(line: number): Pair | undefined {
    let heaviest: Pair | undefined;
    for (let place = line; place > 0; place -= place & -place)
      if ((this.chains[place]?.weight ?? 0) > (heaviest?.weight ?? 0)) heaviest = this.chains[place];
    return heaviest;
  }
}

/**
 * The heaviest common subsequence of two grids' lines: pairs that share most cells and don't cross each other. Cells count
 * where they start.
 */
function findSharedLines(from: IdGrid, to: IdGrid): Pair[] {
  const findStarts = (ids: IdGrid) => {
    const starts = new Map<string, number>();
    ids.forEach((line, at) => line.forEach((id) => starts.has(id) || starts.set(id, at)));
    return starts;
  };
  const [fromStarts, toStarts] = [findStarts(from), findStarts(to)];
  const chains = new HeaviestChains(to.length);
  from.forEach((line, at) => {
    const shared = new Map<number, number>();
    for (const id of new Set(line)) {
      const partner = fromStarts.get(id) === at ? toStarts.get(id) : undefined;
      // A cell that spans several lines may have lost its first one.
      const isSingle = from[at + 1]?.includes(id) !== true && to[(partner ?? 0) + 1]?.includes(id) !== true;
      if (partner !== undefined) shared.set(partner, (shared.get(partner) ?? 0) + (isSingle ? 2 : 1));
    }
    const pairs = [...shared].map(([partner, weight]): Pair => {
      const above = chains.findBefore(partner);
      return { at, partner, weight: weight + (above?.weight ?? 0), above };
    });
    for (const pair of pairs) chains.add(pair);
  });
  const chain: Pair[] = [];
  for (let last = chains.findBefore(to.length); last; last = last.above) chain.unshift(last);
  return chain;
}

/**
 * For each line of `from` the line of `to` that it became. A merge may leave none of a line's cells, so lines between two
 * matches match as well if there are as many of them on either side.
 */
function findPartners(from: IdGrid, to: IdGrid): (number | undefined)[] {
  const partners: (number | undefined)[] = [];
  let [next, gapStart] = [0, 0];
  for (const { at, partner } of [...findSharedLines(from, to), { at: from.length, partner: to.length }]) {
    const isSameGap = partner - next === at - gapStart;
    for (let line = gapStart; line < at; line++) partners[line] = isSameGap ? next + line - gapStart : undefined;
    if (at < from.length) partners[at] = partner;
    [next, gapStart] = [partner + 1, at + 1];
  }
  return partners;
}

function alignLines(before: IdGrid, left: IdGrid, right: IdGrid): Line[] {
  const lines: Line[] = [];
  let [nextLeft, nextRight] = [0, 0];
  const addUpTo = (leftEnd = nextLeft, rightEnd = nextRight) => {
    while (nextLeft < leftEnd) lines.push({ left: nextLeft++ });
    while (nextRight < rightEnd) lines.push({ right: nextRight++ });
  };
  const [inLeft, inRight] = [findPartners(before, left), findPartners(before, right)];
  before.forEach((_, at) => {
    const line: Line = { before: at, left: inLeft[at], right: inRight[at] };
    addUpTo(line.left, line.right);
    if (line.left !== undefined) nextLeft++;
    if (line.right !== undefined) nextRight++;
    lines.push(line);
  });
  addUpTo(left.length, right.length);
  return lines;
}

function mergeWidths(columns: Line[], before: unknown, left: unknown, right: unknown): number[] | undefined {
  const [old, mine, theirs] = [before, left, right].map((list) => (Array.isArray(list) ? (list as number[]) : []));
  if (!Array.isArray(left) && !Array.isArray(right)) return undefined;
  return columns.map((column) => {
    const widthIn = (list: number[] = [], at = -1) => list[at];
    const [own, other] = [widthIn(mine, column.left), widthIn(theirs, column.right)];
    return (own === widthIn(old, column.before) ? (other ?? own) : (own ?? other)) ?? DEFAULT_WIDTH;
  });
}

/** Makes every cell a rectangle around its first slot; what it loses by that is left open. */
function toRectangles(ids: Slots): Slots {
  const result: Slots = ids.map((line) => line.map(() => undefined));
  const seen = new Set<string>();
  ids.forEach((line, row) =>
    line.forEach((id, col) => {
      if (!id || seen.has(id)) return;
      seen.add(id);
      let width = 1;
      while (line[col + width] === id) width++;
      let height = 1;
      while (ids[row + height]?.slice(col, col + width).every((other) => other === id)) height++;
      for (const covered of result.slice(row, row + height)) covered.fill(id, col, col + width);
    }),
  );
  return result;
}

type Side = "before" | "left" | "right";
type Slots = (string | undefined)[][];

/** One grid with the lines that it lacks put in as a user does it: a cell that lies on both sides of a line grows over it. */
function spreadOver(rows: Line[], columns: Line[], ids: IdGrid, side: Side): Slots {
  const growOver = (lines: Slots, isLacking: (at: number) => boolean) => {
    let last = -1;
    for (let next = 0; next < lines.length; next++) {
      if (isLacking(next)) continue;
      const [from, to] = [lines[last], lines[next]];
      if (from && to)
        for (const line of lines.slice(last + 1, next))
          from.forEach((id, at) => {
            if (id && id === to[at]) line[at] = id;
          });
      last = next;
    }
    return lines;
  };
  const placed = rows.map((row) => columns.map((column) => ids[row[side] ?? -1]?.[column[side] ?? -1]));
  const wide = growOver(transpose(placed), (at) => columns[at]?.[side] === undefined);
  return growOver(transpose(wide), (at) => rows[at]?.[side] === undefined);
}

/** Leaves the slots open for which neither side has a cell. */
function mergeSlots(
  rows: Line[],
  columns: Line[],
  old: IdGrid | null,
  mine: IdGrid,
  theirs: IdGrid,
  isKept: (id: string | undefined) => boolean,
  needed: ReadonlySet<string>,
): Slots {
  const [own, other] = [spreadOver(rows, columns, mine, "left"), spreadOver(rows, columns, theirs, "right")];
  const before = old && spreadOver(rows, columns, old, "before");
  /** New cells of one side in the middle of what the other has merged. */
  const covered = new Set<string>();
  const merged = rows.map((row, r) =>
    columns.map((column, c) => {
      const [left, right, stored] = [own[r]?.[c], other[r]?.[c], before?.[r]?.[c]];
      const hasLeft = row.left !== undefined && column.left !== undefined;
      const hasRight = row.right !== undefined && column.right !== undefined;
      if (hasLeft === hasRight) return left && (isKept(left) || !isKept(right)) ? left : right;
      const [present, around] = hasLeft ? [left, right] : [right, left];
      const isNew = [row, column].every(
        (line) => line.before === undefined || line[hasLeft ? "right" : "left"] !== undefined,
      );
      if (!before || !isNew || around === stored || (present && needed.has(present))) return present;
      // The side without this line has merged or split cells across it.
      if (!around || !isKept(around)) return present === stored ? undefined : present;
      if (present) covered.add(present);
      return around;
    }),
  );
  // A cell that both sides want to cover with another gives way only if it has a place elsewhere.
  const placed = countSlots(merged);
  merged.forEach((line, row) =>
    line.forEach((chosen = "", col) => {
      const id = other[row]?.[col];
      if (!id || !isKept(id) || placed.has(id) || covered.has(id) || (placed.get(chosen) ?? 0) < 2) return;
      line[col] = id;
      placed.set(chosen, (placed.get(chosen) ?? 0) - 1).set(id, 1);
    }),
  );

  const ids = toRectangles(merged);
  const common = new Set(theirs.flat());
  const wanted = new Set([...own.flat(), ...other.flat(), ...mine.flat().filter((id) => common.has(id))]);
  const missing = [...wanted].filter((id) => id && isKept(id) && !placed.has(id) && !covered.has(id));
  while (missing.length > 0) ids.push(columns.map(() => missing.shift()));
  return ids;
}

/**
 * One valid table out of two that were made of the same one. What only one side changed is as that side has it. A row or
 * column that one side deleted goes, also with cells that the other has put through it, and a merged cell grows over new
 * ones. Where the two merged the same cells with others, cells stand alone rather than take text away. `before` may be
 * unknown; then nothing counts as removed. The cells in `needed` stay in any case, and one that only one side has holds
 * nothing up when it is known to be `blank`. Null when one of them has no valid grid, or when both together would claim too
 * large a one.
 */
export function mergeTables(
  before: TableFields | null,
  left: TableFields,
  right: TableFields,
  createCell: () => string,
  needed: ReadonlySet<string> = new Set(),
  blank: ReadonlySet<string> = new Set(),
): TableFields | null {
  const [mine, theirs] = [readIdGrid(left), readIdGrid(right)];
  if (!mine || !theirs) return null;
  const old = before && readIdGrid(before);
  const [oldCounts, leftCounts, rightCounts] = [countSlots(old ?? []), countSlots(mine), countSlots(theirs)];

  // A cell that has grown may have taken over the text of others, also when it had to shrink again: see the end.
  const hasShrunk = (table: TableFields | null, id: string) => table?.[`${id}_rowSpan`] === 1;
  const hasGrownIn = (side: TableFields, id: string, count = 0) =>
    count > (oldCounts.get(id) ?? 0) || (count > 0 && hasShrunk(side, id) && !hasShrunk(before, id));
  const hasGrown = (id: string) =>
    hasGrownIn(left, id, leftCounts.get(id)) || hasGrownIn(right, id, rightCounts.get(id));
  const isKept = (id: string | undefined) =>
    id !== undefined &&
    ((leftCounts.has(id) && rightCounts.has(id)) || (hasGrown(id) && !blank.has(id)) || needed.has(id));
  // Where only one side has changed the shape, the result has exactly that one.
  const isOnlyLeft = needed.size === 0 && isEqual(theirs, old);
  const isOnlyRight = needed.size === 0 && isEqual(mine, old);
  const mergeLines = (stored: IdGrid | null, own: IdGrid, other: IdGrid) => {
    const startsNeeded = (ids: IdGrid, at = -1) => ids[at]?.some((id) => needed.has(id) && !ids[at - 1]?.includes(id));
    return alignLines(stored ?? own, own, other).filter((line) => {
      if (isOnlyLeft || isOnlyRight) return (isOnlyLeft ? line.left : line.right) !== undefined;
      const isRemoved = stored && line.before !== undefined && (line.left === undefined || line.right === undefined);
      return !isRemoved || startsNeeded(own, line.left) || startsNeeded(other, line.right);
    });
  };

  const rows = mergeLines(old, mine, theirs);
  const columns = mergeLines(old && transpose(old), transpose(mine), transpose(theirs));
  if (rows.length === 0 || columns.length === 0) return left;
  const cellCount = new Set([...left.children, ...right.children]).size;
  // One may have made it long and the other wide.
  if (claimsTooManyCells(rows.length, columns.length, cellCount)) return null;

  const ids = isOnlyLeft ? mine : isOnlyRight ? theirs : mergeSlots(rows, columns, old, mine, theirs, isKept, needed);
  const complete = ids.map((line) => line.map((id) => id ?? createCell()));
  const colsWidth = mergeWidths(columns, before?.colsWidth, left.colsWidth, right.colsWidth);
  const table = withGrid({ ...left, ...(colsWidth && { colsWidth }) }, complete);
  // A span of one says nothing about the shape, but tells the next merge that this cell holds more than its own text.
  for (const [id, count] of countSlots(complete)) {
    if (count === 1 && oldCounts.has(id) && hasGrown(id))
      Object.assign(table, { [`${id}_rowSpan`]: 1, [`${id}_colSpan`]: 1 });
  }
  return table;
}

/** The cell that has taken the place of another, as by a merge. Nothing when its row or column was deleted. */
export function findCoveringCell(before: TableFields, after: TableFields, cellId: string): string | undefined {
  const [old, now] = [readIdGrid(before), readIdGrid(after)];
  const row = old?.findIndex((line) => line.includes(cellId)) ?? -1;
  const col = old?.[row]?.indexOf(cellId) ?? -1;
  if (!old || !now || row < 0) return undefined;
  const id = now[findPartners(old, now)[row] ?? -1]?.[findPartners(transpose(old), transpose(now))[col] ?? -1];
  return id === cellId ? undefined : id;
}
