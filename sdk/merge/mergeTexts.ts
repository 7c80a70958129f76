import { range, sumBy } from "es-toolkit";
import { matchItems } from "../../base/index.ts";
import { alignMoves, findChangedLines, findRewrittenLines, type Lines } from "./alignMoves.ts";
import { withoutTick } from "./lineMark.ts";
import { isSameLine, matchLines } from "./matchLines.ts";
import { mergeMarkdownTables, withCommonTables } from "./mergeMarkdownTables.ts";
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

/** The tags of a line whose elements begin or end in others, as they do in the wrapped lines of a mail. */
function findOpenTags(line: string): string {
  const open: string[] = [];
  for (const [tag] of line.toLowerCase().matchAll(/<(?!(?:br|hr|img|input)\b)\/?[a-z]\w*(?=[\s/>])/g)) {
    if (tag.startsWith("</") && open.at(-1) === tag.replace("/", "")) open.pop();
    else open.push(tag);
  }
  return open.join("");
}

/** Whether what two have made of a line can stand for each other. If not, it is merged together with those around it. */
function isExchangeable(old: string, theirLine: string, myLine: string): boolean {
  if (theirLine === myLine || findOpenTags(theirLine) === findOpenTags(myLine)) return true;
  return [theirLine, myLine].every((line) => isSameLine(line, old));
}

/**
 * A three-way merge, as in diff3, by the lines that both sides still have. What only one has changed is taken as it is, and
 * what both have changed is put together word by word.
 */
function mergeLines(before: string[], theirs: Lines, mine: Lines): string {
  const all = before.join("");
  const hasLost = { theirs: findLostWords(all, theirs.lines.join("")), mine: findLostWords(all, mine.lines.join("")) };

  const merge = (old: string, theirText: string, myText: string): string => {
    if (theirText === old || theirText === myText) return myText;
    if (myText === old) return theirText;
    return mergeWords(old, theirText, myText, hasLost);
  };

  const parts: string[] = [];
  let [start, theirStart, myStart] = [0, 0, 0];
  const isKept = ({ lines, places }: Lines, line: number) => lines[places[line] ?? -1] === before[line];
  const mergeUpTo = (end: number, theirEnd: number, myEnd: number) => {
    const [theirKept, myKept] = [theirs, mine].map((side) => range(start, end).filter((line) => isKept(side, line)));
    // Ann deletes "- tea", Ben "- milk" below it: both are gone, and no line is put together from their words.
    if (theirKept?.length === theirEnd - theirStart && myKept?.length === myEnd - myStart) {
      parts.push(...theirKept.filter((line) => isKept(mine, line)).map((line) => before[line] ?? ""));
    } else {
      const [old, theirText, myText] = [
        before.slice(start, end),
        theirs.lines.slice(theirStart, theirEnd),
        mine.lines.slice(myStart, myEnd),
      ].map((lines) => lines.join("")) as [string, string, string];
      parts.push(merge(old, theirText, myText));
    }
    [start, theirStart, myStart] = [end, theirEnd, myEnd];
  };
  before.forEach((line, index) => {
    const [theirPlace = -1, myPlace = -1] = [theirs.places[index], mine.places[index]];
    if (theirPlace < 0 || myPlace < 0) return;
    if (!isExchangeable(line, theirs.lines[theirPlace] ?? "", mine.lines[myPlace] ?? "")) return;
    mergeUpTo(index, theirPlace, myPlace);
    mergeUpTo(index + 1, theirPlace + 1, myPlace + 1);
  });
  mergeUpTo(before.length, theirs.lines.length, mine.lines.length);
  return parts.join("");
}

function mergeAll(...texts: [before: string, theirs: string, mine: string]): string {
  if (texts[1] === texts[0] || texts[1] === texts[2]) return texts[2];
  if (texts[2] === texts[0]) return texts[1];
  const [before = [], theirs = [], mine = []] = texts.map((text) => text.split(LINE_STARTS));
  const [known, theirLines, myLines] = alignMoves(before, theirs, mine);
  const align = ({ lines, places }: Lines): Lines => {
    const changed = findChangedLines(known, { lines, places });
    return { lines, places: findRewrittenLines(known, { lines, places: changed }) };
  };
  return mergeLines(known, align(theirLines), align(myLines));
}

function findTextEnd(text: string): number {
  let end = text.length;
  while (text[end - 1] === "\n") end--;
  return end;
}

/** A table's row stays whole, or its cells would come into other columns. */
const isRow = (line: string) => /<t[dh]\b/i.test(line);

/** Also within the paragraphs of a letter. A line break may end an element as well, and begins no line then. */
const splitShortLines = (text: string): string[] =>
  text.split(LINE_STARTS).flatMap((line) => (isRow(line) ? line : line.split(/(?=<br\b[^<>]*>(?!\s*(?:<\/|$)))/i)));

/** Whether two lines, by the places of their common words, have words of their own at one place. */
function areAtOdds(places: [word: number, other: number][]): boolean {
  return places.some(([word, other], index) => {
    const [last, lastOther] = places[index - 1] ?? [word, other];
    return word > last + 1 && other > lastOther + 1;
  });
}

/** The lines of both, and the common words of those that are most of a line on either side. */
function findCommonText(theirs: string, mine: string): string {
  const [theirLines, myLines] = [splitShortLines(theirs), splitShortLines(mine)];
  const linePlaces = matchLines(theirLines, myLines);
  const known = new Set(linePlaces);
  const changed = theirLines.map((line, index) => (linePlaces[index] === -1 ? readWords(withoutTick(line)) : []));
  let length = 0;
  const written = myLines.flatMap((text, place) => {
    const words = known.has(place) ? [] : readWords(text).slice(0, -1);
    const line = { start: length, end: (length += words.length) };
    return words.map((word) => ({ text: word.text, line }));
  });
  const matches = matchItems(
    changed.flatMap((words) => words.slice(0, -1).map(({ text }) => text)),
    written.map(({ text }) => text),
  );
  let start = 0;
  const common = theirLines.map((line, index) => {
    const words = changed[index] ?? [];
    const end = words.pop();
    if (!end) return withoutTick(line);
    const [first] = words;
    const places = matches.slice(start, start + words.length);
    const found = places.map((place) => written[place]?.line);
    const runs = found.filter((myLine, word) => myLine && places[word] !== (places[word - 1] ?? NaN) + 1).length;
    start += words.length;
    const kept = words.filter((_, word) => found[word]);
    const foundLines = [...new Set(found)].filter((myLine) => myLine !== undefined);
    const myLength = sumBy(foundLines, (myLine) => myLine.end - myLine.start);
    if (kept.length * 2 <= Math.min(words.length, myLength) || !first) return "";
    // A long text has most words of a short one, too, and in Chinese most signs: but not side by side.
    if (kept.length * 2 <= Math.max(words.length, myLength) && runs * 2 > kept.length) return "";
    // Lines that are merely alike would be mixed, or one that has words of several be lost.
    if (foundLines.length > 1 && runs > 1) return "";
    const pairs = [...places.entries()].filter(([, place]) => place >= 0);
    const [myStart = 0, myEnd = 0] = [foundLines[0]?.start, foundLines.at(-1)?.end];
    if (!isRow(line) && areAtOdds([[-1, myStart - 1], ...pairs, [words.length, myEnd]])) return "";
    return writeWords([...kept.map((word, at) => (at ? word : { ...word, gap: first.gap, mark: first.mark })), end]);
  });
  // Its first line may come after others there.
  return common.join("").replace(/^\n+/, "");
}

/**
 * Puts together what two have made of the same Markdown or HTML, without losing or doubling a word that either has
 * written: what one has changed and the other deleted stays, and where both have written, one text follows the other.
 * First come tables (`mergeMarkdownTables`), then lines (`alignMoves`), then the words of changed lines (`mergeWords`).
 * @param before What both were made from. When nobody knows any more, it is what they have in common.
 */
export function mergeTexts(before: string | undefined, theirs: string, mine: string): string {
  if (before === undefined)
    return mergeTexts(findCommonText(...withCommonTables([theirs, mine], findCommonText)), theirs, mine);
  if (theirs === before || theirs === mine) return mine;
  if (mine === before) return theirs;
  const texts = [before, theirs, mine];
  const [start = "", theirStart, myStart] = texts.map((text) => PAGE_START.exec(text)?.[0]);
  if (theirStart && myStart) {
    // The first edit of a page adds styles to its head, beside which all of the page would seem to be new.
    const bodies = texts.map((text) => text.replace(PAGE_START, "").replace(PAGE_END, ""));
    const [base = "", theirBody = "", myBody = ""] = bodies;
    return mergeAll(start, theirStart, myStart) + mergeAll(base, theirBody, myBody) + (PAGE_END.exec(mine)?.[0] ?? "");
  }
  // The first line has to be the same when another comes before it.
  const ends = texts.map(findTextEnd);
  const [base = "", theirText = "", myText = ""] = texts.map((text, index) => `\n${text.slice(0, ends[index])}`);
  const [end, theirEnd, myEnd] = texts.map((text, index) => text.slice(ends[index]));
  const mergeCell = (...cells: [string | undefined, string, string]) => mergeTexts(...cells).replaceAll("\n", " ");
  const merged = mergeAll(...mergeMarkdownTables([base, theirText, myText], mergeCell));
  return merged.replace(/^\n/, "") + (myEnd === end ? theirEnd : myEnd);
}
