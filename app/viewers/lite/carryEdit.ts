import { type ChangeObject, diffArrays } from "diff";
import { takeRightWhile, takeWhile } from "es-toolkit";

/** More than this was no edit of a few words, and comparing it would hold the keys up. */
const MAX_CHANGES = 500;

interface Change {
  /** In the older text. */
  start: number;
  end: number;
  text: string;
}

/** Words, blanks and signs, each sign by itself. */
const toParts = (text: string) => text.match(/[\p{L}\p{N}]+|[^\S\n]+|[^]/gu) ?? [];

function findChanges(older: string, newer: string): Change[] | undefined {
  const options = { maxEditLength: MAX_CHANGES };
  const parts: ChangeObject<string[]>[] | undefined = diffArrays(toParts(older), toParts(newer), options);
  if (!parts) return undefined;
  const changes: Change[] = [];
  let at = 0;
  for (const { added, removed, value } of parts) {
    const text = value.join("");
    if (!added && !removed) {
      at += text.length;
      continue;
    }
    const last = changes.at(-1);
    // What replaces a text stands beside it.
    const change = last?.end === at ? last : { start: at, end: at, text: "" };
    if (change !== last) changes.push(change);
    if (added) change.text += text;
    else change.end = at += text.length;
  }
  return changes;
}

/** Where a position of a text is in one that differs so. What only the other has there counts as behind it, or as before it. */
function follow(position: number, differences: Change[], isBehind: boolean): number {
  let shift = 0;
  for (const { start, end, text } of differences) {
    if (position < start || (position === start && !isBehind)) break;
    if (position < end) return start + shift;
    shift += text.length - (end - start);
  }
  return position + shift;
}

const isBlank = (line: string) => /^[\s>]*$/.test(line);

const wordsOf = (line = "") => line.replace(/[^\p{L}\p{N}]+/gu, "");

/** How many lines at the start are the same before and after the edit, and in the source but for its signs. */
function countSameLines(before: string[], after: string[], source: string[]): [count: number, sourceCount: number] {
  let [count, sourceCount] = [0, 0];
  while (count < before.length && before[count] === after[count]) {
    const words = wordsOf(before[count]);
    let next = sourceCount;
    while (words && next < source.length && !wordsOf(source[next])) next++;
    if (words && words !== wordsOf(source[next])) break;
    if (words) sourceCount = next + 1;
    count++;
  }
  return [count, sourceCount];
}

/**
 * An edit of a text that is written in one way, made in the same text as somebody else has written it: "**a** b" became
 * "**a** c", and so "__a__ b" becomes "__a__ c". The caller checks what comes out. Nothing when too much has changed.
 */
export function carryEdit(before: string, after: string, source: string): string | undefined {
  let lines = [before, after, source].map((text) => text.split("\n"));
  const cut = () => {
    const [count, sourceCount] = countSameLines(...(lines as [string[], string[], string[]]));
    const sourceLines = lines[2]?.slice(0, sourceCount) ?? [];
    lines = lines.map((each, index) => each.slice(index === 2 ? sourceCount : count).reverse());
    return sourceLines;
  };
  const [head, tail] = [cut(), cut().reverse()];
  const [removed = [], added = [], others = []] = lines;
  // New lines follow the text above them, before any empty ones.
  if (removed.length === 0 && head.length > 0) return [...head, ...added, ...others, ...tail].join("\n");
  // Of the empty lines around deleted ones those stay that part what is left.
  if (added.length === 0)
    return [...head, ...(head.length > 0 ? takeRightWhile(others, isBlank) : takeWhile(others, isBlank)), ...tail].join(
      "\n",
    );
  const [older = "", newer = "", own = ""] = lines.map((each) => each.join("\n"));
  const edits = findChanges(older, newer);
  const differences = edits && findChanges(older, own);
  if (!differences) return undefined;
  const edited = edits.reduceRight((text, edit) => {
    const isInsertion = edit.start === edit.end;
    const end = follow(edit.end, differences, isInsertion && edit.start === 0);
    const start = isInsertion ? end : follow(edit.start, differences, true);
    return text.slice(0, start) + edit.text + text.slice(Math.max(start, end));
  }, own);
  return [...head, ...(edited || others.length > 0 ? [edited] : []), ...tail].join("\n");
}
