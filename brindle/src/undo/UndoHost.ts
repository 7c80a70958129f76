import type { DocBlock, TextChangeOp } from "../../../commons/index.ts";
import type { CaretPos } from "../interface/CaretPos.ts";

/** Where a block stands, told so that the place can be found again after other blocks have come and gone. */
export interface BlockPlace {
  containerId: string;
  /** Some of the blocks above it, nearest first. Empty for the first block. */
  previousIds: string[];
}

/** What the history needs of an editor. The edits reach the shared document like any other. */
export interface UndoHost {
  /** The stored record; null when the block is gone or this user may no longer change it. */
  readBlock(blockId: string): DocBlock | null;
  /** The stored blocks of a child container, whether or not it is on the page. */
  readContainer(containerId: string): DocBlock[];
  /** Makes an empty container, and answers its id. */
  createCell(): string;
  writeText(blockId: string, change: TextChangeOp[]): void;
  writeData(block: DocBlock): void;
  replaceBlock(block: DocBlock): void;
  /** Answers where the block stood. */
  removeBlock(blockId: string): BlockPlace;
  /** False when the container is gone or the block is there already. */
  restoreBlock(block: DocBlock, place: BlockPlace): boolean;

  getCaretPos(): CaretPos;
  setCaretPos(caretPos: CaretPos): void;
  fixSelection(options: { autoScroll: boolean }): void;
  /** Runs the work on the next turn of the event loop. */
  later(work: () => void): void;
}
