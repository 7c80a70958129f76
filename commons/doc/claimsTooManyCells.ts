/** So many slots may a table have whatever it holds, and so many more for each cell. */
const MOST_EMPTY_SLOTS = 10_000;
const SLOTS_PER_CELL = 50;
const MOST_SLOTS = 1_000_000;

/**
 * A table is laid out slot by slot, and a few bytes of spans can claim any size. One that has real cells may be long; a few
 * cells make no large one.
 */
export function claimsTooManyCells(rows: number, cols: number, cellCount: number): boolean {
  // Without columns there could be any number of rows.
  return Math.max(rows, 1) * Math.max(cols, 1) > Math.min(MOST_EMPTY_SLOTS + SLOTS_PER_CELL * cellCount, MOST_SLOTS);
}
