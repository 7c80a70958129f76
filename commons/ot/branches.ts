import { isPlainObject } from "es-toolkit";
import { type as json1 } from "ot-json1";
import {
  getContainerBlocks,
  isContainerKey,
  ROOT_CONTAINER,
  type DocBlock,
  type DocData,
  type TextChangeOp,
} from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, editTextOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";

/** One person's way from the common document to their own. */
export interface Branch {
  op: DocOp;
  doc: DocData;
}

export type Change = readonly TextChangeOp[];

/** The blocks that differ, by their id, and how their texts were edited. */
export interface Changes {
  before: Map<string, DocBlock>;
  after: Map<string, DocBlock>;
  /** Those that were put in, perhaps in the place where they had been taken out, as by undoing a move. */
  inserted: Set<unknown>;
  edits: Map<string, Change>;
}

/** The blocks between those that both lists share at their start and at their end. */
export function trim(before: readonly DocBlock[], after: readonly DocBlock[]): [before: DocBlock[], after: DocBlock[]] {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let end = 0;
  while (end < Math.min(before.length, after.length) - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return [before.slice(start, before.length - end), after.slice(start, after.length - end)];
}

/** What a note shows, in reading order. */
export interface Shown {
  blocks: DocBlock[];
  /** Its containers, and the table or code block that holds each. The root has none. */
  holders: Map<string, DocBlock | undefined>;
}

/** The cells of a deleted table or row and the lines of a deleted code block stay in the document, but count as removed. */
export function readShown(doc: DocData): Shown {
  const shown: Shown = { blocks: [], holders: new Map() };
  const visit = (key: string, holder?: DocBlock) => {
    if (shown.holders.has(key)) return;
    shown.holders.set(key, holder);
    for (const block of getContainerBlocks(doc, key) ?? []) {
      shown.blocks.push(block);
      block.children?.forEach((child) => visit(child, block));
    }
  };
  visit(ROOT_CONTAINER);
  return shown;
}

export function findChanges(base: DocData, { op, doc }: Branch): Changes {
  const [shownBefore, shownAfter] = [readShown(base).holders, readShown(doc).holders];
  const lists = [...new Set([...shownBefore.keys(), ...shownAfter.keys()])]
    .filter((key) => base[key] !== doc[key] || shownBefore.has(key) !== shownAfter.has(key))
    .map((key) =>
      trim(
        (shownBefore.has(key) && getContainerBlocks(base, key)) || [],
        (shownAfter.has(key) && getContainerBlocks(doc, key)) || [],
      ),
    );
  const toMap = (blocks: DocBlock[]) => new Map(blocks.map((block) => [block.id, block]));

  const edits = new Map<string, Change>();
  const inserted = new Set<unknown>();
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const [key, index, field] = cursor.getPath();
    if (isPlainObject(i) && typeof index === "number" && field === undefined) inserted.add(i.id);
    if (typeof key !== "string" || typeof index !== "number" || !shownAfter.has(key)) return;
    const block = getContainerBlocks(doc, key)?.[index];
    if (e && field === "text" && block) edits.set(block.id, e as Change);
  });
  const [before, after] = [lists.flatMap((list) => list[0]), lists.flatMap((list) => list[1])];
  return { before: toMap(before), after: toMap(after), inserted, edits };
}

/** The document before an edit that took nothing away. Formats and other fields stay as they are. */
export function withoutAdditions(doc: DocData, op: DocOp): DocData {
  const removals: DocOp[] = [];
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const [key, index, field] = cursor.getPath();
    if (typeof key !== "string" || typeof index !== "number") return;
    const change = (e ?? []) as Change;
    const removal = change.map(({ insert, retain = 0 }) => (insert ? { delete: insert.length } : { retain }));
    if (i && field === undefined) removals.unshift(deleteBlockOp(key, index));
    else if (field === "text") removals.unshift(editTextOp(key, index, removal));
  });
  return DocType.apply(doc, composeOps(removals));
}

export function textOf({ text }: DocBlock): string {
  return toPlainText(text ?? []);
}

/** Whether a text can be cut here without cutting a word or taking its brackets and punctuation away. */
export function isWordEdge(text: string, at: number): boolean {
  const [before, after] = [text.charAt(at - 1), text.charAt(at)];
  if (!before || !after) return true;
  if (/[<\p{Ps}\p{Pi}]/u.test(before) || /[>\p{Pe}\p{Pf}\p{Po}]/u.test(after)) return false;
  return !/[\p{L}\p{N}]{2}/u.test(before + after) || /\p{Script=Han}/u.test(after);
}

export function findPlace(doc: DocData, id: string): { key: string; index: number } | undefined {
  for (const key of Object.keys(doc)) {
    const index = isContainerKey(doc, key)
      ? (getContainerBlocks(doc, key) ?? []).findIndex((block) => block.id === id)
      : -1;
    if (index >= 0) return { key, index };
  }
  return undefined;
}

export function isGone({ before, after }: Changes, id: string): boolean {
  return before.has(id) && !after.has(id);
}

/** Also when the block has come back: a merge drops what others did to it. */
export function wasRemoved(changes: Changes, id: string): boolean {
  return isGone(changes, id) || (changes.before.has(id) && changes.inserted.has(id));
}
