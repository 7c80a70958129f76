import { assert, type DocBlock, type TextChangeOp, type TextOp } from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { toError } from "../interface/errors.ts";
import {
  type Amendment,
  CreateBlockAction,
  DeleteBlockAction,
  ReplaceBlockAction,
  type UndoAction,
  UndoGroupAction,
  UpdateBlockDataAction,
  UpdateBlockTextAction,
} from "./undoActions.ts";
import type { ForeignChange, TextChange, TextPlace } from "./TextChange.ts";
import type { BlockPlace, UndoHost } from "./UndoHost.ts";

const AT_END = -1;
/** Somebody who corrects what they have just typed goes back by a few. */
const RECENT_STEPS = 10;

/** One editor's history of this user's changes. It keeps the stored records that it is given, without copying them. */
export class UndoState {
  /** Oldest first. */
  actions: UndoAction[] = [];
  /** How many actions are applied, or -1 when nothing has been undone since the last was recorded. */
  undoCursor = AT_END;
  /** What the steps did to the text of each block, oldest first. */
  private readonly textChanges = new Map<string, TextChange[]>();
  private currentGroup: UndoGroupAction | null = null;
  private groupCounter = 0;
  /** The last two places of the caret, oldest first. */
  private caretPos: CaretPos[] = [];
  /** Steps after which the caret may still be moved by whoever made them. */
  private unsettled: UndoAction[] = [];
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
  }

  reset(): void {
    this.actions = [];
    this.textChanges.clear();
    this.undoCursor = AT_END;
    if (this.currentGroup) this.currentGroup = this.createGroup();
  }

  /** Drops what could be redone. */
  prepareSveUndoState(): void {
    if (this.replaying || this.undoCursor === AT_END) return;
    this.actions.length = this.undoCursor;
    this.undoCursor = AT_END;
  }

  onUpdateBlockTextAction(blockId: string, before: readonly TextOp[], change: readonly TextChangeOp[]): void {
    this.addAction(new UpdateBlockTextAction(blockId, before, change));
  }

  /** Tells the history of a change that is not its to take back, so that undo and redo go around it. */
  onForeignTextChange(blockId: string, foreign: ForeignChange): void {
    const changes = this.replaying ? [] : (this.textChanges.get(blockId) ?? []);
    const toUndo = changes.filter(({ applied }) => applied).toReversed();
    const toRedo = changes.filter(({ applied }) => !applied);
    for (const side of [toUndo, toRedo]) {
      side.reduce<ForeignChange | null>((carried, change) => carried && change.absorb(carried), foreign);
    }
  }

  /** Whether the letter before that place was written in one of the last steps, and by nobody else. */
  hasWritten(blockId: string, place: TextPlace): boolean {
    const changes = this.textChanges.get(blockId)?.filter(({ applied }) => applied) ?? [];
    let at: TextPlace | null = place;
    for (const change of changes.slice(-RECENT_STEPS).toReversed()) {
      if (!change.isAt(at.text)) return false;
      at = change.trace(at);
      if (!at) return true;
    }
    return false;
  }

  onUpdateBlockDataAction(before: DocBlock, after: DocBlock): void {
    assert(before.id === after.id && before.type === after.type, "a data update changes neither id nor type");
    this.addAction(new UpdateBlockDataAction(this.host, before, after));
  }

  onReplaceBlockAction(before: DocBlock, after: DocBlock): void {
    assert(before.id === after.id, "a replaced block keeps its id");
    this.addAction(new ReplaceBlockAction(this.host, before, after));
  }

  onCreateBlockAction(block: DocBlock): void {
    this.addAction(new CreateBlockAction(this.host, block));
  }

  onDeleteBlockAction(block: DocBlock, place: BlockPlace): void {
    this.addAction(new DeleteBlockAction(block, place));
  }

  /** Rewrites the records that the steps keep, for what no undo may bring back as it was. */
  amendBlocks(amend: Amendment): void {
    for (const action of this.actions) action.amendBlocks(amend);
    this.currentGroup?.amendBlocks(amend);
  }

  addAction(action: UndoAction): void {
    if (this.replaying) return;
    this.prepareSveUndoState();
    if (this.currentGroup) {
      this.currentGroup.actions.push(action);
      this.indexText(action);
      return;
    }
    action.beforeCaretPos = action.afterCaretPos = this.host.getCaretPos();
    if (action instanceof UpdateBlockTextAction) this.addTyping(action);
    else {
      this.indexText(action);
      this.addStep(action);
    }
  }

  beginGroup(): void {
    if (this.groupCounter++ === 0) this.currentGroup = this.createGroup();
  }

  endGroup(): void {
    assert(this.currentGroup, "no undo group is open");
    if (--this.groupCounter > 0) return;
    const group = this.currentGroup;
    this.currentGroup = null;
    group.findMoves();
    if (group.actions.length > 0) this.addStep(group);
    else if (!this.replaying) console.warn("empty undo group, skip it");
  }

  hasGroup(): boolean {
    return this.groupCounter > 0;
  }

  canUndo(): boolean {
    return this.actions.length > 0 && this.undoCursor !== 0;
  }

  canRedo(): boolean {
    return this.undoCursor !== AT_END && this.undoCursor < this.actions.length;
  }

  /** Takes back the newest step that still has something to act on. */
  undo(): boolean {
    return this.replay("undo", () => {
      while (this.undoCursor > 0) {
        const action = this.actions[--this.undoCursor];
        if (action?.undo(this.host)) return action.beforeCaretPos;
      }
      return null;
    });
  }

  redo(): boolean {
    return this.replay("redo", () => {
      while (this.undoCursor < this.actions.length) {
        const action = this.actions[this.undoCursor++];
        if (action?.redo(this.host)) return action.afterCaretPos;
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
    if (this.currentGroup?.actions.length) {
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

  private createGroup(): UndoGroupAction {
    const group = new UndoGroupAction();
    if (!this.replaying) group.beforeCaretPos = group.afterCaretPos = this.host.getCaretPos();
    return group;
  }

  private addTyping(action: UpdateBlockTextAction): void {
    const last = this.actions.at(-1);
    if (last instanceof UpdateBlockTextAction && last.combinable(action)) {
      last.combine(action);
      this.settleLater(last);
      return;
    }
    // The page has typed already, so the caret is past the change.
    const before = this.lastCaretPos();
    action.beforeCaretPos = before.blockId === action.blockId ? before : EMPTY_CARET_POS;
    this.indexText(action);
    this.addStep(action);
  }

  private indexText({ blockId, text, parts }: UndoAction): void {
    for (const part of parts) this.indexText(part);
    if (!text) return;
    // Those that are undone can no longer be redone.
    const earlier = this.textChanges.get(blockId)?.filter(({ applied }) => applied) ?? [];
    this.textChanges.set(blockId, [...earlier, text]);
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
