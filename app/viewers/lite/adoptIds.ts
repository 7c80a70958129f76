import { type ChangeObject, diffArrays } from "diff";
import { type DocBlock, type DocData, getContainerBlocks } from "../../../commons/index.ts";

/** Comparing more cells would hold the keys up. */
const MAX_CELL_CHANGES = 500;

const ID = /(?<=")_\w{8}/g;

interface Described {
  type: string;
  /** Those of the block and of all that it contains, in the order of the text. */
  ids: string[];
  text: string;
  /** The same for blocks that differ only in their ids. */
  content: string;
  /** Those of a table. */
  cells: string[];
}

/** @param cell The container of these blocks, unless they are the document's own. */
function describe(doc: DocData, blocks: DocBlock[], cell?: string): Described {
  const ids = cell === undefined ? [] : [cell];
  let text = "";
  const walk = ({ id, groupId, text: runs = [], children = [] }: DocBlock) => {
    ids.push(id);
    if (typeof groupId === "string") ids.push(groupId);
    for (const { insert, attributes } of runs) {
      text += insert;
      if (typeof attributes?.id === "string") ids.push(attributes.id);
    }
    for (const key of children) {
      ids.push(key);
      getContainerBlocks(doc, key)?.forEach(walk);
    }
  };
  blocks.forEach(walk);
  const places = new Map(ids.map((id, index) => [id, String(index)]));
  const containers = blocks.flatMap(({ children = [] }) => children);
  const content = JSON.stringify([blocks, containers.map((key) => doc[key])]);
  const type = blocks[0]?.type ?? "";
  const cells = type === "table" ? containers : [];
  return { type, ids, text, cells, content: content.replace(ID, (id) => places.get(id) ?? id) };
}

/** Whether one is likely to be an edit of the other: half of the text is at the same ends. */
function isAkin(a: Described, b: Described): boolean {
  if (a.type !== b.type) return false;
  // A new column parts its text everywhere.
  if (a.type === "table") return true;
  // The caret may stand in an empty item, of which the editor's fields differ from those that were read.
  if (!a.text && !b.text) return a.type === "text" || a.type === "list";
  const shorter = Math.min(a.text.length, b.text.length);
  let start = 0;
  while (start < shorter && a.text[start] === b.text[start]) start++;
  let rest = 0;
  while (rest < shorter - start && a.text.at(-1 - rest) === b.text.at(-1 - rest)) rest++;
  return start + rest > 0 && 2 * (start + rest) >= shorter;
}

type Pair = [old: Described, now: Described];

/** The blocks that have come from each other, in their order. None if there are more changes than `most`. */
function findPairs(old: Described[], now: Described[], most = Infinity): Pair[] {
  const pairs: Pair[] = [];
  let removed: Described[] = [];
  let [oldIndex, index] = [0, 0];
  const [contents, newContents] = [old, now].map((all) => all.map(({ content }) => content)) as [string[], string[]];
  const changes: ChangeObject<string[]>[] | undefined = diffArrays(contents, newContents, { maxEditLength: most });
  for (const { added, removed: isRemoved, value } of changes ?? []) {
    const { length } = value;
    if (isRemoved) removed = old.slice(oldIndex, (oldIndex += length));
    else if (added) {
      let rest = now.slice(index, (index += length));
      for (const block of removed) {
        const found = rest.findIndex((each) => isAkin(block, each));
        if (found >= 0) pairs.push([block, rest[found] as Described]);
        rest = rest.slice(found + 1);
      }
      removed = [];
    } else {
      for (let count = 0; count < length; count++)
        pairs.push([old[oldIndex++] as Described, now[index++] as Described]);
      removed = [];
    }
  }
  return pairs;
}

/**
 * Changes the ids of a document that was read anew into those that an older reading has for the same blocks. So what
 * differs between the two is only what was edited.
 */
export function adoptIds(doc: DocData, older: DocData): void {
  const describeAll = (each: DocData) => each.blocks.map((block) => describe(each, [block]));
  const describeCells = (each: DocData, { cells }: Described) =>
    cells.map((cell) => describe(each, getContainerBlocks(each, cell) ?? [], cell));
  const ids = new Map<string, string>();
  const taken = new Set<string>();
  const adopt = (from: string[], to: string[]) => {
    for (const [index, id] of to.entries()) {
      const known = from[index];
      if (known === undefined || ids.has(id) || taken.has(known)) continue;
      ids.set(id, known);
      taken.add(known);
    }
  };
  for (const [from, to] of findPairs(describeAll(older), describeAll(doc))) {
    // A new row or column moves the cells behind it, and the caret has to stay in its own.
    const hasMoved = from.cells.length !== to.cells.length;
    const cells = hasMoved ? findPairs(describeCells(older, from), describeCells(doc, to), MAX_CELL_CHANGES) : [];
    for (const [cell, newCell] of cells) adopt(cell.ids, newCell.ids);
    adopt(cells.length > 0 ? from.ids.slice(0, 1) : from.ids, to.ids);
  }
  const rename = <Value>(value: Value) =>
    JSON.parse(JSON.stringify(value).replace(ID, (id) => ids.get(id) ?? id)) as Value;
  for (const key of Object.keys(doc)) {
    const blocks = getContainerBlocks(doc, key);
    if (!blocks) continue;
    for (const block of blocks) {
      const renamed = rename(block);
      for (const field of Object.keys(block)) delete block[field];
      Object.assign(block, renamed);
    }
    const known = ids.get(key);
    if (known) {
      delete doc[key];
      doc[known] = blocks;
    }
  }
}
