import { sumBy } from "es-toolkit";

interface Counted {
  /** With the notes of the descendants. */
  noteCount: number;
  children?: Counted[];
}

/** "(3/10)" where the list shows only the 3 notes of the folder itself, else "(10)". */
export function countText({ noteCount, children = [] }: Counted, showSubfolderNotes: boolean): string {
  if (showSubfolderNotes || children.length === 0) return `(${noteCount})`;
  return `(${noteCount - sumBy(children, (child) => child.noteCount)}/${noteCount})`;
}

export function rootCountText(total: number): string | undefined {
  return total > 0 ? `(${total})` : undefined;
}
