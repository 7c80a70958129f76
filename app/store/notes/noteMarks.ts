import type { DocEntity } from "../../../sdk/index.ts";

type Marked = Pick<DocEntity, "markers">;

/** The names of a note's colour marks, in the order in which they were added. */
export function marksOf({ markers }: Marked): string[] {
  return markers.split("*").filter(Boolean);
}

/** The marks that all of the notes carry, in the order of the first. */
export function commonMarks([first, ...others]: readonly Marked[]): string[] {
  return first ? marksOf(first).filter((mark) => others.every((note) => marksOf(note).includes(mark))) : [];
}

/** The note's `markers` with the mark at their end, or without it. */
export function changeMark(note: Marked, mark: string, present: boolean): string {
  const others = marksOf(note).filter((other) => other !== mark);
  return (present ? [...others, mark] : others).join("*");
}
