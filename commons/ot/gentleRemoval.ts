import { isEqual } from "es-toolkit";
import { type as json1, type JSONOpComponent } from "ot-json1";
import {
  getContainerBlocks,
  isContainerKey,
  ROOT_CONTAINER,
  type DocBlock,
  type DocData,
  type EmbedData,
} from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { textOf } from "./Characters.ts";

interface Place {
  key: string;
  index: number;
  block: DocBlock;
}

/** Tables and pictures may have an empty text too. */
const isLine = ({ text, children, embedData }: DocBlock) => Array.isArray(text) && !children && !embedData;

/** What tells a copy from any other block: a picture's file, however wide it shows. */
function contentOf({ type, children, embedData }: DocBlock): string {
  const { src, uploadId } = (embedData ?? {}) as EmbedData;
  return JSON.stringify([type, children ?? (src ? [src, uploadId] : embedData)]);
}
const blocksIn = (doc: DocData, key: string) => getContainerBlocks(doc, key) ?? [];

export const childrenOf = ({ children }: DocBlock): string[] => (Array.isArray(children) ? (children as string[]) : []);

export function isBlank(doc: DocData, block: DocBlock): boolean {
  if (isLine(block)) return textOf(block) === "";
  return block.children !== undefined && childrenOf(block).every((key) => isBlankCell(doc, key));
}

export function isBlankCell(doc: DocData, key: string): boolean {
  return blocksIn(doc, key).every((block) => isBlank(doc, block));
}

function readIds(doc: DocData): Set<string> {
  return new Set(
    Object.keys(doc).flatMap((key) => (isContainerKey(doc, key) ? blocksIn(doc, key) : []).map(({ id }) => id)),
  );
}

/** The blocks whose text has changed or that are gone, by their ids, and the containers into which others have come. */
export function findTouched(before: DocData, after: DocData): Set<string> {
  const touched = new Set<string>();
  for (const key of Object.keys(before)) {
    if (before[key] === after[key] || !isContainerKey(before, key)) continue;
    const present = new Map(blocksIn(after, key).map((block) => [block.id, block]));
    for (const { id, text } of blocksIn(before, key)) {
      if (!present.has(id) || !isEqual(present.get(id)?.text, text)) touched.add(id);
      present.delete(id);
    }
    if (present.size > 0) touched.add(key);
  }
  return touched;
}

/** The blocks that an operation takes out, from the first to the last. */
function findRemoved(doc: DocData, op: DocOp): Place[] {
  const removed: Place[] = [];
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ r }) => {
    const [key, index, field] = cursor.getPath();
    if (r === undefined || typeof key !== "string" || typeof index !== "number" || field !== undefined) return;
    const block = blocksIn(doc, key)[index];
    if (block) removed.push({ key, index, block });
  });
  return removed;
}

interface KeptPlace extends Place {
  /** Its index after the operation that leaves it. */
  at: number;
}

/** The operation without the removals of these blocks and the insertions that brought them back. */
function without(op: DocOp, kept: readonly KeptPlace[]): DocOp {
  const removals = new Set(kept.map(({ key, index }) => `${key} ${index}`));
  const insertions = new Set(kept.map(({ key, at }) => `${key} ${at}`));
  const reader = json1.readCursor(op);
  const writer = json1.writeCursor();
  reader.traverse(writer, (component) => {
    const [key, index, field] = reader.getPath();
    const place = `${key} ${index}`;
    for (const [name, value] of Object.entries(component) as [keyof JSONOpComponent, never][]) {
      // A removal may name fields as well, those that it has met in a merge. They stay with their block.
      const isDropped =
        (name === "r" && removals.has(place)) || (name === "i" && field === undefined && insertions.has(place));
      if (!isDropped) writer.write(name, value);
    }
  });
  return writer.get();
}

/**
 * An operation that leaves the blocks in which others have written since, but for the text that they had. So a merge sees
 * whose letters are whose, and takes these away wherever they are by now. In the end the blocks go in which nothing is left.
 */
export class GentleRemoval {
  /** Leads from where the whole operation would have led to where this one leads. */
  kept: DocOp = null;
  readonly target: DocData;
  private readonly removed: Place[];
  private readonly emptied = new Set<string>();

  /** @param touched The blocks and containers of `base` in which others have written. */
  constructor(
    private readonly base: DocData,
    public op: DocOp,
    touched: ReadonlySet<string>,
  ) {
    this.removed = findRemoved(base, op);
    const whole = this.removed.length > 0 ? DocType.apply(base, op) : base;
    // A table that is put elsewhere takes its cells along.
    const shown = new Set(whole.blocks.flatMap(childrenOf));
    const kept: Place[] = [];
    const keptCells: Place[] = [];
    for (const place of this.removed) {
      const { key, block } = place;
      const cells = childrenOf(block).filter((cell) => !shown.has(cell));
      const isTouched = isLine(block)
        ? touched.has(block.id)
        : cells.some((cell) => touched.has(cell) || blocksIn(base, cell).some(({ id }) => touched.has(id)));
      if (!isTouched || blocksIn(whole, key).some(({ id }) => id === block.id)) continue;
      kept.push(place);
      for (const cell of cells)
        blocksIn(whole, cell).forEach((line, index) => keptCells.push({ key: cell, index, block: line }));
    }
    if (kept.length > 0) this.keep(kept, keptCells);
    this.target = DocType.apply(base, this.op);
  }

  /** What has to go after the merge: blocks in which nobody has written, also where others have put them. */
  finish(present: DocData, merged: DocData): DocOp {
    const { base, emptied, removed, target } = this;
    const presentIds = removed.length > 0 ? readIds(present) : new Set<string>();
    const gone = removed.filter(({ block }) => !presentIds.has(block.id));
    const baseIds = gone.length > 0 ? readIds(base) : new Set<string>();
    const goneContents = new Set(
      gone
        .flatMap(({ block }) => (isLine(block) ? [] : contentOf(block)))
        .filter((content) => !target.blocks.some((block) => contentOf(block) === content)),
    );
    const isOthersCopy = (key: string, block: DocBlock) => {
      if (gone.length === 0 || baseIds.has(block.id)) return false;
      if (!isLine(block)) return goneContents.has(contentOf(block));
      // Of a line that they took apart or moved.
      const before = blocksIn(present, key).find(({ id }) => id === block.id);
      return before !== undefined && isBlank(merged, block) && !isBlank(present, before);
    };
    const ops: DocOp[] = [];
    // Cells go first: a table goes when nothing is left in them.
    const keys = Object.keys(merged).filter((key) => isContainerKey(merged, key) && key !== ROOT_CONTAINER);
    for (const key of removed.length > 0 ? [...keys, ROOT_CONTAINER] : []) {
      const blocks = blocksIn(merged, key);
      let left = blocks.length;
      for (const [index, block] of [...blocks.entries()].toReversed()) {
        const mayGo = (emptied.has(block.id) && isBlank(merged, block)) || isOthersCopy(key, block);
        if (!mayGo || left === 1) continue;
        ops.push(deleteBlockOp(key, index));
        left--;
      }
    }
    return composeOps(ops);
  }

  private keep(removed: readonly Place[], cells: readonly Place[]): void {
    const kept = this.findPlaces(removed);
    const insertion = composeOps(kept.map(({ key, at, block }) => insertBlockOp(key, at, block)));
    const lines = [...kept.map(({ key, at, block }) => ({ key, index: at, block })), ...cells];
    for (const { block } of lines) this.emptied.add(block.id);
    const emptying = composeOps(
      lines.map(({ key, index, block }) => {
        const { length } = textOf(block);
        return length > 0 ? editTextOp(key, index, [{ delete: length }]) : null;
      }),
    );
    this.op = DocType.compose(without(DocType.compose(this.op, insertion), kept), emptying);
    this.kept = DocType.compose(insertion, emptying);
  }

  /** Each goes behind the nearest above it that is still there. */
  private findPlaces(kept: readonly Place[]): KeptPlace[] {
    const gone = new Set<DocBlock | undefined>(this.removed.map(({ block }) => block));
    let last: KeptPlace | undefined;
    /** How many of the container's blocks have come back so far. */
    let count = 0;
    return kept.map((place) => {
      const { key, index } = place;
      if (last?.key !== key) [last, count] = [undefined, 0];
      const blocks = blocksIn(this.base, key);
      let above = index - 1;
      while (above >= 0 && above !== last?.index && gone.has(blocks[above])) above--;
      const left = above >= 0 && above !== last?.index ? json1.transformPosition([key, above], this.op) : null;
      const at = left ? Number(left[1]) + count + 1 : last ? last.at + 1 : 0;
      count++;
      return (last = { ...place, at });
    });
  }
}
