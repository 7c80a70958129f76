// A removal beats what others write meanwhile in the lines that it takes away, by themselves or with the table, row or
// code block that holds them. Words that have no other place then get a line of their own there.
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { deleteBlockOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { isWordEdge } from "./Characters.ts";
import { composeOps, type DocOp } from "./DocType.ts";
import { readShown } from "./shown.ts";

/** Whether there is a whole word between two places, and not only the end of one that began before. */
export function hasWord(text: string, from: number, to: number): boolean {
  let [start, end] = [from, to];
  while (start < end && !isWordEdge(text, start)) start++;
  while (start < end && !isWordEdge(text, end)) end--;
  return /\p{Lo}|\S{3}/u.test(text.slice(start, end));
}

function findPlace(doc: DocData, id: string): { key: string; index: number } | undefined {
  for (const key of Object.keys(doc)) {
    const blocks = isContainerKey(doc, key) ? getContainerBlocks(doc, key) : undefined;
    const index = blocks?.findIndex((block) => block.id === id) ?? -1;
    if (index >= 0) return { key, index };
  }
  return undefined;
}

/** Puts in a line where the block `id` stood in `doc`, or right behind what held it if that is no longer shown. */
export function insertLineOp(doc: DocData, merged: DocData, id: string, line: DocBlock): DocOp {
  const [before, after] = [readShown(doc).holders, readShown(merged).holders];
  let place = findPlace(doc, id);
  while (place && !after.has(place.key)) {
    const holder = before.get(place.key);
    place = holder && findPlace(doc, holder.id);
  }
  if (!place) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const above = new Set((getContainerBlocks(doc, place.key) ?? []).slice(0, place.index + 1).map((block) => block.id));
  const index = lines.findLastIndex((block) => above.has(block.id)) + 1;
  const type = after.get(place.key)?.type === "code" ? "code-line" : line.type === "code-line" ? "text" : line.type;
  return insertBlockOp(place.key, index, { ...line, id: genId(), type });
}

/** Leaves a text that is no longer shown as `remover` saw it: who takes the removal back must not get the words twice. */
export function takeOutOp(remover: DocData, merged: DocData, id: string): DocOp {
  const place = findPlace(merged, id);
  if (!place || readShown(merged).holders.has(place.key)) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const [block, known] = [lines[place.index], findPlace(remover, id)];
  const seen = known && getContainerBlocks(remover, known.key)?.[known.index];
  if (block && seen) return updateBlockOp(place.key, place.index, block, { ...block, text: seen.text });
  const blank = lines.length === 1 ? insertBlockOp(place.key, 0, createTextBlockData()) : null;
  return composeOps([deleteBlockOp(place.key, place.index), blank]);
}
