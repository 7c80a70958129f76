import { isEqual } from "es-toolkit";
import type { TextChangeOp, TextOp } from "../doc/DocData.ts";
import { assert } from "../support/assert.ts";

/** Zero-width space: stands beside inline boxes on the page, and for a box in plain text. */
export const FILL_CHAR = "\u200b";

/** Em space: stands for a leading blank, which Markdown readers would drop. */
export const MARKDOWN_SAFE_SPACE = "\u2003";

export function createRichText(text?: string): TextOp[] {
  return text ? [{ insert: text }] : [];
}

function isInsert(op: TextChangeOp | null): boolean {
  return op?.insert !== undefined && op.insert !== null && op.retain === undefined && op.delete === undefined;
}

/** True when the list is a text, that is inserts only, and not a change. */
export function isRichDocument(ops: readonly TextChangeOp[]): ops is TextOp[] {
  assert(ops, "no operations");
  return ops.every(isInsert);
}

export function toPlainText(ops: readonly TextChangeOp[], options: { fillCharForBox?: boolean } = {}): string {
  let text = "";
  for (const op of ops) {
    assert(typeof op.insert === "string", "an operation of a text is not an insert");
    text += options.fillCharForBox && op.attributes?.box ? FILL_CHAR : op.insert;
  }
  return text;
}

export function replaceLeadSpaceToMarkdownSafeSpace(text: string): string {
  return text.replace(/^ +/, (blanks) => MARKDOWN_SAFE_SPACE.repeat(blanks.length));
}

export function replaceMarkdownSafeSpaceToSpace(text: string): string {
  return text.replace(/^\u2003+/, (spaces) => " ".repeat(spaces.length));
}

/** Joins neighbouring inserts with equal attributes. The first of each run is extended in place. */
export function mergeOps<Op extends TextChangeOp>(ops: Op[]): Op[] {
  if (ops.length < 2) return ops;
  const merged: Op[] = [];
  for (const op of ops) {
    const last: TextChangeOp | undefined = merged.at(-1);
    if (last && isInsert(last) && isInsert(op) && isEqual(last.attributes, op.attributes)) {
      assert(typeof last.insert === "string" && typeof op.insert === "string", "an insert is not a text");
      last.insert += op.insert;
    } else {
      merged.push(op);
    }
  }
  return merged;
}

/** Without the line-break boxes at the end; the same list when there are none. */
export function removeLastBr<Op extends TextChangeOp>(ops: Op[]): Op[] {
  const length = ops.findLastIndex(({ attributes }) => attributes?.box !== true || attributes.type !== "br") + 1;
  return length === ops.length ? ops : ops.slice(0, length);
}
