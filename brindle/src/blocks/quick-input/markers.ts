/** These two are only ever typed as markers. The others are also signs of ordinary text. */
const SPACED_MARKERS = new Set(["`", "$$"]);

/**
 * Where the pair of markers opens that the text ends with; -1 when there is none, or nothing between the two. White
 * space inside a marker shows that it is a sign of the text: "2 * 3 * 4", "$5 or $6".
 */
export function findOpeningMarker(text: string, marker: string): number {
  const latest = text.length - 2 * marker.length;
  if (latest <= 0 || !text.endsWith(marker)) return -1;
  const start = text.lastIndexOf(marker, latest);
  // "**a*" is on its way to bold, and "***a**" to bold italic.
  if (start < 0 || start === latest || text[start - 1] === marker[0]) return -1;
  const held = text.slice(start + marker.length, -marker.length);
  return (/^\s|\s$/.test(held) && !SPACED_MARKERS.has(marker)) || isCalculation(text, start, marker) ? -1 : start;
}

/** Prices and products without white space: "$5-$10", "US$5 or US$10", "2*3*4". */
function isCalculation(text: string, start: number, marker: string): boolean {
  const [before, held] = [text.slice(0, start), text.slice(start + 1)];
  if (!/^\d/.test(held)) return false;
  if (marker === "*") return /\d$/.test(before);
  return marker === "$" && (/[a-z]$/i.test(before) || /[-–—~/+,;:(]\$$/.test(held));
}
