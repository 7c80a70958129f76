/** Lower is better: how far apart the query's letters stand, then how late they begin. Nothing if one is missing. */
function distance(candidate: string, query: string): number | undefined {
  const whole = candidate.indexOf(query);
  if (whole >= 0) return whole / (candidate.length + 1);
  const start = candidate.indexOf(query.charAt(0));
  let end = 0;
  for (const letter of query) {
    end = candidate.indexOf(letter, end) + 1;
    if (end === 0) return undefined;
  }
  return end - start - query.length + start / (candidate.length + 1);
}

/** The items whose text holds the query's letters in their order, in any case, the best match first. */
export function fuzzyFilter<Item>(items: readonly Item[], query: string, textOf: (item: Item) => string): Item[] {
  return items
    .flatMap((item) => {
      const rank = distance(textOf(item).toLowerCase(), query.toLowerCase());
      return rank === undefined ? [] : [{ item, rank }];
    })
    .sort((a, b) => a.rank - b.rank)
    .map(({ item }) => item);
}
