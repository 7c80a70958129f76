import { assert, type DocOp, DocType, type LetterPlace } from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS, isEqualCaretPos } from "../interface/CaretPos.ts";
import { toError } from "../interface/errors.ts";
import type { Change } from "./Change.ts";
import { type Amendment, type Typing, UndoAction } from "./UndoAction.ts";
import type { UndoHost } from "./UndoHost.ts";

const AT_END = -1;
/** Somebody who corrects what they have just typed goes back by a few. */
const RECENT_STEPS = 10;

/** One editor's history of this user's changes. */
export class UndoState {
  /** Oldest first. */
  actions: UndoAction[] = [];
  /** How many actions are applied, or -1 when nothing has been undone since the last was recorded. */
  undoCursor = AT_END;
  private currentGroup: UndoAction | null = null;
  private groupCounter = 0;
  /** The last two places of the caret, oldest first. */
  private caretPos: CaretPos[] = [];
  /** Steps after which the caret may still be moved by whoever made them. */
  private unsettled: UndoAction[] = [];
  /** Has removed the words that the next text replaces. */
  private replacing: UndoAction | undefined;
  /** Blocks react to a replay with edits of their own. Recording those would drop the steps still to redo. */
  private replaying = false;

  constructor(private readonly host: UndoHost) {}

  rememberCaretPos(): void {
    const caretPos = this.host.getCaretPos();
    if (caretPos.blockId) this.caretPos = [...this.caretPos.slice(-1), caretPos];
  }

  lastCaretPos(): CaretPos {
    return this.caretPos[0] ?? EMPTY_CARET_POS;
  }

  /**
   * Call before a key or a composition acts. The page reports caret moves late and runs timers after input, so this is
   * the only sure moment to see where the last step ended and the next begins.
   */
  beginInput(): void {
    this.settle();
    this.caretPos = [];
    this.rememberCaretPos();
    // An input method begins only after the key that has removed the words.
    if (this.replacing && !isEqualCaretPos(this.replacing.afterCaretPos, this.lastCaretPos()))
      this.replacing = undefined;
  }

  /** Removes the selected words for the text that is typed next: both are one step, without what was done before. */
  replace<Result>(remove: () => Result): Result {
    const [last] = this.getNearest();
    if (last) last.typing = undefined;
    const result = remove();
    this.settle();
    const [removal] = this.getNearest();
    if (removal !== last) this.replacing = removal;
    return result;
  }

  reset(): void {
    this.actions = [];
    this.undoCursor = AT_END;
    if (this.currentGroup) this.currentGroup = this.createGroup();
  }

  /** Drops what could be redone. */
  prepareSveUndoState(): void {
    if (this.replaying || this.undoCursor === AT_END) return;
    this.actions.length = this.undoCursor;
    this.undoCursor = AT_END;
  }

  /** Records an edit of this user that the document has just taken. Without `typing` it never joins the step before it. */
  addAction(change: Change, typing?: Typing): void {
    if (this.replaying) return this.onForeignChange(change);
    if (!change.inverse) return;
    this.prepareSveUndoState();
    if (this.currentGroup) {
      this.append(this.currentGroup, this.actions.at(-1), change.inverse);
      return;
    }
    const action = new UndoAction(change.inverse, typing);
    action.beforeCaretPos = action.afterCaretPos = this.host.getCaretPos();
    const last = this.actions.at(-1);
    const isReplacing = typing !== undefined && last !== undefined && last === this.replacing;
    this.replacing = undefined;
    if (isReplacing) last.typing = typing;
    if (isReplacing || last?.combinable(action)) {
      this.append(last, this.actions.at(-2), change.inverse);
      last.afterCaretPos = action.afterCaretPos;
      this.settleLater(last);
      return;
    }
    if (typing) {
      // The page has typed already, so the caret is past the change.
      const before = this.lastCaretPos();
      action.beforeCaretPos = before.blockId === typing.blockId ? before : EMPTY_CARET_POS;
    }
    this.addStep(action);
  }

  /** Tells the history of a change that is not its to take back, so that undo and redo go around it. */
  onForeignChange(change: Change): void {
    const [done, undone] = this.getNearest();
    done?.follow(change);
    undone?.follow(change);
  }

  /** Whether the letter before that place was written in one of the last steps, and by nobody else. */
  hasWritten(place: LetterPlace): boolean {
    let at: LetterPlace | null = place;
    const [newest] = this.getNearest();
    const end = this.countDone();
    const steps = [newest, ...this.actions.slice(Math.max(end - RECENT_STEPS, 0), end).toReversed()];
    for (const step of new Set(steps)) {
      if (!step) continue;
      const traced = step.trace(at);
      if (!traced.isOwn) return false;
      at = traced.place;
      if (!at) return true;
    }
    return false;
  }

  /** Rewrites the records that the steps keep, for what no undo may bring back as it was. */
  amendBlocks(amend: Amendment): void {
    for (const action of this.actions) action.amendBlocks(amend);
    this.currentGroup?.amendBlocks(amend);
  }

  beginGroup(): void {
    if (this.groupCounter++ === 0) this.currentGroup = this.createGroup();
  }

  endGroup(): void {
    assert(this.currentGroup, "no undo group is open");
    if (--this.groupCounter > 0) return;
    const group = this.currentGroup;
    this.currentGroup = null;
    if (!group.isEmpty) this.addStep(group);
    else if (!this.replaying) console.warn("empty undo group, skip it");
  }

  hasGroup(): boolean {
    return this.groupCounter > 0;
  }

  hasActions(): boolean {
    return this.actions.length > 0 || this.currentGroup?.isEmpty === false;
  }

  canUndo(): boolean {
    return this.actions.length > 0 && this.undoCursor !== 0;
  }

  canRedo(): boolean {
    return this.undoCursor !== AT_END && this.undoCursor < this.actions.length;
  }

  /** How many steps undo could take back. */
  countDone(): number {
    return this.undoCursor === AT_END ? this.actions.length : this.undoCursor;
  }

  /** Takes back the newest step that still has something to act on. */
  undo(): boolean {
    return this.replay("undo", () => {
      while (this.undoCursor > 0) {
        const action = this.actions[--this.undoCursor];
        if (action && this.turn(action, this.actions[this.undoCursor - 1])) return action.beforeCaretPos;
      }
      return null;
    });
  }

  redo(): boolean {
    return this.replay("redo", () => {
      while (this.undoCursor < this.actions.length) {
        const action = this.actions[this.undoCursor++];
        if (action && this.turn(action, this.actions[this.undoCursor])) return action.afterCaretPos;
      }
      return null;
    });
  }

  fixSelection(): void {
    this.host.fixSelection({ autoScroll: true });
  }

  /** `step` answers where the caret belongs, or null when it found nothing to do. */
  private replay(name: string, step: () => CaretPos | null): boolean {
    // A paste or a new formula may keep its group open while it waits. What the group holds so far is the newest step.
    if (this.currentGroup && !this.currentGroup.isEmpty) {
      this.addStep(this.currentGroup);
      this.currentGroup = this.createGroup();
    }
    this.settle();
    if (this.undoCursor === AT_END) this.undoCursor = this.actions.length;

    let caretPos: CaretPos | null;
    this.replaying = true;
    try {
      caretPos = step();
    } finally {
      this.replaying = false;
    }
    if (!caretPos) return false;

    try {
      this.host.setCaretPos(caretPos);
    } catch (error) {
      console.warn(`${name}: failed to restore caret pos: ${toError(error).message}`);
    }
    this.fixSelection();
    return true;
  }

  /** Brings the document to the other side of the step. `next` is the one that the same key would reach after it. */
  private turn(action: UndoAction, next: UndoAction | undefined): boolean {
    const present = this.host.data();
    for (const change of action.catchUp(present)) next?.follow(change);
    const op = action.turn(present);
    if (!op) return false;
    if (this.host.mayApply(op)) this.host.apply(op);
    else next?.follow(action.giveUp(op));
    return !action.isEmpty;
  }

  /** The steps that undo and redo would reach next. */
  private getNearest(): [done: UndoAction | undefined, undone: UndoAction | undefined] {
    if (this.currentGroup && !this.currentGroup.isEmpty) return [this.currentGroup, undefined];
    const end = this.countDone();
    return [this.actions[end - 1], this.actions[end]];
  }

  /** Adds a change to a step; what others have done between the two goes to the step below. */
  private append(action: UndoAction, below: UndoAction | undefined, way: DocOp): void {
    if (action.hasOthers && !action.isEmpty) {
      for (const change of action.catchUp(DocType.apply(this.host.data(), way))) below?.follow(change);
    }
    action.add(way);
  }

  private createGroup(): UndoAction {
    const group = new UndoAction();
    if (!this.replaying) group.beforeCaretPos = group.afterCaretPos = this.host.getCaretPos();
    return group;
  }

  private addStep(action: UndoAction): void {
    this.actions.push(action);
    this.settleLater(action);
  }

  private settleLater(action: UndoAction): void {
    this.host.fixSelection({ autoScroll: false });
    if (this.unsettled.push(action) === 1) this.host.later(() => this.settle());
  }

  private settle(): void {
    if (this.unsettled.length === 0) return;
    const caretPos = this.host.getCaretPos();
    for (const action of this.unsettled.splice(0)) action.afterCaretPos = caretPos;
  }
}
