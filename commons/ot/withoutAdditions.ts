import { type as json1 } from "ot-json1";
import type { DocData, TextChangeOp } from "../doc/DocData.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

/** The document before an edit that took nothing away. The formats of its texts stay as they are. */
export function withoutAdditions(doc: DocData, op: DocOp): DocData {
  const removals: DocOp[] = [];
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e, i }) => {
    const change = ((e ?? []) as TextChangeOp[]).map(({ insert, retain = 0 }) =>
      insert ? { delete: insert.length } : { retain },
    );
    // From the last to the first, so that the places hold.
    if (e) removals.unshift([...cursor.getPath(), { et: RichTextType.name, e: change }]);
    if (i !== undefined) removals.unshift([...cursor.getPath(), { r: true }]);
  });
  return DocType.apply(doc, composeOps(removals));
}
