// Undo and redo carry one's own change over to the present, so that what others did in the meantime stays.
import { isEqual, isPlainObject, pickBy } from "es-toolkit";
import { type DocBlock, isGridField, mergeTables, type TableFields } from "../../../commons/index.ts";

/** The picture of a diagram's source is named some time after the edit. That is nobody's change. */
function withoutDrawing(value: unknown): unknown {
  const isDiagram = isPlainObject(value) && ("mermaidText" in value || "plantumlText" in value);
  return isDiagram ? { ...value, src: undefined } : value;
}

/** Whether the two differ in their child containers, or in how these are laid out. */
export function changesGrid(from: DocBlock, to: DocBlock): boolean {
  return Object.keys({ ...from, ...to }).some((field) => isGridField(field) && !isEqual(from[field], to[field]));
}

/**
 * Makes the change that led from `from` to `to` in `current`, a later state of `from`. A field that somebody has changed
 * since keeps its value. The text is left to its `TextChange` where there is one on both sides.
 */
export function rebaseRecord(from: DocBlock, to: DocBlock, current: DocBlock): DocBlock {
  // Fields of one type mean nothing to another.
  if (current.type !== from.type) return { ...current };
  const own = Object.keys({ ...from, ...to }).filter((field) => field !== "text" && !isEqual(from[field], to[field]));
  const untouched = own.filter((field) => isEqual(withoutDrawing(from[field]), withoutDrawing(current[field])));

  const result: DocBlock = { ...current };
  for (const field of from.type === to.type ? untouched : own) {
    if (to[field] === undefined) delete result[field];
    else result[field] = to[field];
  }
  if (!to.text) delete result.text;
  else if (!from.text || !current.text) result.text = to.text;
  return result;
}

/** The same for a change of a table's shape, which leaves the cells in which others have written. Null for other blocks. */
export function rebaseTable(
  from: DocBlock,
  to: DocBlock,
  current: DocBlock,
  written: ReadonlySet<string>,
  blank: ReadonlySet<string>,
  createCell: () => string,
): DocBlock | null {
  if ([from, to, current].some(({ type }) => type !== "table")) return null;
  const shape = pickBy(to, (_, field) => isGridField(String(field)) || field === "colsWidth");
  const others = pickBy(rebaseRecord(from, to, current), (_, field) => !isGridField(String(field)));
  const tables = [from, { ...others, ...shape }, current] as unknown as [TableFields, TableFields, TableFields];
  return mergeTables(...tables, createCell, written, blank) as unknown as DocBlock | null;
}
