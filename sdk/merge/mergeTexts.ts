import { alignMoves, findChangedLines, type Lines } from "./alignMoves.ts";
import { matchItems } from "./matchItems.ts";
import { matchLines } from "./matchLines.ts";
import { mergeTables } from "./mergeTables.ts";
import { mergeWords } from "./mergeWords.ts";
import { findLostWords, readWords, writeWords } from "./readWords.ts";

/**
 * A line begins with its line break, and before or after a tag that begins or ends one on the screen. Empty lines belong to
 * the one below: in a comparison each could stand for any other.
 */
const LINE_STARTS =
  /(?<!\n)(?=\n)|(?<!\s)(?=<(?:p|div|li|tr|h[1-6]|pre|blockquote|table|[uo]l)\b)|(?<=<\/(?:p|div|li|tr|h[1-6]|pre|blockquote|table|[uo]l)>)/i;

const PAGE_START = /^\s*<(?:!doctype|html)\b[^]*?<body(?=[\s>])[^"'<>]*(?:(?:"[^"<]*"|'[^'<]*')[^"'<>]*){0,1000}>/i;
const PAGE_END = /(?<!\s)\s*<\/body>\s*<\/html>\s*$/i;

function mergeLines(before: string[], theirs: Lines, mine: Lines): string {
  const all = before.join("");
  const hasLost = { theirs: findLostWords(all, theirs.lines.join("")), mine: findLostWords(all, mine.lines.join("")) };

  const merge = (old: string, other: string, self: string): string => {
    if (other === old || other === self) return self;
    if (self === old) return other;
    return mergeWords(old, other, self, hasLost);
  };

  const parts: string[] = [];
  let [start, otherStart, ownStart] = [0, 0, 0];
  const mergeUpTo = (end: number, otherEnd: number, ownEnd: number) => {
    const [old, other, self] = [
      before.slice(start, end),
      theirs.lines.slice(otherStart, otherEnd),
      mine.lines.slice(ownStart, ownEnd),
    ].map((lines) => lines.join("")) as [string, string, string];
    parts.push(merge(old, other, self));
    [start, otherStart, ownStart] = [end, otherEnd, ownEnd];
  };
  before.forEach((_, index) => {
    const [place = -1, ownPlace = -1] = [theirs.places[index], mine.places[index]];
    if (place < 0 || ownPlace < 0) return;
    mergeUpTo(index, place, ownPlace);
    mergeUpTo(index + 1, place + 1, ownPlace + 1);
  });
  mergeUpTo(before.length, theirs.lines.length, mine.lines.length);
  return parts.join("");
}

function mergeAll(...texts: [before: string, theirs: string, mine: string]): string {
  if (texts[1] === texts[0] || texts[1] === texts[2]) return texts[2];
  if (texts[2] === texts[0]) return texts[1];
  const [before = [], theirs = [], mine = []] = texts.map((text) => text.split(LINE_STARTS));
  return mergeLines(...alignMoves(before, theirs, mine));
}

function findTextEnd(text: string): number {
  let end = text.length;
  while (text[end - 1] === "\n") end--;
  return end;
}

/** The lines of both and, of those that only one side has changed or each in its way, the words. */
function findCommonText(theirs: string, mine: string): string {
  const [others, lines] = [theirs.split(LINE_STARTS), mine.split(LINE_STARTS)];
  const places = matchLines(others, lines);
  const changed = findChangedLines(others, { lines, places });
  const common = others.map((line, index) => {
    if ((places[index] ?? -1) >= 0) return line;
    const words = readWords(line);
    const kept = matchItems(
      words.map(({ text }) => text),
      readWords(lines[changed[index] ?? -1] ?? "").map(({ text }) => text),
    );
    return (changed[index] ?? -1) < 0 ? "" : writeWords(words.filter((_, word) => (kept[word] ?? -1) >= 0));
  });
  return common.join("");
}

/**
 * Puts together what two have made of the same Markdown or HTML, without losing or doubling a word that either has
 * written: what one has changed and the other deleted stays, and where both have written, one text follows the other.
 * @param before What both were made from. When nobody knows any more, it is what they have in common.
 */
export function mergeTexts(before: string | undefined, theirs: string, mine: string): string {
  if (before === undefined) return mergeTexts(findCommonText(theirs, mine), theirs, mine);
  if (theirs === before || theirs === mine) return mine;
  if (mine === before) return theirs;
  const texts = [before, theirs, mine];
  const [start = "", otherStart, ownStart] = texts.map((text) => PAGE_START.exec(text)?.[0]);
  if (otherStart && ownStart) {
    // The first edit of a page adds styles to its head, beside which all of the page would seem to be new.
    const bodies = texts.map((text) => text.replace(PAGE_START, "").replace(PAGE_END, ""));
    const [base = "", others = "", own = ""] = bodies;
    return mergeAll(start, otherStart, ownStart) + mergeAll(base, others, own) + (PAGE_END.exec(mine)?.[0] ?? "");
  }
  // The first line has to be the same when another comes before it.
  const ends = texts.map(findTextEnd);
  const [base = "", others = "", own = ""] = texts.map((text, index) => `\n${text.slice(0, ends[index])}`);
  const [end, otherEnd, ownEnd] = texts.map((text, index) => text.slice(ends[index]));
  const mergeCell = (...cells: [string, string, string]) => mergeTexts(...cells).replaceAll("\n", " ");
  const merged = mergeAll(...mergeTables([base, others, own], mergeCell));
  return merged.replace(/^\n/, "") + (ownEnd === end ? otherEnd : ownEnd);
}
