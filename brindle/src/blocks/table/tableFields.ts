// What a table stores beside its grid: the widths of its columns and the looks of its cells.
import { range } from "es-toolkit";
import type { TableFields } from "./TableCellGrid.ts";

export const TABLE_CELL_DEFAULT_WIDTH = 100;

export type CellLook = "align" | "background" | "fontColor";
/** A look given as undefined is taken off. */
export type CellLooks = Partial<Record<CellLook, string>>;

const VALID_LOOKS: Record<CellLook, RegExp> = {
  align: /^(left|center|right|justify)$/,
  background: /^style-bg-color-(1[0-3]|\d)$/,
  fontColor: /^style-color-[0-6]$/,
};

export function isValidLook(look: CellLook, value: unknown): value is string {
  return typeof value === "string" && VALID_LOOKS[look].test(value);
}

/** Looks become classes on the page, so a value that is none of ours counts as absent. */
export function getCellLook(data: Record<string, unknown>, cellId: string, look: CellLook): string | undefined {
  const value = data[`${cellId}_${look}`];
  return isValidLook(look, value) ? value : undefined;
}

export function withCellLooks(data: TableFields, cellIds: readonly string[], looks: CellLooks): TableFields {
  const changed = { ...data };
  for (const cellId of cellIds) {
    for (const [look, value] of Object.entries(looks)) {
      if (value) changed[`${cellId}_${look}`] = value;
      else delete changed[`${cellId}_${look}`];
    }
  }
  return changed;
}

/** In px, one for each column whatever is stored. 0 leaves a column as wide as its content. */
export function getAllColsWidth({ cols, colsWidth }: TableFields, defaultWidth: number): number[] {
  return range(cols).map((col) => {
    const width: unknown = Array.isArray(colsWidth) ? colsWidth[col] : undefined;
    return typeof width === "number" && width >= 0 ? width : defaultWidth;
  });
}
