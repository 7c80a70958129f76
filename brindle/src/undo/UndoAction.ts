import {
  amendOp,
  composeOps,
  type DocBlock,
  type DocData,
  type DocOp,
  DocType,
  invertOp,
  type LetterPlace,
  takeBack,
  traceLetter,
} from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { toError } from "../interface/errors.ts";
import type { TypingKind } from "./calType.ts";
import { addChange, type Change, type Portion } from "./Change.ts";

/** What typing in one block was. Changes of one kind that follow each other are one step. */
export interface Typing {
  blockId: string;
  kind: TypingKind;
}

/** Answers the record that is to be kept in the place of the given one. */
export type Amendment = (block: DocBlock) => DocBlock;

/** One step of the user, kept as the way to its other side: without it while it is done, and with it while it is undone. */
export class UndoAction {
  /** Where the caret goes after an undo. */
  beforeCaretPos: CaretPos = EMPTY_CARET_POS;
  /** Where it goes after a redo. */
  afterCaretPos: CaretPos = EMPTY_CARET_POS;
  /** What has happened since the step was last done or undone, and is not the history's to take back. */
  private since: readonly Portion[] = [];
  /** The ways back of its changes, oldest first. */
  private ways: DocOp[];

  constructor(
    way: DocOp = null,
    public typing?: Typing,
  ) {
    this.ways = way ? [way] : [];
  }

  get isEmpty(): boolean {
    return this.ways.length === 0;
  }

  get hasOthers(): boolean {
    return this.since.length > 0;
  }

  /** Adds a change that was made right after the others. */
  add(way: DocOp): void {
    this.ways.push(way);
    // One for each key would add up in a note that stays open.
    if (this.typing) this.getWay();
  }

  follow(change: Change): void {
    this.since = addChange(this.since, change);
  }

  /**
   * Brings the way up to date with the present document. Answers what has happened since as it applies without the step,
   * for the step below to follow.
   */
  catchUp(present: DocData): Change[] {
    const states = [present];
    for (const { inverse } of this.since.toReversed()) states.unshift(DocType.apply(states[0] ?? present, inverse));
    let way = this.getWay();
    const passed = this.since.map((portion, index): Change => {
      const [before, after] = [states[index] ?? present, states[index + 1] ?? present];
      const left = way;
      try {
        const { op, others } = takeBack(before, left, portion.op, after);
        way = op;
        return { op: others, inverse: invertOp(others, DocType.apply(before, left)) };
      } catch (error) {
        // The step stays done, and the ones below it must know.
        console.warn(`a step can no longer be undone: ${toError(error).message}`);
        way = null;
        const op = DocType.compose(invertOp(left, before), portion.op);
        return { op, inverse: DocType.compose(portion.inverse, left) };
      }
    });
    this.ways = way ? [way] : [];
    this.since = [];
    return passed;
  }

  /** Answers what brings the document to the other side of the step; null when nothing is left of it. Catch up first. */
  turn(present: DocData): DocOp {
    const way = this.getWay();
    this.ways = way ? [invertOp(way, present)] : [];
    return way;
  }

  /** The document stays as it is, `op` wasn't made: so the step is no longer the history's. */
  giveUp(op: DocOp): Change {
    const inverse = this.getWay();
    this.ways = [];
    return { op: inverse, inverse: op };
  }

  combinable(next: UndoAction): boolean {
    return (
      next.typing !== undefined &&
      next.typing.blockId === this.typing?.blockId &&
      !next.typing.kind.begin &&
      next.typing.kind.textType === this.typing.kind.textType &&
      next.afterCaretPos.blockId === this.afterCaretPos.blockId &&
      Math.abs(next.afterCaretPos.offset - this.afterCaretPos.offset) <= 1
    );
  }

  /** Where a letter of the present document was before the step; null when the step or somebody since has written it. */
  trace(place: LetterPlace): { isOwn: boolean; place: LetterPlace | null } {
    let before: LetterPlace | null = place;
    for (const { inverse } of this.since.toReversed()) before = before && traceLetter(before, inverse);
    return { isOwn: before !== null, place: before && traceLetter(before, this.getWay()) };
  }

  amendBlocks(amend: Amendment): void {
    this.ways = this.ways.map((way) => amendOp(way, amend));
  }

  private getWay(): DocOp {
    const way = composeOps(this.ways.toReversed());
    this.ways = way ? [way] : [];
    return way;
  }
}
