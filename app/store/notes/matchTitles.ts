import { escapeRegExp, memoize, range } from "es-toolkit";
import { matchSorter, type RankedItem } from "match-sorter";

/** With and without accents, and those that are as wide as a Chinese sign. */
const LETTERS = [...range(0x20, 0x250), ...range(0x1e00, 0x1f00), ...range(0xff01, 0xff5f)].map((code) =>
  String.fromCharCode(code),
);

/** At the end of a query: who knows a Markdown note by its file may type the ending. */
export const FILE_ENDING = /(?<=.)\.(md?)?$/i;

export function toUsualWidth(text: string): string {
  return text.replace(/[\u3000\uff01-\uff5e]/g, (wide) => wide.normalize("NFKC"));
}

/** The query's words, in letters of the usual width. */
export function wordsOf(query: string): string[] {
  return toUsualWidth(query).split(" ").filter(Boolean);
}

const formsOf = memoize((letter: string): string => {
  const { EQUAL } = matchSorter.rankings;
  const forms = matchSorter(LETTERS, letter, { keys: [(form) => form.normalize("NFKC")], threshold: EQUAL });
  return forms.length > 0 ? `[${escapeRegExp(forms.join(""))}]` : escapeRegExp(letter);
});

const sourceOf = (word: string) => Array.from(word, formsOf).join("");

/**
 * Finds any of the words, whatever the case, accents and width of their letters. That is as `filterByTitle` compares, but
 * quick enough for the texts of all notes.
 */
export function toPattern(words: readonly string[]): RegExp {
  return new RegExp(`(${words.map(sourceOf).join("|")})`, "i");
}

/** Finds them one after the other at the start of a text, as `toPattern` finds one. */
export function toStartPattern(words: readonly string[]): RegExp {
  return new RegExp(`^${words.map(sourceOf).join(" +")}`, "i");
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
 * @param notes Their titles are in letters of the usual width.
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
  const words = wordsOf(query);
  return words.length > 0 ? title.split(toPattern(words)) : [title];
}
