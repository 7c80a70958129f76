// A removal beats what others write meanwhile in the lines that it takes away, by themselves or with the table, row or
// code block that holds them. Words that have no other place then get a line of their own there: Ann deletes a table, Ben
// writes "rent 850" in one of its cells, and that is a line where the table was.
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { hashOf } from "../support/hashOf.ts";
import { deleteBlockOp, editTextOp, insertBlockOp } from "./blockOps.ts";
import type { Characters } from "./Characters.ts";
import { composeOps, type DocOp } from "./DocType.ts";
import { isInWord } from "./isInWord.ts";
import { RichTextType } from "./RichTextType.ts";
import { readHolders } from "./shown.ts";

/** Whether more than signs stands between two places, and more than the end of a word that began before. */
export function hasWord(text: string, from: number, to: number): boolean {
  let [start, end] = [from, to];
  while (start < end && isInWord(text, start)) start++;
  while (start < end && isInWord(text, end)) end--;
  return /[\p{L}\p{N}\p{Extended_Pictographic}\p{Co}]/u.test(text.slice(start, end));
}

const ORIGIN_LENGTH = 9;

/** The beginning of the id of a line that holds what somebody had written in the block `id`. */
function originOf(id: string): string {
  return `_${hashOf(id)}`.slice(0, ORIGIN_LENGTH).padEnd(ORIGIN_LENGTH, "_");
}

/** Alike for lines in which two have saved the same words out of the same line, and for no others. */
export function nameSavedLine({ id, text = [] }: DocBlock): string {
  return (
    id.slice(0, ORIGIN_LENGTH) + text.map((run) => (run.attributes?.box ? run.attributes.id : run.insert)).join("")
  );
}

interface Place {
  key: string;
  index: number;
  block: DocBlock;
}

/** The blocks of a document by their ids. */
function findPlaces(doc: DocData): Map<string, Place> {
  const places = new Map<string, Place>();
  for (const key of Object.keys(doc)) {
    if (!isContainerKey(doc, key)) continue;
    getContainerBlocks(doc, key)?.forEach((block, index) => {
      if (!places.has(block.id)) places.set(block.id, { key, index, block });
    });
  }
  return places;
}

/** A line for words that `writer` had in the block `id`, and that have no place any more. */
export interface HomelessLine {
  writer: DocData;
  id: string;
  line: DocBlock;
}

/** Where in `lines` the blocks of `known` would come to stand: each right behind the last one that it follows. */
function findIndexes(known: readonly DocBlock[], lines: readonly DocBlock[]): number[] {
  const ends = new Map(lines.map(({ id }, index) => [id, index + 1]));
  let end = 0;
  return known.map(({ id }) => (end = Math.max(end, ends.get(id) ?? 0)));
}

/** Puts in lines where their blocks stood, or right behind what held these if that is no longer shown. */
export function insertLinesOp(merged: DocData, lines: readonly HomelessLine[]): DocOp {
  if (lines.length === 0) return null;
  const shown = readHolders(merged);
  const writers = new Map(
    Array.from(new Set(lines.map(({ writer }) => writer)), (doc) => {
      return [doc, { places: findPlaces(doc), holders: readHolders(doc), indexes: new Map<string, number[]>() }];
    }),
  );
  const insertions: { key: string; index: number; block: DocBlock }[] = [];
  for (const { writer, id, line } of lines.toReversed()) {
    const known = writers.get(writer);
    let place = known?.places.get(id);
    while (place && !shown.has(place.key)) {
      const holder = known?.holders.get(place.key);
      place = holder && known?.places.get(holder.id);
    }
    if (!known || !place) continue;
    const { key } = place;
    const read = (doc: DocData) => getContainerBlocks(doc, key) ?? [];
    if (!known.indexes.has(key)) known.indexes.set(key, findIndexes(read(writer), read(merged)));
    const index = known.indexes.get(key)?.[place.index] ?? 0;
    const type = shown.get(key)?.type === "code" ? "code-line" : line.type === "code-line" ? "text" : line.type;
    const block = { ...line, id: originOf(id) + genId(), type };
    insertions.push({ key, index, block });
    // The cells of a table that comes back can take lines in again.
    for (const [cell, holder] of block.children ? readHolders({ ...merged, blocks: [block] }) : [])
      if (!shown.has(cell)) shown.set(cell, holder);
  }
  // From the last to the first, so that the places hold.
  insertions.sort((one, other) => other.index - one.index);
  return composeOps(insertions.map(({ key, index, block }) => insertBlockOp(key, index, block)));
}

/**
 * Takes out of texts that are no longer shown what their removers did not see: who takes a removal back must not get the
 * words twice.
 */
export function takeOutOp(merged: DocData, removers: ReadonlyMap<string, DocData>, characters: Characters): DocOp {
  const shown = readHolders(merged);
  const hidden = Object.keys(merged).filter((key) => isContainerKey(merged, key) && !shown.has(key));
  if (hidden.length === 0 || removers.size === 0) return null;
  const seen = new Map(Array.from(new Set(removers.values()), (doc) => [doc, findPlaces(doc)]));
  const ops: DocOp[] = [];
  for (const key of hidden) {
    const lines = getContainerBlocks(merged, key) ?? [];
    let left = lines.length;
    for (const [index, block] of [...lines.entries()].toReversed()) {
      const remover = removers.get(block.id);
      if (!remover) continue;
      const known = seen.get(remover)?.get(block.id);
      // Character by character: a difference of texts may find others that look the same.
      const present = new Set(known && characters.of(known.block));
      const change = characters.of(block).map((number) => (present.has(number) ? { retain: 1 } : { delete: 1 }));
      if (known) ops.push(editTextOp(key, index, RichTextType.compose([], change)));
      else ops.push(deleteBlockOp(key, index), --left === 0 ? insertBlockOp(key, 0, createTextBlockData()) : null);
    }
  }
  return composeOps(ops);
}
