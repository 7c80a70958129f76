/** A stretch of text in 16-bit units; the end is exclusive. */
export interface TextSpan {
  start: number;
  end: number;
}

/** Where `search` occurs in `text`, ignoring case, from left to right and without overlap. */
export function findMatches(text: string, search: string): TextSpan[] {
  if (!search) return [];
  const haystack = foldCase(text);
  const needle = foldCase(search);
  const matches: TextSpan[] = [];
  for (let start = haystack.indexOf(needle); start >= 0; start = haystack.indexOf(needle, start + needle.length)) {
    matches.push({ start, end: start + needle.length });
  }
  return matches;
}

/**
 * Lower case at unchanged offsets. "İ" is the one letter that grows in lower case, and sigma the one whose lower case
 * depends on its neighbours.
 */
function foldCase(text: string): string {
  return text.replaceAll("İ", "i").toLowerCase().replaceAll("ς", "σ");
}
