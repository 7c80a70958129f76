/** The places whose name holds the text, each with all below it, in tree order. */
export function filterPlaces<Place extends { name: string; children?: Place[] }>(
  places: readonly Place[],
  search: string,
): readonly Place[] {
  const wanted = search.trim().toLowerCase();
  return places.flatMap((place) =>
    place.name.toLowerCase().includes(wanted) ? [place] : filterPlaces(place.children ?? [], wanted),
  );
}
