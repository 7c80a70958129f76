import { POINT, withoutAccents } from "./usualForm.ts";

const LEAD_LENGTH = 20;
const SNIPPET_LENGTH = 140;

/** Typed as it is on the keyboard, or set by a program. */
export const APOSTROPHE = /['’]/g;
/** What stands together with the letter before it, also the vowel "am" of Thai and of Lao. */
const REST_OF_LETTER = String.raw`(?:(?!\p{sc=Inherited})\p{M}|[ำຳ])*`;
const CUT_LETTER = new RegExp(`^${REST_OF_LETTER}`, "u");
const POINTED_LETTER = new RegExp(String.raw`([\p{sc=Arabic}\p{sc=Hebrew}\p{sc=Devanagari}])${POINT}*`, "gu");

/** Texts in which every hit stands between "<em>" and "</em>". Everything else is plain text, not markup. */
export interface Highlight {
  title?: string;
  text?: string;
}

/** Gives only those of the two that hold a hit, and of the text only the passage around the first one. */
export function highlight(title: string, text: string, terms: string[]): Highlight {
  const longestFirst = terms.map(withoutAccents).toSorted((a, b) => b.length - a.length);
  const literal = (term: string) =>
    term
      .replaceAll(/[\\^$.*+?()[\]{}|]/g, "\\$&")
      .replaceAll(APOSTROPHE, "['’]")
      .replaceAll(/ss|[ßẞ]/gi, "(?:ss|ß)")
      .replaceAll(POINTED_LETTER, `$1${POINT}*`);
  const hits = new RegExp(`(?:${longestFirst.map(literal).join("|")})${REST_OF_LETTER}`, "giu");
  const result: Highlight = {};
  if (withoutAccents(title).search(hits) >= 0) result.title = mark(title, hits);

  const firstHit = withoutAccents(text).search(hits);
  if (firstHit < 0) return result;
  let start = Math.max(0, firstHit - LEAD_LENGTH);
  if (start > 0) start += text.slice(start, firstHit).indexOf(" ") + 1;
  const passage = text.slice(start, firstHit + SNIPPET_LENGTH).replaceAll(/\p{Surrogate}/gu, "");
  return { ...result, text: start > 0 ? `…${mark(passage.replace(CUT_LETTER, ""), hits)}` : mark(passage, hits) };
}

function mark(original: string, hits: RegExp): string {
  // A note that itself speaks of <em> must not make marks: an invisible joiner breaks the tag.
  const text = original.replaceAll(/<(?=\/?em>)/g, "<\u2060");
  let marked = "";
  let position = 0;
  for (const { 0: hit, index } of withoutAccents(text).matchAll(hits)) {
    marked += `${text.slice(position, index)}<em>${text.slice(index, index + hit.length)}</em>`;
    position = index + hit.length;
  }
  return marked + text.slice(position);
}
