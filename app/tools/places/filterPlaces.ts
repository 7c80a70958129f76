import { toPattern } from "../../store/notes/matchTitles.ts";

/** The places whose name holds the text, each with all below it, in tree order. */
export function filterPlaces<Place extends { name: string; children?: Place[] }>(
  places: readonly Place[],
  search: string,
): readonly Place[] {
  const wanted = toPattern([search.trim()]);
  const filter = (all: readonly Place[]): readonly Place[] =>
    all.flatMap((place) => (wanted.test(place.name) ? [place] : filter(place.children ?? [])));
  return filter(places);
}
