import { once, sumBy } from "es-toolkit";
import { UNSPACED_SCRIPTS } from "../../base/index.ts";
import { isLineMark, LINE_MARK } from "./lineMark.ts";

export const UNSPACED = `[${UNSPACED_SCRIPTS}]`;
/** Repeated parts have an end, since the search keeps a way back for each: millions would take more than there is room for. */
const LETTERS = String.raw`(?:(?!${UNSPACED})[\p{L}\p{M}\p{N}_]){1,1000}`;

/**
 * Signs within a word or number belong to it. Other signs, and scripts without spaces, go by the character. A picture or
 * file of a Markdown note is one word, or two of them could share an address. A tag ends before the next "<": in code, where
 * nothing closes it, each search for its end would go through all of the text.
 */
const TOKENS = new RegExp(
  String.raw`${LINE_MARK}|\s+|(?:!\[[^[\]\n]*\]\(|\[[^[\]\n]*\]\(index_files/)[^()\n]*\)|<[a-z/!][^"'<>]*(?:(?:"[^"<]*"|'[^'<]*')[^"'<>]*){0,1000}>|&#?\w+;|${LETTERS}(?:[.,:'’/@+-]+${LETTERS}){0,1000}|[^]\p{M}*`,
  "giu",
);
/** In code, "<" and ">" may have anything between them. */
const TAG_END = String.raw`(?:\s*/?>|\s[^>]*=)`;
const LINE_TAGS = "p|div|[uod]l|li|d[dt]|table|t(?:head|body|foot|[rdh])|h[1-6]|blockquote|pre|br";
const LOOK_TAGS = "[abiusq]|em|strong|span|font|code|su[bp]|mark|small|big|del|ins|strike|kbd";
const GAP = new RegExp(`^(?:\\s|&nbsp;|</?(?:${LINE_TAGS})${TAG_END})`, "i");
const LOOK = new RegExp(`^</?(?:${LOOK_TAGS})${TAG_END}`, "i");
const UNSPACED_START = new RegExp(`^${UNSPACED}`, "u");

/** In one place. Each takes some microseconds, while the window or the sync waits. */
const MOST_WORDS = 300_000;
/** Of the tags around a word, which are written anew for each line. */
const MOST_LOOK_LETTERS = 10_000;
/** More than any page may have. */
const MOST_LETTERS = 20_000_000;

/** A word, a sign or a picture, with what is around it. */
export interface Word {
  text: string;
  /** What stands before it: blanks, line breaks, and the tags that begin or end a line. */
  gap: string;
  /** What makes its line a quote or a list's item, if it is the first word there. */
  mark: string;
  /** The opening tags that give it its look, the outermost first. */
  look: string[];
}

export const isWord = (text = ""): boolean => /^[\p{L}\p{N}_]/u.test(text);

export const isBreak = (gap = ""): boolean => /[\n<]/.test(gap);

/** Whether its script parts words by spaces, if it is a word. */
export const isSpaced = (text: string): boolean => !UNSPACED_START.test(text);

const nameOf = (tag = "") => /\w+/.exec(tag)?.[0].toLowerCase();

/**
 * Takes Markdown or HTML apart. The last word is empty, and has what stands at the end before it.
 * @throws Error for more words than can be compared in a few seconds.
 */
export function readWords(text: string): Word[] {
  const tokens = text.match(TOKENS) ?? [];
  if (tokens.length > MOST_WORDS) throw new Error("too many words to compare");
  const open: number[] = [];
  let lookLetters = 0;
  // A tag that begins in one line and ends in another belongs to neither line's words.
  const paired = new Set<number>();
  tokens.forEach((token, index) => {
    if (!LOOK.test(token)) return;
    const opening = open.at(-1) ?? -1;
    if (!token.startsWith("</")) {
      if (lookLetters + token.length > MOST_LOOK_LETTERS) return;
      open.push(index);
      lookLetters += token.length;
    } else if (nameOf(tokens[opening]) === nameOf(token)) {
      open.pop();
      lookLetters -= tokens[opening]?.length ?? 0;
      paired.add(opening).add(index);
    }
  });
  const words: Word[] = [];
  let [gap, mark] = ["", ""];
  let look: string[] = [];
  let end = 0;
  tokens.forEach((token, index) => {
    const start = end;
    end += token.length;
    if (paired.has(index)) look = token.startsWith("</") ? look.slice(0, -1) : [...look, token];
    else if (isLineMark(text, start)) {
      const indentStart = gap.search(/(?<![ \t])[ \t]*$/);
      [gap, mark] = [gap.slice(0, indentStart) + mark, gap.slice(indentStart) + token];
    }
    // An item without a word.
    else if (GAP.test(token) || LOOK.test(token)) [gap, mark] = [gap + mark + token, ""];
    else {
      words.push({ text: token, gap, mark, look });
      gap = mark = "";
    }
  });
  return [...words, { text: "", gap: gap + mark, mark: "", look: [] }];
}

export function writeWords(words: Word[]): string {
  const parts: string[] = [];
  let open: string[] = [];
  let letters = 0;
  for (const { text, gap, mark, look } of words) {
    let shared = 0;
    while (!isBreak(gap) && shared < open.length && open[shared] === look[shared]) shared++;
    const closing = open.slice(shared).map((tag) => `</${nameOf(tag)}>`);
    parts.push(...closing.reverse(), gap, mark, ...look.slice(shared), text);
    open = look;
    letters += text.length + gap.length + sumBy(look, (tag) => tag.length);
    if (letters > MOST_LETTERS) throw new Error("too much formatting to write");
  }
  return parts.join("");
}

/** Tells which words a text has less often than the one before. */
export function findLostWords(before: string, after: string): (word: string) => boolean {
  const countLost = once(() => {
    const counts = new Map<string, number>();
    for (const word of before.match(TOKENS) ?? []) counts.set(word, (counts.get(word) ?? 0) + 1);
    for (const word of after.match(TOKENS) ?? []) counts.set(word, (counts.get(word) ?? 0) - 1);
    return counts;
  });
  return (word) => (countLost().get(word) ?? 0) > 0;
}
