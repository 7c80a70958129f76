import { matchSorter } from "match-sorter";

function wordsOf(query: string): string[] {
  return query.split(" ").filter(Boolean);
}

/** The notes whose titles match every word, in the order of their match with the first. */
export function filterByTitle<Note extends { title: string }>(notes: readonly Note[], query: string): readonly Note[] {
  return wordsOf(query).reduceRight((left, word) => matchSorter(left, word, { keys: ["title"] }), notes);
}

/** The title in pieces, of which every second one is a word of the query. */
export function splitAtMatches(title: string, query: string): string[] {
  const words = wordsOf(query).map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  return words.length > 0 ? title.split(new RegExp(`(${words.join("|")})`, "i")) : [title];
}
