import { groupBy, range } from "es-toolkit";
import { type Lines, wordsOf } from "./alignMoves.ts";
import { isItem, withoutTick } from "./lineMark.ts";
import { matchLines } from "./matchLines.ts";

interface SideLine {
  text: string;
  /** The last line of the text before that the side has up to here. */
  behind: number;
  isNew: boolean;
}

function readLines({ lines, places }: Lines): SideLine[] {
  const origins = new Map(places.map((place, line) => [place, line]));
  let behind = -1;
  return lines.map((text, place) => {
    const origin = origins.get(place);
    behind = Math.max(behind, origin ?? -1);
    return { text, behind, isNew: origin === undefined };
  });
}

/**
 * The text before, with the lines that both sides have added at one place: they are no news to either. Among others that are
 * new only the items of lists count, as two functions may have a line in common.
 */
export function addCommonLines(before: string[], theirs: Lines, mine: Lines): string[] {
  const [others, own] = [readLines(theirs), readLines(mine)];
  const common: SideLine[] = [];
  let [start, otherStart, ownStart] = [0, 0, 0];
  for (let end = 0; end <= before.length; end++) {
    const isLast = end === before.length;
    const [otherEnd = -1, ownEnd = -1] = isLast ? [others.length, own.length] : [theirs.places[end], mine.places[end]];
    if (otherEnd < 0 || ownEnd < 0) continue;
    const added = others.slice(otherStart, otherEnd).filter(({ isNew }) => isNew);
    const written = own.slice(ownStart, ownEnd).filter(({ isNew }) => isNew);
    const oldWords = new Set(added.length > 0 && written.length > 0 ? before.slice(start, end).flatMap(wordsOf) : []);
    [start, otherStart, ownStart] = [end + 1, otherEnd + 1, ownEnd + 1];
    const matches = matchLines(
      added.map(({ text }) => text),
      written.map(({ text }) => text),
    );
    const found = added.flatMap((line, index): SideLine[] => {
      const other = written[matches[index] ?? -1];
      // It may be the rest of a line that was split.
      if (!other || wordsOf(line.text).every((word) => oldWords.has(word))) return [];
      return [{ ...line, text: withoutTick(line.text), behind: Math.max(line.behind, other.behind) }];
    });
    const isAll = found.length === Math.min(added.length, written.length);
    if (isAll || [...added, ...written].every(({ text }) => isItem(text))) common.push(...found);
  }
  if (common.length === 0) return before;
  const groups = groupBy(common, ({ behind }) => behind);
  return range(-1, before.length).flatMap((line) => [
    ...before.slice(Math.max(line, 0), line + 1),
    ...(groups[line] ?? []).map(({ text }) => text),
  ]);
}
