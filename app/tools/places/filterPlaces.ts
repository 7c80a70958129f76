import { toPattern } from "../../store/notes/matchTitles.ts";

/** The places whose name holds the text, each with all below it, in tree order. */
export function filterPlaces<Place extends { name: string; children?: Place[] }>(
  places: readonly Place[],
  search: string,
): readonly Place[] {
  const wanted = search.trim();
  const pattern = toPattern([wanted]);
  const lowerCase = wanted.toLowerCase();
  // The pattern knows accents, but not the upper and lower case of every script.
  const isWanted = (name: string) => pattern.test(name) || name.toLowerCase().includes(lowerCase);
  const filter = (all: readonly Place[]): readonly Place[] =>
    all.flatMap((place) => (isWanted(place.name) ? [place] : filter(place.children ?? [])));
  return filter(places);
}
