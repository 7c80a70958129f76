// Taking a step back, or making it again, is a merge: one side is the way back, made right after the step, and the other
// is all that has happened since. So whatever a merge knows about words that have gone to another line holds here too.
import { isEqual, isPlainObject } from "es-toolkit";
import { type as json1 } from "ot-json1";
import { getContainerBlocks, isContainerKey, ROOT_CONTAINER } from "../doc/DocData.ts";
import type { DocBlock, DocData, TextChangeOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { mergeTables, type TableFields } from "../doc/mergeTables.ts";
import { insertContainerOp, updateBlockOp } from "./blockOps.ts";
import { textOf } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { removesWrittenText } from "./encryptedTexts.ts";
import { SHORTEST_PIECE } from "./InsertedTexts.ts";
import { followTexts } from "./followTexts.ts";
import { childrenOf, findTouched, GentleRemoval, isBlankCell } from "./gentleRemoval.ts";
import { keepDiscussions } from "./keepDiscussions.ts";
import { invertOp, readInserted } from "./invertOp.ts";
import { SOURCE_FIELD } from "./mergedSources.ts";
import { isGridField, isStructureField } from "./tableStructure.ts";

interface TakenBack {
  /** What is to be done now. Null when nothing is left of the step, or when what others did stands in its way. */
  op: DocOp;
  /** What others have done, as it applies to the document without the step. */
  others: DocOp;
}

/** A block on the way back: after the step, without it, as it is now, and as the merge has left it. */
interface Stages {
  key: string;
  index: number;
  before: DocBlock;
  after: DocBlock;
  present: DocBlock | undefined;
  merged: DocBlock | undefined;
}

/** The blocks that the way back changes. */
function findChanged(base: DocData, target: DocData, present: DocData, merged: DocData): Stages[] {
  return Object.keys(target).flatMap((key) => {
    if (base[key] === target[key] || !isContainerKey(target, key)) return [];
    const [old, now] = [base, present].map(
      (doc) => new Map(getContainerBlocks(doc, key)?.map((block) => [block.id, block])),
    );
    const left = getContainerBlocks(merged, key) ?? [];
    return (getContainerBlocks(target, key) ?? []).flatMap((after) => {
      const before = old?.get(after.id);
      if (!before || before === after || (!before.embedData && before.type !== "table")) return [];
      const index = left.findIndex(({ id }) => id === after.id);
      return { key, index, before, after, present: now?.get(after.id), merged: left[index] };
    });
  });
}

type Fields = Record<string, unknown>;

/** An embed's data travel whole, but others may have changed another part of them, as when a picture gets its address. */
function followEmbedData({ key, index, before, after, present, merged }: Stages): DocOp {
  const [from, to, now] = [before, after, present].map((block) => block?.embedData as Fields | undefined);
  if (!merged || ![from, to, now].every(isPlainObject)) return null;
  const changed = Object.keys({ ...from, ...to }).filter((field) => !isEqual(from?.[field], to?.[field]));
  const untouched = changed.filter((field) => isEqual(from?.[field], now?.[field]));
  const embedData = { ...now, ...Object.fromEntries(untouched.map((field) => [field, to?.[field]])) };
  // A stored picture shows the source from which it was drawn.
  const source = changed.find((field) => SOURCE_FIELD.test(field));
  if (source) embedData.src = (untouched.includes(source) ? to : now)?.src;
  return updateBlockOp(key, index, merged, { ...merged, embedData });
}

const gridOf = (table: DocBlock) => Object.entries(table).filter(([field]) => isGridField(field));
const hasSameGrid = (table: DocBlock, other: DocBlock) => isEqual(new Map(gridOf(table)), new Map(gridOf(other)));

/** A table keeps the cells in which others have written. `null` in place of the table when that leaves no way back. */
function reshapeTable({ before, after, present, merged }: Stages, doc: DocData, touched: ReadonlySet<string>) {
  if (!present || !merged) return null;
  const isWritten = (cell: string) =>
    touched.has(cell) || (getContainerBlocks(doc, cell) ?? []).some(({ id }) => touched.has(id));
  const removed = childrenOf(before).filter((cell) => !childrenOf(after).includes(cell));
  const written = new Set(removed.filter((cell) => !isBlankCell(doc, cell) && isWritten(cell)));
  const blank = new Set(childrenOf(present).filter((cell) => isBlankCell(doc, cell)));
  const otherFields = Object.entries(merged).filter(([field]) => !isStructureField(field));
  const shape = Object.entries(after).filter(([field]) => isStructureField(field));
  const cells: string[] = [];
  const createCell = () => cells[cells.push(`_${createTextBlockData().id}`) - 1] ?? "";
  const tables = [before, Object.fromEntries([...otherFields, ...shape]), present] as unknown as TableFields[];
  const [from, to, now] = tables as [TableFields, TableFields, TableFields];
  const table = mergeTables(from, to, now, createCell, written, blank) as unknown as DocBlock | null;
  return table && !hasSameGrid(table, present) ? { table, cells } : null;
}

/** Whether an operation leaves each text and block in its place, and only puts in or only takes out letters. */
function isSimple(op: DocOp): boolean {
  let removesBlocks = false;
  let removed = 0;
  json1.readCursor(op).traverse(null, ({ e, r }) => {
    removesBlocks ||= r !== undefined;
    for (const { delete: length = 0 } of (e ?? []) as TextChangeOp[]) removed += length;
  });
  return !removesBlocks && (removed < SHORTEST_PIECE || readInserted(op).join("").length < SHORTEST_PIECE);
}

/** The document `present`, with those lines under their new ids that the operation to `target` puts elsewhere. */
function withNewIds(base: DocData, target: DocData, present: DocData): DocData {
  const known = new Set(base.blocks.map(({ id }) => id));
  const added = target.blocks.filter((block) => !known.has(block.id) && textOf(block));
  if (added.length === 0) return present;
  const idsByText = new Map(added.map((block) => [textOf(block), block.id]));
  const ids = new Map(base.blocks.map((block) => [block.id, idsByText.get(textOf(block))]));
  const rename = (block: DocBlock) => ({ ...block, id: ids.get(block.id) ?? block.id });
  return { ...present, blocks: present.blocks.map((block) => (ids.get(block.id) ? rename(block) : block)) };
}

/**
 * @param back Leads from the document right after the step to the one without it.
 * @param since What has happened between `base`, the document right after the step, and `present`.
 */
export function takeBack(base: DocData, back: DocOp, since: DocOp, present: DocData): TakenBack {
  if (!since || !back) return { op: back, others: since };
  if (isSimple(back) && isSimple(since))
    return { op: DocType.transform(back, since, "right"), others: DocType.transform(since, back, "left") };
  const touched = findTouched(base, present);
  const way = new GentleRemoval(base, back, touched);
  const leave = (): TakenBack => ({ op: null, others: DocType.compose(invertOp(back, base), since) });
  if (removesWrittenText(base, way.target, present)) return leave();
  const crossed = DocType.transform(way.op, since, "right");
  const ops = [crossed];
  const others = [way.kept, DocType.transform(since, way.op, "left")];
  let merged = DocType.apply(present, crossed);
  const add = (op: DocOp) => {
    ops.push(op);
    others.push(op);
    merged = DocType.apply(merged, op);
  };
  add(followTexts(base, way.op, since, crossed, true));
  for (const stages of findChanged(base, way.target, present, merged)) {
    if (stages.before.type !== "table") add(followEmbedData(stages));
    else if (!hasSameGrid(stages.before, stages.after)) {
      const reshaped = reshapeTable(stages, present, touched);
      if (!reshaped) return leave();
      for (const cell of reshaped.cells) add(insertContainerOp(cell, [createTextBlockData()]));
      add(updateBlockOp(ROOT_CONTAINER, stages.index, stages.merged ?? reshaped.table, reshaped.table));
    }
  }
  add(way.finish(present, merged));
  add(keepDiscussions(base, [withNewIds(base, way.target, present)], () => merged));
  return { op: composeOps(ops), others: composeOps(others) };
}
