import { type as json1 } from "ot-json1";
import type { DocData, TextChangeOp } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";

/** The document before an edit that took nothing away. Formats and other fields stay as they are. */
export function withoutAdditions(doc: DocData, op: DocOp): DocData {
  const removals: DocOp[] = [];
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const [key, index, field] = cursor.getPath();
    if (typeof key !== "string" || typeof index !== "number") return;
    const change = (e ?? []) as TextChangeOp[];
    const removal = change.map(({ insert, retain = 0 }) => (insert ? { delete: insert.length } : { retain }));
    if (i && field === undefined) removals.unshift(deleteBlockOp(key, index));
    else if (field === "text") removals.unshift(editTextOp(key, index, removal));
  });
  return DocType.apply(doc, composeOps(removals));
}
