import { isEqual } from "es-toolkit";
import { type DocBlock, RichTextType, type TextChangeOp, type TextOp } from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { calType, type TypingKind } from "./calType.ts";
import { rebaseRecord, rebaseText } from "./rebase.ts";
import type { BlockPlace, UndoHost } from "./UndoHost.ts";

/** A change that is not in the history, and the text that it was made to. */
export interface ForeignChange {
  text: readonly TextOp[];
  change: readonly TextChangeOp[];
}

/** One recorded change. `undo` and `redo` answer false when there is nothing left for them to act on. */
export abstract class UndoAction {
  /** Where the caret goes after an undo. Only the steps of the history have carets, not the members of a group. */
  beforeCaretPos: CaretPos = EMPTY_CARET_POS;
  /** Where it goes after a redo. */
  afterCaretPos: CaretPos = EMPTY_CARET_POS;

  abstract undo(host: UndoHost): boolean;
  abstract redo(host: UndoHost): boolean;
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
  constructor(
    private readonly before: DocBlock,
    private readonly after: DocBlock,
  ) {
    super();
  }

  undo(host: UndoHost): boolean {
    return this.replay(host, this.after, this.before);
  }

  redo(host: UndoHost): boolean {
    return this.replay(host, this.before, this.after);
  }

  protected abstract write(host: UndoHost, block: DocBlock): void;

  private replay(host: UndoHost, from: DocBlock, to: DocBlock): boolean {
    const current = host.readBlock(from.id);
    if (current) this.write(host, rebaseRecord(from, to, current));
    return current !== null;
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

/** A block comes or goes. One in which others have written since stays, with only their text in it. */
abstract class BlockListAction extends UndoAction {
  /** Set while the block stays for the sake of others. */
  private takenOut: UpdateBlockTextAction | null = null;

  constructor(
    /** As it was when it last came or went. */
    private block: DocBlock,
    /** Where it stood; null while it is in the document. */
    private place: BlockPlace | null,
  ) {
    super();
  }

  protected remove(host: UndoHost): boolean {
    const current = host.readBlock(this.block.id);
    if (!current) return false;
    const own = this.block.text;
    if (own && current.text && !isEqual(own, current.text) && rebaseText(own, [], current.text).length > 0) {
      this.takenOut = new UpdateBlockTextAction(current.id, [], own);
      return this.takenOut.undo(host);
    }
    this.block = current;
    this.place = host.removeBlock(current.id);
    return true;
  }

  protected restore(host: UndoHost): boolean {
    const { takenOut, place } = this;
    this.takenOut = this.place = null;
    if (takenOut) return takenOut.redo(host);
    return place !== null && host.restoreBlock(this.block, place);
  }
}

/** A block was inserted. */
export class CreateBlockAction extends BlockListAction {
  constructor(block: DocBlock) {
    super(block, null);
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

  undo(host: UndoHost): boolean {
    return this.actions.reduceRight((changed, action) => action.undo(host) || changed, false);
  }

  redo(host: UndoHost): boolean {
    return this.actions.reduce((changed, action) => action.redo(host) || changed, false);
  }
}
