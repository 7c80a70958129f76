/** A caret by ids, so that it outlives the elements and can travel to other users. */
export interface CaretPos {
  containerId: string;
  blockId: string;
  /** Text units; 0 or 1 in a block without text; -1 is the end. */
  offset: number;
}

/** Stands for "no caret". Restoring it changes nothing. */
export const EMPTY_CARET_POS: Readonly<CaretPos> = Object.freeze({ containerId: "", blockId: "", offset: 0 });

export function isEqualCaretPos(a: CaretPos, b: CaretPos): boolean {
  return a.containerId === b.containerId && a.blockId === b.blockId && a.offset === b.offset;
}
