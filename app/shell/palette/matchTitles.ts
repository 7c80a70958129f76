import { matchSorter, type RankedItem } from "match-sorter";

function wordsOf(query: string): string[] {
  return query.split(" ").filter(Boolean);
}

/** The first items of the sorted list, for which it needn't be sorted as a whole. */
function findFirst<Item>(items: readonly Item[], count: number, compare: (a: Item, b: Item) => number): Item[] {
  let found: Item[] = [];
  let last: Item | undefined;
  for (const item of items) {
    if (last && compare(item, last) >= 0) continue;
    found.push(item);
    if (found.length < 2 * count) continue;
    found = found.sort(compare).slice(0, count);
    last = found.at(-1);
  }
  return found.sort(compare).slice(0, count);
}

/**
 * The first notes whose titles match every word, in the order of their match with the first. Of equal ones those come
 * first that are the whole query, or begin with it: "Meeting 3" is not "Meeting 13".
 */
export function filterByTitle<Note extends { title: string }>(
  notes: readonly Note[],
  query: string,
  count: number,
): Note[] {
  const words = wordsOf(query);
  const whole = words.join(" ").toLowerCase();
  const distance = (title: string) => (title.toLowerCase().startsWith(whole) ? title.length - whole.length : Infinity);
  // Two that don't begin with the query are infinitely far from it: their difference is no number, and decides nothing.
  const compare = ({ rank: rankA, item: a }: RankedItem<Note>, { rank: rankB, item: b }: RankedItem<Note>) =>
    rankB - rankA || distance(a.title) - distance(b.title) || a.title.localeCompare(b.title);
  return words
    .reduceRight(
      (left, word, at) =>
        matchSorter(left, word, {
          keys: ["title"],
          sorter: (found) => (at === 0 ? findFirst(found, count, compare) : found),
        }),
      notes,
    )
    .slice(0, count);
}

/** The title in pieces, of which every second one is a word of the query. */
export function splitAtMatches(title: string, query: string): string[] {
  const words = wordsOf(query).map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  return words.length > 0 ? title.split(new RegExp(`(${words.join("|")})`, "i")) : [title];
}
