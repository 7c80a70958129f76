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
  return (/^\s|\s$/.test(held) && !SPACED_MARKERS.has(marker)) || isSignOfText(text, start, marker) ? -1 : start;
}

/** Products, names and prices: "2*x + 3*y", "my__long__name", "$5-$10", "$5或$10", "US$5 or US$10". */
function isSignOfText(text: string, start: number, marker: string): boolean {
  const [before, held] = [text.slice(0, start), text.slice(start + 1)];
  if (marker === "*" || marker === "__") return /[a-z\d]$/i.test(before);
  // No formula ends like the text between two prices.
  return marker === "$" && /^\d/.test(held) && (/[a-z]$/i.test(before) || /[^\w)\]}|!'%]\$$/.test(held));
}
