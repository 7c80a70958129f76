import { isEqual } from "es-toolkit";
import type { DocBlock, DocData, TextAttributes, TextChangeOp } from "../doc/DocData.ts";

/** A letter in its place. Those that go and those that come are marked, so that the difference can be told. */
export interface Letter {
  /** See `Characters`. */
  number: number;
  insert: string;
  attributes: TextAttributes | undefined;
  line: Line;
  isNew?: boolean;
  isGone?: boolean;
  /** What changes in its formats, or null for those that it loses. */
  format?: TextAttributes;
}

export interface Line {
  letters: Letter[];
  /** Its end, for which somebody has begun a new line. */
  next?: PlacedLine;
}

/** A line that has its place in the note: a merged one, or a new one that was parted from it. */
interface PlacedLine extends Line {
  /** What its block shall be, but for the text. */
  wanted: DocBlock;
}

/** A line of the merged document, in which something has changed since the two went on from the common one. */
export interface MergedLine extends PlacedLine {
  key: string;
  index: number;
  block: DocBlock;
  /** What it held was put into another line: it goes if nothing is left in it. */
  mayGo?: boolean;
  /** Its beginning, if that was brought here by the merge, but somebody has parted it from the rest. */
  above?: PlacedLine;
}

/** A new line for words that have no place any more. */
export interface RescuedLine extends Line {
  writer: DocData;
  /** The block in which they were written. */
  id: string;
  block: DocBlock;
}

export const isPlaced = (line: Line): line is PlacedLine => "wanted" in line;
export const isMerged = (line: Line): line is MergedLine => "key" in line;

export function readPresent({ letters }: Line): Letter[] {
  return letters.filter(({ isGone }) => !isGone);
}

export function isGoing(line: MergedLine): boolean {
  return line.mayGo === true && line.letters.every(({ isGone }) => isGone);
}

export function isVisible({ insert, attributes }: Letter): boolean {
  return insert.trim() !== "" || attributes?.box === true;
}

/** What has to be done to a text so that it has these letters. */
export function changeOf(letters: readonly Letter[]): TextChangeOp[] {
  const change: TextChangeOp[] = [];
  for (const { insert, attributes, isNew, isGone, format } of letters) {
    if (isNew && isGone) continue;
    const last = change.at(-1);
    const formats = isNew ? attributes : isGone ? undefined : format;
    const isAlike = last && (last.attributes === formats || isEqual(last.attributes, formats));
    const more = formats && { attributes: formats };
    if (isNew) {
      if (isAlike && last.insert !== undefined) last.insert += insert;
      else change.push({ insert, ...more });
    } else {
      const kind = isGone ? "delete" : "retain";
      if (isAlike && last[kind] !== undefined) last[kind]++;
      else change.push({ [kind]: 1, ...more });
    }
  }
  const end = change.at(-1);
  if (end?.retain && !end.attributes) change.pop();
  return change;
}
