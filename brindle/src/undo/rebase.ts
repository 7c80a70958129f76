// Undo and redo carry one's own change over to the present, so that what others wrote in the meantime stays.
import { isEqual, isPlainObject } from "es-toolkit";
import { type DocBlock, isGridField, RichTextType, type TextOp } from "../../../commons/index.ts";

/** The picture of a diagram's source is named some time after the edit. That is nobody's change. */
function withoutDrawing(value: unknown): unknown {
  const isDiagram = isPlainObject(value) && ("mermaidText" in value || "plantumlText" in value);
  return isDiagram ? { ...value, src: undefined } : value;
}

/** Makes the change that led from `from` to `to` in `current`, a later state of `from`. */
export function rebaseText(from: TextOp[], to: TextOp[], current: TextOp[]): TextOp[] {
  const since = RichTextType.diff(from, current);
  if (since.length === 0) return to;
  const change = RichTextType.transform(RichTextType.diff(from, to), since, "left");
  return RichTextType.apply(current, change) as TextOp[];
}

/** Whether the two differ in their child containers, or in how these are laid out. */
export function changesGrid(from: DocBlock, to: DocBlock): boolean {
  return Object.keys({ ...from, ...to }).some((field) => isGridField(field) && !isEqual(from[field], to[field]));
}

/**
 * The same for a block's record. A field that somebody has changed since keeps its value. Answers `current` itself when
 * the change no longer fits.
 */
export function rebaseRecord(from: DocBlock, to: DocBlock, current: DocBlock): DocBlock {
  // Fields of one type mean nothing to another.
  if (current.type !== from.type) return current;
  const own = Object.keys({ ...from, ...to }).filter((field) => field !== "text" && !isEqual(from[field], to[field]));
  const untouched = own.filter((field) => isEqual(withoutDrawing(from[field]), withoutDrawing(current[field])));
  // The fields of a grid only make sense together.
  if (own.some(isGridField) && (untouched.length < own.length || changesGrid(from, current))) return current;

  const result: DocBlock = { ...current };
  for (const field of from.type === to.type ? untouched : own) {
    if (to[field] === undefined) delete result[field];
    else result[field] = to[field];
  }
  if (from.text && to.text && current.text) result.text = rebaseText(from.text, to.text, current.text);
  else if (to.text) result.text = to.text;
  else delete result.text;
  return result;
}
