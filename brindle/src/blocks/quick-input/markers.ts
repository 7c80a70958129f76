/** Where the pair of markers opens that the text ends with; -1 when there is none, or nothing between the two. */
export function findOpeningMarker(text: string, marker: string): number {
  const latest = text.length - 2 * marker.length;
  if (latest <= 0 || !text.endsWith(marker)) return -1;
  const start = text.lastIndexOf(marker, latest);
  // "**a*" is on its way to bold, and "***a**" to bold italic.
  return start === latest || text[start - 1] === marker[0] ? -1 : start;
}
