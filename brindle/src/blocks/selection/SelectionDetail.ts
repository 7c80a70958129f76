import type { SelectionDetailType } from "../../interface/enums.ts";

/** -1: the focus lies before the anchor; 1: after it; 0: they are the same point. */
export type SelectionDirection = -1 | 0 | 1;

/**
 * The page's selection in terms of blocks. Offsets are text units; a block without text spans 0 to 1, and
 * `endOffset` may be -1 for the end. Blocks and offsets are missing exactly when the type is INVALID.
 */
export interface SelectionDetail {
  type: SelectionDetailType;
  selection?: Selection;
  range: Range;
  collapsed: boolean;
  direction: SelectionDirection;
  /** The nearest block around the boundary: in a table the block in the cell, not the table. */
  startBlock?: HTMLElement;
  endBlock?: HTMLElement;
  startOffset?: number;
  endOffset?: number;
  /** The complex block that holds the start block, or that block itself when it is complex. */
  startComplexBlock?: HTMLElement;
  endComplexBlock?: HTMLElement;
  /** The caret is on a form field inside an input box. */
  focusedOnInput?: boolean;
  /** A boundary lies in no editor. */
  noSel?: true;
}

/** A selection that is not INVALID. */
export interface BlockSelection extends SelectionDetail {
  startBlock: HTMLElement;
  endBlock: HTMLElement;
  startOffset: number;
  endOffset: number;
}

/** The selected part of one block; `end` -1 is its end. */
export interface SelectedBlockRange {
  block: HTMLElement;
  start: number;
  end: number;
}

/** The selected blocks of one child container of a complex block. */
export interface ContainerSelection {
  container: HTMLElement;
  selectedBlocks: SelectedBlockRange[];
}

export function hasBlocks(detail: SelectionDetail): detail is BlockSelection {
  return detail.startBlock !== undefined;
}
