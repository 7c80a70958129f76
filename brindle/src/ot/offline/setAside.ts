import { isEqual } from "es-toolkit";
import { type Disposer, Emitter } from "../../../../base/index.ts";
import {
  createTextBlockData,
  getContainerBlocks,
  isContainerKey,
  RichTextType,
  type DocBlock,
  type DocData,
  type DocOp,
  type TextChangeOp,
  type TextOp,
} from "../../../../commons/index.ts";
import { isEdit, type Step } from "./steps.ts";

/** The document as its writer last saw it, when the note goes on without words that stand in it. */
export interface SetAside {
  data: DocData;
  reason: string;
}

const listeners = new Emitter<{ stored: [] }>();

/**
 * The listener hears of text that any document of this page has set aside, as soon as it is on disk and waits for a note
 * of its own. The editor that it was written in may have gone by then.
 */
export function onTextSetAside(listener: () => void): Disposer {
  return listeners.on("stored", listener);
}

/** Never fails: the write that calls it has succeeded. */
export function tellTextSetAside(): void {
  queueMicrotask(() => listeners.emit("stored"));
}

function addsContent(op: DocOp, hasComments: boolean): boolean {
  const parts = op ?? [];
  // What follows a key in the list is below it.
  const end = hasComments ? parts.indexOf("comments") : -1;
  return (end < 0 ? parts : parts.slice(0, end)).some((part) => {
    if (Array.isArray(part)) return addsContent(part, hasComments);
    if (typeof part !== "object") return false;
    return part.i !== undefined || (part.e as TextChangeOp[] | undefined)?.some(({ insert }) => insert) === true;
  });
}

/** What the steps add, with its links and formulas, a line for each place. */
export function docOf(steps: readonly Step[]): DocData {
  const blocks: DocBlock[] = [];
  const collect = (part: unknown): void => {
    if (typeof part !== "object" || part === null) return;
    const runs = (Array.isArray(part) ? (part as TextChangeOp[]) : []).flatMap((each) =>
      each?.insert ? [{ insert: each.insert, attributes: each.attributes?.box ? each.attributes : undefined }] : [],
    );
    if (runs.length > 0) blocks.push({ ...createTextBlockData(), text: RichTextType.apply([], runs) as TextOp[] });
    else Object.values(part).forEach(collect);
  };
  collect(steps);
  return { blocks: blocks.length > 0 ? blocks : [createTextBlockData()], meta: {}, comments: {} };
}

/** All that a person has put into the document. */
export function linesOf(doc: DocData): string[] {
  const lineOf = ({ text, embedData }: DocBlock) =>
    text
      ? text.map(({ insert, attributes }) => (attributes?.box ? JSON.stringify(attributes) : insert)).join("")
      : JSON.stringify(embedData ?? "");
  return [
    ...Object.keys(doc).flatMap((key) => (isContainerKey(doc, key) ? (getContainerBlocks(doc, key) ?? []) : [])),
    ...Object.values(doc.comments ?? {}).flatMap(({ blocks }) => blocks ?? []),
  ].map(lineOf);
}

function wordsOf(lines: readonly string[]): string[] {
  return lines.flatMap((line) => line.split(/\s+/)).filter(Boolean);
}

/** Whether `mine` has words, pictures or boxes that `theirs` lacks. That lines were moved or joined doesn't count. */
function hasWordsBeyond(mine: DocData, theirs: DocData | null): boolean {
  const [myLines, theirLines] = [linesOf(mine), theirs ? linesOf(theirs) : []];
  const [known, own] = [new Set(theirLines), new Set(myLines)];
  const theirWords = wordsOf(theirLines.filter((line) => !own.has(line)));
  let place = 0;
  return wordsOf(myLines.filter((line) => !known.has(line))).some((word) => {
    place = theirWords.indexOf(word, place) + 1;
    return place === 0;
  });
}

/** What has to be kept of `mine` when `theirs` takes its place, and these steps with it. */
export function setAside(
  mine: DocData | null,
  theirs: DocData | null,
  reason: string,
  steps?: readonly Step[],
): SetAside | undefined {
  const hasComments = Object.keys(mine?.comments ?? {}).every((id) =>
    isEqual(mine?.comments[id], theirs?.comments[id]),
  );
  const hasWritten = !steps || steps.some(({ data }) => !isEdit(data) || addsContent(data, hasComments));
  return mine && hasWritten && hasWordsBeyond(mine, theirs) ? { data: mine, reason } : undefined;
}
