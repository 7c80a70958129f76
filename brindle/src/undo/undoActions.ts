import { isEqual } from "es-toolkit";
import { type DocBlock, RichTextType, type TextChangeOp, type TextOp } from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { calType, type TypingKind } from "./calType.ts";
import { ChildContent } from "./ChildContent.ts";
import { changesGrid, rebaseRecord, rebaseText } from "./rebase.ts";
import type { BlockPlace, UndoHost } from "./UndoHost.ts";

/** A change that is not in the history, and the text that it was made to. */
export interface ForeignChange {
  text: readonly TextOp[];
  change: readonly TextChangeOp[];
}

/** Answers the record that is to be kept in the place of the given one. */
export type Amendment = (block: DocBlock) => DocBlock;

/** One recorded change. `undo` and `redo` answer false when there is nothing left for them to act on. */
export abstract class UndoAction {
  /** Where the caret goes after an undo. Only the steps of the history have carets, not the members of a group. */
  beforeCaretPos: CaretPos = EMPTY_CARET_POS;
  /** Where it goes after a redo. */
  afterCaretPos: CaretPos = EMPTY_CARET_POS;

  abstract undo(host: UndoHost): boolean;
  abstract redo(host: UndoHost): boolean;

  /** What others have done to a table or a code block stands in its way, and in that of all that depends on it. */
  isBlocked(_host: UndoHost, _direction: "undo" | "redo"): boolean {
    return false;
  }

  amendBlocks(_amend: Amendment): void {}
}

/** A change of one block's text. Each replay renews the two texts, so that they hold what others have added. */
export class UpdateBlockTextAction extends UndoAction {
  /** False while it is undone. */
  applied = true;
  private kind?: TypingKind;

  constructor(
    readonly blockId: string,
    private before: TextOp[],
    private after: TextOp[],
  ) {
    super();
  }

  /** Of the first change; merging does not alter it. */
  get type(): TypingKind {
    return (this.kind ??= calType(this.before, this.after));
  }

  undo(host: UndoHost): boolean {
    const current = host.readBlock(this.blockId)?.text;
    if (!current) return false;
    this.applied = false;
    [this.before, this.after] = [rebaseText(this.after, this.before, current), current];
    return this.write(host, this.before);
  }

  redo(host: UndoHost): boolean {
    const current = host.readBlock(this.blockId)?.text;
    if (!current) return false;
    this.applied = true;
    [this.before, this.after] = [current, rebaseText(this.before, this.after, current)];
    return this.write(host, this.after);
  }

  /**
   * Takes in a change that somebody made to the text on this action's present side, and answers it as it reads on the
   * other side. Null when it was made to another text; a replay then has to find it by comparing.
   */
  absorb({ text, change }: ForeignChange): ForeignChange | null {
    const [near, far] = this.applied ? [this.after, this.before] : [this.before, this.after];
    if (RichTextType.diff(near, text).length > 0) return null;
    const carried = RichTextType.transform(change, RichTextType.diff(near, far), "right");
    const newNear = RichTextType.apply(near, change) as TextOp[];
    const newFar = RichTextType.apply(far, carried) as TextOp[];
    [this.before, this.after] = this.applied ? [newFar, newNear] : [newNear, newFar];
    return { text: far, change: carried };
  }

  combinable(next: UpdateBlockTextAction): boolean {
    return (
      next.blockId === this.blockId &&
      !next.type.begin &&
      next.type.textType === this.type.textType &&
      next.afterCaretPos.blockId === this.afterCaretPos.blockId &&
      Math.abs(next.afterCaretPos.offset - this.afterCaretPos.offset) <= 1 &&
      // Any difference between the two is somebody else's, and must not become part of this step.
      isEqual(next.before, this.after)
    );
  }

  combine(next: UpdateBlockTextAction): void {
    this.after = next.after;
    this.afterCaretPos = next.afterCaretPos;
  }

  private write(host: UndoHost, text: TextOp[]): boolean {
    if (isEqual(this.before, this.after)) return false;
    host.writeText(this.blockId, text);
    return true;
  }
}

abstract class BlockRecordAction extends UndoAction {
  /** The containers that the next replay takes off the page. */
  private added: ChildContent;

  constructor(
    host: UndoHost,
    private before: DocBlock,
    private after: DocBlock,
  ) {
    super();
    this.added = new ChildContent(host, after, before);
  }

  undo(host: UndoHost): boolean {
    return !this.isBlocked(host, "undo") && this.replay(host, this.after, this.before);
  }

  redo(host: UndoHost): boolean {
    return !this.isBlocked(host, "redo") && this.replay(host, this.before, this.after);
  }

  override isBlocked(host: UndoHost, direction: "undo" | "redo"): boolean {
    const [from, to] = direction === "undo" ? [this.after, this.before] : [this.before, this.after];
    if (!changesGrid(from, to)) return false;
    const current = host.readBlock(from.id);
    return !current || rebaseRecord(from, to, current) === current || this.added.isWrittenByOthers(host);
  }

  override amendBlocks(amend: Amendment): void {
    [this.before, this.after] = [amend(this.before), amend(this.after)];
  }

  protected abstract write(host: UndoHost, block: DocBlock): void;

  private replay(host: UndoHost, from: DocBlock, to: DocBlock): boolean {
    const current = host.readBlock(from.id);
    if (!current) return false;
    this.write(host, rebaseRecord(from, to, current));
    this.added = new ChildContent(host, to, from);
    return true;
  }
}

/** A change of a block's fields. */
export class UpdateBlockDataAction extends BlockRecordAction {
  protected write(host: UndoHost, block: DocBlock): void {
    host.writeData(block);
  }
}

/** A block was built anew under its id, perhaps as another type. */
export class ReplaceBlockAction extends BlockRecordAction {
  protected write(host: UndoHost, block: DocBlock): void {
    host.replaceBlock(block);
  }
}

/** A block comes or goes. One in which others have written since stays: a line with only their text in it, a table whole. */
abstract class BlockListAction extends UndoAction {
  /** Set while the block stays for the sake of others. */
  private takenOut: UpdateBlockTextAction | null = null;
  /** Set while the block is in the document. */
  protected children: ChildContent | null = null;

  constructor(
    /** As it was when it last came or went. */
    private block: DocBlock,
    /** Where it stood; null while it is in the document. */
    private place: BlockPlace | null,
  ) {
    super();
  }

  override isBlocked(host: UndoHost): boolean {
    return this.children?.isWrittenByOthers(host) ?? false;
  }

  override amendBlocks(amend: Amendment): void {
    this.block = amend(this.block);
  }

  protected remove(host: UndoHost): boolean {
    const current = host.readBlock(this.block.id);
    if (!current || this.isBlocked(host)) return false;
    const own = this.block.text;
    if (own && current.text && !isEqual(own, current.text) && rebaseText(own, [], current.text).length > 0) {
      this.takenOut = new UpdateBlockTextAction(current.id, [], own);
      return this.takenOut.undo(host);
    }
    this.block = current;
    this.children = null;
    this.place = host.removeBlock(current.id);
    return true;
  }

  protected restore(host: UndoHost): boolean {
    const { takenOut, place } = this;
    this.takenOut = this.place = null;
    if (takenOut) return takenOut.redo(host);
    if (!place || !host.restoreBlock(this.block, place)) return false;
    this.children = new ChildContent(host, this.block);
    return true;
  }
}

/** A block was inserted. */
export class CreateBlockAction extends BlockListAction {
  constructor(host: UndoHost, block: DocBlock) {
    super(block, null);
    this.children = new ChildContent(host, block);
  }

  undo(host: UndoHost): boolean {
    return this.remove(host);
  }

  redo(host: UndoHost): boolean {
    return this.restore(host);
  }
}

/** A block was deleted. */
export class DeleteBlockAction extends BlockListAction {
  undo(host: UndoHost): boolean {
    return this.restore(host);
  }

  redo(host: UndoHost): boolean {
    return this.remove(host);
  }
}

/** Changes that are one step to the user. */
export class UndoGroupAction extends UndoAction {
  readonly actions: UndoAction[] = [];
  /** How many of the last actions are undone. A replay that is blocked stops part of the way. */
  private undoneCount = 0;

  undo(host: UndoHost): boolean {
    let changed = false;
    for (const action of this.actions.toReversed().slice(this.undoneCount)) {
      if (action.isBlocked(host, "undo")) break;
      changed = action.undo(host) || changed;
      this.undoneCount++;
    }
    return changed;
  }

  redo(host: UndoHost): boolean {
    let changed = false;
    for (const action of this.actions.slice(this.actions.length - this.undoneCount)) {
      if (action.isBlocked(host, "redo")) break;
      changed = action.redo(host) || changed;
      this.undoneCount--;
    }
    return changed;
  }

  override amendBlocks(amend: Amendment): void {
    for (const action of this.actions) action.amendBlocks(amend);
  }
}
