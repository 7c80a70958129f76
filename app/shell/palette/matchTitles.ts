import { matchSorter } from "match-sorter";

function wordsOf(query: string): string[] {
  return query.split(" ").filter(Boolean);
}

/**
 * The notes whose titles match every word, in the order of their match with the first. Of equal ones those come first that
 * are the whole query, or begin with it: "Meeting 3" is not "Meeting 13".
 */
export function filterByTitle<Note extends { title: string }>(notes: readonly Note[], query: string): readonly Note[] {
  const whole = wordsOf(query).join(" ").toLowerCase();
  const distance = (title: string) => (title.toLowerCase().startsWith(whole) ? title.length - whole.length : Infinity);
  return wordsOf(query).reduceRight(
    (left, word) =>
      matchSorter(left, word, {
        keys: ["title"],
        baseSort: ({ item: a }, { item: b }) => {
          const [toA, toB] = [distance(a.title), distance(b.title)];
          return toA === toB ? a.title.localeCompare(b.title) : toA - toB;
        },
      }),
    notes,
  );
}

/** The title in pieces, of which every second one is a word of the query. */
export function splitAtMatches(title: string, query: string): string[] {
  const words = wordsOf(query).map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  return words.length > 0 ? title.split(new RegExp(`(${words.join("|")})`, "i")) : [title];
}
