/**
 * What becomes of a link whose label is typed anew. An address leads to itself, and other words lead where the old ones
 * did. At the end of a line, where nothing shows how far the label goes, a link ends behind as many words as it had, once
 * they are many more.
 */
import type { RichTextDocument, TextSpan } from "../../text/RichTextDocument.ts";
import { splitWords } from "../../text/splitWords.ts";
import { withStyle } from "../../text/textStyles.ts";
import { findLinkInSentence, findLinkInText } from "./linkAddress.ts";

/** A link as it was before its label changed. */
export interface OldLink {
  link: unknown;
  /** Of a label that is an address itself. */
  scheme: string | undefined;
  wordCount: number;
}

/** So much longer a new label may be than the old one. */
const MORE_WORDS = 3;

/** What a sign joins to the word before it, as in "follow-up" and "10:30". */
const JOINED_WORDS = /^(?:[!-/:-@_]+[\p{L}\p{N}]+)+/u;

const findWords = (text: string) => splitWords(text).filter(({ isWordLike }) => isWordLike);

/** What an address lacks to be a link: nothing, "https://" or "mailto:". Undefined for other labels. */
function findScheme(label: string, link?: unknown): string | undefined {
  const scheme = typeof link === "string" && link.endsWith(label) ? link.slice(0, -label.length) : undefined;
  if (scheme !== undefined && /^([a-z]+:(\/\/)?)?$/i.test(scheme)) return scheme;
  if (findLinkInText(label)?.start !== 0 || /\s/.test(label)) return undefined;
  return /^https?:/.test(label) ? "" : "https://";
}

/** The label that the unit at the index is part of. */
function findLabel(text: RichTextDocument, index: number): TextSpan | undefined {
  const link = text.getAttributesAt(index)?.link;
  return link ? text.getAttributesRange("link", link).find(({ end }) => end > index) : undefined;
}

/** The link that text typed over a selection goes on with: none in place of an address, or of more than a link. */
export function findOldLink(text: RichTextDocument, start: number, end: number): OldLink | null {
  const span = findLabel(text, start);
  if (!span || end > span.end) return null;
  const label = text.toPlainText().slice(span.start, span.end);
  const link = text.getAttributesAt(start)?.link;
  const scheme = findScheme(label, link);
  const isAddressGone = scheme !== undefined && end - start === label.length;
  return isAddressGone ? null : { link, scheme, wordCount: findWords(label).length };
}

/** The text with its link put right after a change of the label at the caret. */
export function relink(text: RichTextDocument, caret: number, old: OldLink | null): RichTextDocument {
  const span = findLabel(text, caret - 1);
  if (!old || !span) return text;
  const { start, end } = span;
  const linkFirst = (length: number, link: unknown) =>
    withStyle(withStyle(text, start, start + length, "link", link), start + length, end, "link", false);

  const plain = text.toPlainText();
  const label = plain.slice(start, end);
  const typed = label.trimEnd();
  const scheme = /\s/.test(typed) ? undefined : (old.scheme ?? findScheme(typed));
  if (scheme !== undefined) {
    // Once a blank follows, the last sign is the sentence's.
    const found = typed === label ? null : findLinkInSentence(typed);
    const address = found?.start === 0 ? found.link : typed;
    return linkFirst(address.length, scheme + address);
  }
  const next = label.search(/\s+https?:/);
  if (next > 0) return linkFirst(next, old.link);
  const words = findWords(label);
  const last = words[old.wordCount - 1];
  const goesOn = words.length > old.wordCount + MORE_WORDS && findWords(plain.slice(caret)).length === 0;
  const wordEnd = last && goesOn ? last.index + last.segment.length : label.length;
  return linkFirst(wordEnd + (JOINED_WORDS.exec(label.slice(wordEnd))?.[0].length ?? 0), old.link);
}
