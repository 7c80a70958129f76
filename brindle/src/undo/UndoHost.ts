import type { DocData, DocOp } from "../../../commons/index.ts";
import type { CaretPos } from "../interface/CaretPos.ts";

/** What the history needs of an editor. */
export interface UndoHost {
  data(): DocData;
  /** False when the operation would change what this user may not change now. */
  mayApply(op: DocOp): boolean;
  /** Brings the operation into the document and onto the page. What blocks do in answer is told to the history. */
  apply(op: DocOp): void;

  getCaretPos(): CaretPos;
  setCaretPos(caretPos: CaretPos): void;
  fixSelection(options: { autoScroll: boolean }): void;
  /** Runs the work on the next turn of the event loop. */
  later(work: () => void): void;
}
