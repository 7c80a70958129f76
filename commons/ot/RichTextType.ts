import Delta from "quill-delta";
import type { TextChangeOp } from "../doc/DocData.ts";

/** A text or a change, as a plain list or wrapped in a record such as the one that `create` gives. */
export type RichTextValue = readonly TextChangeOp[] | { readonly ops: readonly TextChangeOp[] };

export interface TextRange {
  index: number;
  length: number;
}

/** A part without length, which any client may write, must not reach the delta library: it takes 0 for "all the rest". */
function toDelta(value?: RichTextValue): Delta {
  const { ops } = new Delta(value as Delta["ops"] | undefined);
  return new Delta(ops.filter((op) => op.insert !== "" && op.retain !== 0 && op.delete !== 0));
}

function toList(delta: Delta): TextChangeOp[] {
  return delta.ops as TextChangeOp[];
}

function compose(first: RichTextValue, second: RichTextValue): TextChangeOp[] {
  return toList(toDelta(first).compose(toDelta(second)));
}

/** An insert exactly at the position pushes it on only when it is the user's own. */
function transformCursor(position: number, change: RichTextValue, isOwn: boolean): number {
  return toDelta(change).transformPosition(position, !isOwn);
}

/**
 * How the text of a block is edited inside the shared document. Results are plain lists, which is what notes store;
 * they may share runs with the arguments, which are never changed. Name and tie-breaks are part of the protocol.
 */
export const RichTextType = {
  name: "rich-text",
  uri: "http://sharejs.org/types/rich-text/v1",

  create: (ops?: readonly TextChangeOp[]): { ops: TextChangeOp[] } => toDelta(ops) as { ops: TextChangeOp[] },
  apply: compose,
  compose,
  diff: (from: RichTextValue, to: RichTextValue): TextChangeOp[] => toList(toDelta(from).diff(toDelta(to))),

  /** Of two inserts at one position, that of the "left" side goes behind the other. */
  transform: (change: RichTextValue, other: RichTextValue, side: "left" | "right"): TextChangeOp[] =>
    toList(toDelta(other).transform(toDelta(change), side === "left")),

  transformCursor,

  transformPresence<Range extends TextRange>(
    range: Range | null | undefined,
    change: RichTextValue,
    isOwn: boolean,
  ): Range | null {
    if (!range) return null;
    const index = transformCursor(range.index, change, isOwn);
    return { ...range, index, length: transformCursor(range.index + range.length, change, isOwn) - index };
  },

  normalize: <Change>(change: Change): Change => change,
  serialize: (text: { ops: TextChangeOp[] }): TextChangeOp[] => text.ops,
  deserialize: (ops: TextChangeOp[]): TextChangeOp[] => ops,
};
