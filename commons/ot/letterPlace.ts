import { type as json1 } from "ot-json1";
import type { TextChangeOp } from "../doc/DocData.ts";
import type { DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

/** The place behind a letter in the text of a block. */
export interface LetterPlace {
  /** The container's key in the document, and the block's index there. */
  key: string;
  index: number;
  offset: number;
}

function findEdit(op: DocOp, key: string, index: number): readonly TextChangeOp[] {
  let edit: readonly TextChangeOp[] = [];
  const cursor = json1.readCursor(op);
  cursor.traverse(null, ({ e }) => {
    const path = cursor.getPath();
    if (e && path[0] === key && path[1] === index && path[2] === "text") edit = e as TextChangeOp[];
  });
  return edit;
}

/** The place after the operation; null when that takes the letter away. */
export function traceLetter({ key, index, offset }: LetterPlace, op: DocOp): LetterPlace | null {
  if (!op) return { key, index, offset };
  const path = json1.transformPosition([key, index], op);
  if (!path) return null;
  const place = { key: String(path[0]), index: Number(path[1]) };
  const edit = findEdit(op, place.key, place.index);
  let position = 0;
  for (const { retain = 0, delete: removed = 0 } of edit) {
    if (offset > position + retain && offset <= position + retain + removed) return null;
    position += retain + removed;
  }
  return { ...place, offset: RichTextType.transformCursor(offset, edit, false) };
}
