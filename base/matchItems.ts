import { diffArrays } from "diff";

/** Beyond so many differences the package's comparison takes seconds. */
const MAX_EDITS = 400;

type Pair = [place: number, other: number];

/** The longest increasing subsequence, by patience sorting. The pairs come in the order of their first places. */
function keepAscending(pairs: Pair[]): Pair[] {
  /** By length, the last pair of the subsequence of that length that ends lowest. */
  const ends: number[] = [];
  const previous: number[] = [];
  const otherOf = (index = -1) => pairs[index]?.[1] ?? -1;
  pairs.forEach((_, index) => {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (otherOf(ends[middle]) < otherOf(index)) low = middle + 1;
      else high = middle;
    }
    previous[index] = ends[low - 1] ?? -1;
    ends[low] = index;
  });
  const kept: Pair[] = [];
  for (let index = ends.at(-1) ?? -1; index >= 0; index = previous[index] ?? -1) kept.push(pairs[index] ?? [0, 0]);
  return kept.reverse();
}

function findSingleItems(items: number[]): Map<number, number> {
  const places = new Map<number, number>();
  items.forEach((item, index) => places.set(item, places.has(item) ? -1 : index));
  return places;
}

/**
 * Finds the longest common subsequence of two lists. Where they differ too much for that, what is in each only once shows the
 * way, as in a patience diff.
 * @returns For each item its place in the other list, or -1.
 */
export function matchItems(before: string[], after: string[]): number[] {
  const ids = new Map<string, number>();
  // Numbers are compared in no time.
  const [older = [], newer = []] = [before, after].map((items) =>
    items.map((item) => ids.get(item) ?? (ids.set(item, ids.size), ids.size - 1)),
  );
  const places = older.map(() => -1);
  const match = (start: number, end: number, otherStart: number, otherEnd: number) => {
    while (start < end && otherStart < otherEnd && older[start] === newer[otherStart]) places[start++] = otherStart++;
    while (start < end && otherStart < otherEnd && older[end - 1] === newer[otherEnd - 1]) places[--end] = --otherEnd;
    if (start === end || otherStart === otherEnd) return;
    const [items, others] = [older.slice(start, end), newer.slice(otherStart, otherEnd)];
    let [from, otherFrom] = [start, otherStart];
    const parts = diffArrays(items, others, { maxEditLength: MAX_EDITS });
    if (parts) {
      for (const { count, added, removed } of parts) {
        if (!added && !removed) for (let index = 0; index < count; index++) places[from + index] = otherFrom + index;
        if (!added) from += count;
        if (!removed) otherFrom += count;
      }
      return;
    }
    const single = findSingleItems(others);
    const pairs = [...findSingleItems(items)].map(([item, place]): Pair => [place, single.get(item) ?? -1]);
    for (const [place, other] of keepAscending(pairs.filter((pair) => Math.min(...pair) >= 0))) {
      match(from, start + place, otherFrom, otherStart + other);
      places[start + place] = otherStart + other;
      [from, otherFrom] = [start + place + 1, otherStart + other + 1];
    }
    if (from > start) match(from, end, otherFrom, otherEnd);
  };
  match(0, older.length, 0, newer.length);
  return places;
}
