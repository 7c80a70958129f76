import type { CaretPos } from "../interface/CaretPos.ts";
import type { BlockData } from "../text/BlockData.ts";

/** A selection together with the text it was made in, so that it can be put back after that text has changed. */
export interface SelectionState {
  startCaret: CaretPos | null;
  endCaret: CaretPos | null;
  startOldData: BlockData | null;
  endOldData: BlockData | null;
}
