import { type as json1, type Doc, type JSONOp } from "ot-json1";
import type { DocData, TextChangeOp } from "../doc/DocData.ts";
import { isRichDocument } from "../text/richText.ts";
import { applyOp } from "./applyOp.ts";
import { findLostWrites } from "./lostWrites.ts";
import { RichTextType } from "./RichTextType.ts";
import { restateStructures, settleTableStructures } from "./tableStructure.ts";

/** A change to a document, addressed by container key and index; null changes nothing. */
export type DocOp = JSONOp;

json1.registerSubtype({
  ...RichTextType,
  isNoop: (change: TextChangeOp[]) => change.length === 0,
  apply(text: TextChangeOp[] | undefined = [], change: TextChangeOp[]) {
    const changed = RichTextType.apply(text, change);
    // A change that reaches past the end would leave its retains and deletes behind in the note.
    if (!isRichDocument(changed) && isRichDocument(text)) throw new Error("The change does not fit the text");
    return changed;
  },
});

function transform(op: DocOp, other: DocOp, side: "left" | "right"): DocOp {
  const otherSide = side === "left" ? "right" : "left";
  const [left, right] = side === "left" ? [op, other] : [other, op];
  // Ann deletes a column, Ben adds a row: the table gets both.
  const tables = settleTableStructures(left, right);
  const settled = { left: json1.compose(left, tables.left), right: json1.compose(right, tables.right) };
  // Ann deletes a line, Ben writes in it: it stays deleted. `followTexts` brings his words back.
  const lost = findLostWrites(settled.left, settled.right);
  const kept = { left: json1.compose(settled.left, lost.left), right: json1.compose(settled.right, lost.right) };
  const transformed = json1.transformNoConflict(kept[side], kept[otherSide], side);
  return [restateStructures(op, other), tables[otherSide], lost[otherSide], transformed].reduceRight((later, earlier) =>
    json1.compose(earlier, later),
  );
}

/**
 * Names what `transform` comes to, and is raised with each change of that. An application is often older than its server:
 * if both merged one write, by different rules, each would go on with a document of its own.
 */
export const MERGE_RULES = 1;

/**
 * The one operation type of notes, for pages, the offline store and the server alike. Conflicts are settled, never
 * thrown: a removal beats an edit inside what it removes, and of two values for one field the left one stays.
 *
 * It has no `invert` on purpose: our removals don't carry what they remove, so a refused edit is undone by loading
 * the document again.
 */
export const DocType = {
  name: "ot-json1",
  uri: json1.uri,
  create: (data: DocData): DocData => data,
  /** Leaves `doc` as it is; the result shares everything that did not change. Throws when `op` does not fit. */
  apply: (doc: DocData, op: DocOp): DocData => applyOp(doc as Doc, op) as DocData,
  compose: (first: DocOp, second: DocOp): DocOp => json1.compose(first, second),
  transform,
  /** Hand-built operations need this before anything else: keys must be sorted, single children unwrapped. */
  normalize: (op: DocOp): DocOp => json1.normalize(op),
  /** Throws when `op` is not an operation in normal form. */
  checkValidOp: (op: DocOp): void => json1.checkValidOp(op),
  isNoop: (op: DocOp): boolean => op === null,
};

/** Composes in pairs, as a tree: one after another takes time that grows with the square of the count. */
export function composeOps(ops: readonly DocOp[]): DocOp {
  if (ops.length <= 1) return ops[0] ?? null;
  const half = ops.length >> 1;
  return DocType.compose(composeOps(ops.slice(0, half)), composeOps(ops.slice(half)));
}
