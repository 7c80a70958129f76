import { escapeRegExp, memoize, uniq } from "es-toolkit";

/** A stretch of text in 16-bit units; the end is exclusive. */
export interface TextSpan {
  start: number;
  end: number;
}

/** Made once for the thousands of lines in which a search looks. */
const toNeedle = memoize((search: string): RegExp => {
  const forms = uniq([search, search.normalize("NFC"), search.normalize("NFD")].map(foldCase));
  // Text that was copied in Safari has non-breaking blanks, which look the same. Who replaces blanks alone keeps those.
  const blank = search.trim() ? "[ \u00a0]" : " ";
  return new RegExp(forms.map(escapeRegExp).join("|").replaceAll(" ", blank), "g");
});

/**
 * Where `search` occurs in `text`, ignoring case, from left to right and without overlap. A letter and its accent may be
 * one character in one of them, and two in the other: then a match isn't as long as `search`.
 */
export function findMatches(text: string, search: string): TextSpan[] {
  if (!search) return [];
  return Array.from(foldCase(text).matchAll(toNeedle(search)), ({ 0: match, index }) => ({
    start: index,
    end: index + match.length,
  }));
}

/**
 * Lower case at unchanged offsets. "İ" is the one letter that grows in lower case, and sigma the one whose lower case
 * depends on its neighbours.
 */
function foldCase(text: string): string {
  return text.replaceAll("İ", "i").toLowerCase().replaceAll("ς", "σ");
}
