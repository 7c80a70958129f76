import type { TextChangeOp } from "../doc/DocData.ts";
import type { DocOp } from "./DocType.ts";

/** What was taken may have been moved, and words in it have to follow. */
export function takesContent(op: DocOp | undefined): boolean {
  return !!op?.some((part) => {
    if (Array.isArray(part)) return takesContent(part as DocOp);
    return (
      typeof part === "object" && ("r" in part || (part.e as TextChangeOp[] | undefined)?.some((edit) => edit.delete))
    );
  });
}
