// Who moves a block inserts a copy and removes the original. Somebody else may have changed the original's fields
// meanwhile, or have moved it too: then two copies would stay.
import { isEqual, isPlainObject, omit, pickBy, union } from "es-toolkit";
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData, type TextOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, updateBlockOp } from "./blockOps.ts";
import { findPlace, trim } from "./branches.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

/** One person's way from the common document to their own. */
interface Branch {
  before: Map<string, DocBlock>;
  removed: Map<string, DocBlock>;
  added: DocBlock[];
  /** All that have changed and are still there. */
  changed: Map<string, DocBlock>;
}

type Fields = Record<string, unknown>;

function readBranch(base: DocData, doc: DocData): Branch {
  const lists = Object.keys({ ...base, ...doc })
    .filter((key) => base[key] !== doc[key] && (isContainerKey(base, key) || isContainerKey(doc, key)))
    .map((key) => trim(getContainerBlocks(base, key) ?? [], getContainerBlocks(doc, key) ?? []));
  const [before, after] = [0, 1].map((at) => lists.flatMap((list) => list[at] ?? []));
  const known = new Map(before?.map((block) => [block.id, block]));
  const removed = new Map(known);
  const changed = new Map(after?.filter(({ id }) => removed.has(id)).map((block) => [block.id, block]));
  const added = after?.filter(({ id }) => !removed.has(id)) ?? [];
  for (const id of changed.keys()) removed.delete(id);
  return { before: known, removed, added, changed };
}

/** What tells a block from others. Empty for a blank line. */
function describe({ text, children, embedType, embedData }: DocBlock): string {
  // A table that is moved keeps its cells.
  if (children) return JSON.stringify(children);
  const { src } = (embedData ?? {}) as Fields;
  return toPlainText(text ?? []).trim() || (embedType ? JSON.stringify([embedType, src ?? embedData]) : "");
}

function findCopy({ added }: Branch, block: DocBlock): DocBlock | undefined {
  const name = describe(block);
  const copies = name ? added.filter((other) => other.type === block.type && describe(other) === name) : [];
  return copies.length === 1 ? copies[0] : undefined;
}

/** Does to the fields of `target` what led from `before` to `after`. */
function changeFields(before: Fields, after: Fields, target: Fields): Fields {
  const changed = pickBy({ ...before, ...after }, (_, field) => !isEqual(before[field], after[field]));
  const values = Object.keys(changed).map((field) => {
    const [from, to, present] = [before[field], after[field], target[field]];
    const isRecord = isPlainObject(from) && isPlainObject(to) && isPlainObject(present);
    return [field, isRecord ? changeFields(from as Fields, to as Fields, present as Fields) : to];
  });
  return { ...target, ...(Object.fromEntries(values) as Fields) };
}

/** Texts and comments are carried by themselves, and the numbers of a list belong to a place in it. */
const LEFT_ALONE = ["id", "text", "comments", "level", "start", "groupId"];

function findPlaces(doc: DocData, id: string): { key: string; index: number; block: DocBlock }[] {
  return Object.keys(doc).flatMap((key) => {
    const blocks = isContainerKey(doc, key) ? (getContainerBlocks(doc, key) ?? []) : [];
    return blocks.flatMap((block, index) => (block.id === id ? [{ key, index, block }] : []));
  });
}

/**
 * Leaves one of two blocks that both sides have put in under the same id, as when they bring a line out of a merged cell.
 * It holds what both have done in it. The arguments are those of `followMovedBlocks`.
 */
export function joinTwins(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const [own, others] = [readBranch(base, mine), readBranch(base, theirs)];
  const ops: DocOp[] = [];
  let result = merged;
  for (const [id, block] of own.changed) {
    const [before, other] = [own.before.get(id), others.changed.get(id)];
    if (!before || !other) continue;
    const [kept, twin, ...more] = findPlaces(result, id);
    const isNew = [mine, theirs].every((doc) => findPlaces(doc, id).length === 1);
    if (!kept || !twin || more.length > 0 || !isNew) continue;
    const joined = changeFields(omit(before, ["text"]), omit(block, ["text"]), { ...other }) as unknown as DocBlock;
    if (before.text && block.text && other.text) {
      const [edit, otherEdit] = [block, other].map(({ text = [] }) => RichTextType.diff(before.text ?? [], text));
      const change = RichTextType.transform(edit ?? [], otherEdit ?? [], "left");
      joined.text = RichTextType.apply(other.text, change) as TextOp[];
    }
    const op = composeOps([
      deleteBlockOp(twin.key, twin.index),
      updateBlockOp(kept.key, kept.index, kept.block, joined),
    ]);
    ops.push(op);
    result = DocType.apply(result, op);
  }
  return composeOps(ops);
}

/**
 * What has to be done after a merge so that a moved block has what others did to its fields, and stands only once.
 * `mine` and `theirs` have gone on from `base`, and `merged` holds both. Only one of the two may do it.
 */
export function followMovedBlocks(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const [own, others] = [readBranch(base, mine), readBranch(base, theirs)];
  const ops: DocOp[] = [];
  let result = merged;
  const edit = (id: string, toOp: (key: string, index: number, block: DocBlock) => DocOp) => {
    const place = findPlace(result, id);
    const block = place && getContainerBlocks(result, place.key)?.[place.index];
    const op = block ? toOp(place.key, place.index, block) : null;
    ops.push(op);
    result = DocType.apply(result, op);
  };
  const carry = (before: DocBlock, after: DocBlock, id: string) =>
    edit(id, (key, index, block) =>
      updateBlockOp(key, index, block, {
        ...block,
        ...changeFields(omit(before, LEFT_ALONE), omit(after, LEFT_ALONE), block),
      }),
    );

  for (const [moving, writing] of [
    [own, others],
    [others, own],
  ] as const) {
    for (const [id, before] of moving.removed) {
      const written = writing.changed.get(id);
      const copy = written && findCopy(moving, before);
      if (copy) carry(before, written, copy.id);
    }
  }
  for (const [id, before] of own.removed) {
    const [copy, other] = others.removed.has(id) ? [findCopy(own, before), findCopy(others, before)] : [];
    if (!copy || !other || !isEqual(copy.text ?? [], before.text ?? [])) continue;
    carry(before, copy, other.id);
    edit(other.id, (key, index, block) => {
      const comments = union(block.comments ?? [], copy.comments ?? []);
      return comments.length > 0 ? updateBlockOp(key, index, block, { ...block, comments }) : null;
    });
    edit(copy.id, (key, index, block) => (isEqual(block.text, copy.text) ? deleteBlockOp(key, index) : null));
  }
  return composeOps(ops);
}
