import { diffArrays } from "diff";

/** Beyond so many differences a comparison takes seconds, and the whole stretch counts as rewritten. */
const MAX_EDITS = 1000;

/**
 * A line ends with its line break, and before or after a tag that begins or ends one on the screen. Empty lines belong to
 * the one above: in a comparison each could stand for any other.
 */
const LINE_ENDS =
  /(?<=\n)(?!\n)|(?=<(?:p|div|li|tr|h[1-6]|pre|blockquote|table|[uo]l)\b)|(?<=<\/(?:p|div|li|tr|h[1-6]|pre|blockquote|table|[uo]l)>)/i;

const END = /\n*$/;

/** Tags, entities, words and blanks stay whole. Scripts without spaces go by the character. */
const WORDS =
  /<[a-z/!](?:"[^"]*"|'[^']*'|[^"'>])*>|&#?\w+;|[\p{sc=Latin}\p{sc=Cyrillic}\p{sc=Greek}\d]+|\n+|[^\S\n]+|./gisu;

/** A stretch of the older text, from one item to before another, and what has taken its place. */
interface Change {
  start: number;
  end: number;
  items: string[];
}

function findChanges(before: string[], after: string[]): Change[] | undefined {
  const parts = diffArrays(before, after, { maxEditLength: MAX_EDITS });
  if (!parts) return undefined;
  const changes: Change[] = [];
  let index = 0;
  let open: Change | undefined;
  for (const { value, added, removed } of parts) {
    if (!added) index += value.length;
    if (!added && !removed) open = undefined;
    else {
      if (!open) changes.push((open = { start: removed ? index - value.length : index, end: index, items: [] }));
      if (removed) open.end = index;
      else open.items = open.items.concat(value);
    }
  }
  return changes;
}

function findCommon(theirs: string[], mine: string[]): string[] {
  const parts = diffArrays(theirs, mine, { maxEditLength: MAX_EDITS }) ?? [];
  return parts.flatMap(({ added, removed, value }) => (added || removed ? [] : value));
}

/** A stretch that was changed without a gap, with what each side has done to it. */
interface Stretch {
  start: number;
  end: number;
  theirs: Change[];
  mine: Change[];
}

function findStretches(theirs: Change[], mine: Change[]): Stretch[] {
  const stretches: Stretch[] = [];
  const changes = [...theirs, ...mine].toSorted((a, b) => a.start - b.start || a.end - b.end);
  const own = new Set(mine);
  let last: Stretch | undefined;
  for (const change of changes) {
    const { start, end } = change;
    // Two additions at the same place meet as well.
    if (!last || (start >= last.end && start > last.start))
      stretches.push((last = { start, end, theirs: [], mine: [] }));
    last.end = Math.max(last.end, end);
    last[own.has(change) ? "mine" : "theirs"].push(change);
  }
  return stretches;
}

/** What one side has made of a stretch. */
function readSide(base: string[], { start, end }: Stretch, changes: Change[]): string[] {
  const parts: string[][] = [];
  let index = start;
  for (const change of changes) {
    parts.push(base.slice(index, change.start), change.items);
    index = change.end;
  }
  return [...parts, base.slice(index, end)].flat();
}

/** @param settle Gives what becomes of a stretch that both have changed, each in another way. */
function mergeItems(
  base: string[],
  theirs: string[],
  mine: string[],
  settle: (base: string[], theirs: string[], mine: string[]) => string[],
): string[] {
  const changes = [theirs, mine].map((side) => findChanges(base, side));
  if (!changes[0] && !changes[1]) {
    // A page's first edit writes all of it in the browser's way. What both have alike must not stand twice.
    const common = findCommon(theirs, mine);
    if (common.length > 0) return mergeItems(common, theirs, mine, settle);
  }
  const rewrite = (items: string[]): Change[] => [{ start: 0, end: base.length, items }];
  const parts: string[][] = [];
  let index = 0;
  for (const stretch of findStretches(changes[0] ?? rewrite(theirs), changes[1] ?? rewrite(mine))) {
    parts.push(base.slice(index, stretch.start));
    index = stretch.end;
    const [others, own] = [readSide(base, stretch, stretch.theirs), readSide(base, stretch, stretch.mine)];
    if (stretch.theirs.length === 0) parts.push(own);
    else if (stretch.mine.length === 0 || others.join("") === own.join("")) parts.push(others);
    else parts.push(settle(base.slice(stretch.start, stretch.end), others, own));
  }
  return [...parts, base.slice(index)].flat();
}

const isWord = (text = "") => /^[\p{L}\p{N}]/u.test(text);

/** Both texts stay, and two words don't become one. */
function keepBoth(_base: string[], theirs: string[], mine: string[]): string[] {
  return isWord(theirs.at(-1)) && isWord(mine[0]) ? [...theirs, " ", ...mine] : [...theirs, ...mine];
}

function mergeLines(...lines: [base: string[], theirs: string[], mine: string[]]): string[] {
  if (lines[0].length === 0) return lines.flat();
  const [base = [], theirs = [], mine = []] = lines.map((side) => side.join("").match(WORDS) ?? []);
  return mergeItems(base, theirs, mine, keepBoth);
}

/**
 * Puts together what two have made of the same Markdown or HTML, without losing a word that either has written: what
 * one has changed and the other deleted stays, and where both have written, one text follows the other.
 */
export function mergeTexts(before: string, theirs: string, mine: string): string {
  // The last line has to be the same when another follows it.
  const toLines = (text: string) => text.replace(END, "\n").split(LINE_ENDS);
  const merged = mergeItems(toLines(before), toLines(theirs), toLines(mine), mergeLines).join("");
  return merged.replace(END, END.exec(mine)?.[0] ?? "");
}
