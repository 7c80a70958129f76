import type { DocBlock, TextChangeOp, TextOp } from "../../../commons/index.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../interface/CaretPos.ts";
import { calType, type TypingKind } from "./calType.ts";
import { ChildContent, getBlankCells } from "./ChildContent.ts";
import { changesGrid, rebaseRecord, rebaseTable } from "./rebase.ts";
import { applyTo, TextChange } from "./TextChange.ts";
import type { BlockPlace, UndoHost } from "./UndoHost.ts";

/** Answers the record that is to be kept in the place of the given one. */
export type Amendment = (block: DocBlock) => DocBlock;

/** One recorded change. `undo` and `redo` answer false when there is nothing left for them to act on. */
export abstract class UndoAction {
  /** Where the caret goes after an undo. Only the steps of the history have carets, not the members of a group. */
  beforeCaretPos: CaretPos = EMPTY_CARET_POS;
  /** Where it goes after a redo. */
  afterCaretPos: CaretPos = EMPTY_CARET_POS;
  /** What it did to other blocks at the same time. */
  readonly parts: readonly UndoAction[] = [];

  constructor(
    readonly blockId = "",
    /** What the step did to the text of its block. */
    readonly text?: TextChange,
  ) {}

  abstract undo(host: UndoHost): boolean;
  abstract redo(host: UndoHost): boolean;

  /** What others have done to a table or a code block stands in its way, and in that of all that depends on it. */
  isBlocked(_host: UndoHost, _direction: "undo" | "redo"): boolean {
    return false;
  }

  amendBlocks(_amend: Amendment): void {}
}

/** A change of one block's text. */
export class UpdateBlockTextAction extends UndoAction {
  declare readonly text: TextChange;
  /** Of the first change; merging does not alter it. */
  readonly type: TypingKind;

  constructor(blockId: string, before: readonly TextOp[], change: readonly TextChangeOp[]) {
    super(blockId, TextChange.make(before, change));
    this.type = calType(change);
  }

  undo(host: UndoHost): boolean {
    return this.replay(host);
  }

  redo(host: UndoHost): boolean {
    return this.replay(host);
  }

  combinable(next: UpdateBlockTextAction): boolean {
    return (
      next.blockId === this.blockId &&
      !next.type.begin &&
      next.type.textType === this.type.textType &&
      next.afterCaretPos.blockId === this.afterCaretPos.blockId &&
      Math.abs(next.afterCaretPos.offset - this.afterCaretPos.offset) <= 1 &&
      // Any difference between the two is somebody else's, and must not become part of this step.
      this.text.isFollowedBy(next.text)
    );
  }

  combine(next: UpdateBlockTextAction): void {
    this.text.append(next.text);
    this.afterCaretPos = next.afterCaretPos;
  }

  private replay(host: UndoHost): boolean {
    const current = host.readBlock(this.blockId)?.text;
    if (!current) return false;
    const change = this.text.replay(current);
    if (change.length === 0) return false;
    host.writeText(this.blockId, change);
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
    super(before.id, before.text && after.text && TextChange.between(before.text, after.text));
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
    if (!current) return true;
    const written = this.added.getWrittenByOthers(host);
    const reshaped = rebaseTable(from, to, current, written, getBlankCells(host, current), () => "");
    return reshaped ? !changesGrid(current, reshaped) : changesGrid(from, current) || written.size > 0;
  }

  override amendBlocks(amend: Amendment): void {
    [this.before, this.after] = [amend(this.before), amend(this.after)];
  }

  protected abstract write(host: UndoHost, block: DocBlock): void;

  private replay(host: UndoHost, from: DocBlock, to: DocBlock): boolean {
    const current = host.readBlock(from.id);
    if (!current) return false;
    const written = this.added.getWrittenByOthers(host);
    const createCell = () => host.createCell();
    const reshaped =
      changesGrid(from, to) && rebaseTable(from, to, current, written, getBlankCells(host, current), createCell);
    const record = reshaped || rebaseRecord(from, to, current);
    if (this.text && current.text) record.text = applyTo(current.text, this.text.replay(current.text));
    this.write(host, record);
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

/** A block comes or goes. One in which others have written since stays, with only their text in it. */
abstract class BlockListAction extends UndoAction {
  /** The other half of a move. What others have done to the block goes along with it. */
  counterpart: BlockListAction | null = null;
  /** Set while the block stays for the sake of others. */
  private stays = false;
  /** Set while the block is in the document. */
  protected children: ChildContent | null = null;

  constructor(
    /** As it was when it last came or went. */
    private block: DocBlock,
    /** Where it stood; null while it is in the document. */
    private place: BlockPlace | null,
  ) {
    super(block.id, block.text && (place ? TextChange.between(block.text, []) : TextChange.between([], block.text)));
  }

  /** Equal for the two halves of a move. Empty for a block that nothing tells from others. */
  get content(): string {
    const { type, text, embedData, children } = this.block;
    return text?.length || embedData || children ? JSON.stringify([type, text, embedData, children]) : "";
  }

  protected isWrittenByOthers(host: UndoHost): boolean {
    return !this.isMoved(host) && (this.children?.getWrittenByOthers(host).size ?? 0) > 0;
  }

  override amendBlocks(amend: Amendment): void {
    this.block = amend(this.block);
  }

  /** All that is in the block stands at its other place too. */
  private isMoved(host: UndoHost): boolean {
    return this.counterpart !== null && host.readBlock(this.counterpart.blockId) !== null;
  }

  protected remove(host: UndoHost): boolean {
    const current = host.readBlock(this.blockId);
    if (!current || this.isWrittenByOthers(host)) return false;
    const change = (current.text && this.text?.replay(current.text)) ?? [];
    this.stays = !this.isMoved(host) && applyTo(current.text ?? [], change).length > 0;
    if (this.stays) {
      host.writeText(this.blockId, change);
      return true;
    }
    this.block = current;
    this.children = null;
    this.place = host.removeBlock(this.blockId);
    return true;
  }

  protected restore(host: UndoHost): boolean {
    const { stays, place, counterpart } = this;
    const current = host.readBlock(this.blockId)?.text;
    const moved = counterpart && host.readBlock(counterpart.blockId);
    // Others have deleted the line since it was moved, or moved it on.
    if (counterpart && !moved && !stays) return false;
    this.stays = false;
    this.place = null;
    if (stays) {
      if (current && this.text) host.writeText(this.blockId, this.text.replay(current));
      return Boolean(current);
    }
    const own = this.text && applyTo([], this.text.replay([]));
    const record = moved ? rebaseRecord(counterpart.block, this.block, moved) : this.block;
    const text = moved?.text ?? own;
    const block = { ...record, id: this.blockId, ...(text && { text }) };
    if (!place || !host.restoreBlock(block, place)) return false;
    this.block = block;
    this.children = new ChildContent(host, block);
    return true;
  }
}

/** A block was inserted. */
export class CreateBlockAction extends BlockListAction {
  /** The lines that a table or a code block came with. They are undone by themselves when the block has to stay. */
  override readonly parts: readonly UndoAction[];
  private arePartsUndone = false;

  constructor(host: UndoHost, block: DocBlock) {
    super(block, null);
    this.children = new ChildContent(host, block);
    // A cell keeps a line.
    const toPart = (line: DocBlock, index: number) =>
      index === 0 && line.text ? new UpdateBlockTextAction(line.id, [], line.text) : new CreateBlockAction(host, line);
    this.parts = this.children.contents.flatMap(([, lines]) => lines.map(toPart));
  }

  undo(host: UndoHost): boolean {
    if (!this.isWrittenByOthers(host)) return this.remove(host);
    this.arePartsUndone = true;
    return this.parts.toReversed().filter((part) => part.undo(host)).length > 0;
  }

  redo(host: UndoHost): boolean {
    if (!this.arePartsUndone) return this.restore(host);
    this.arePartsUndone = false;
    return this.parts.filter((part) => part.redo(host)).length > 0;
  }
}

/** A block was deleted. */
export class DeleteBlockAction extends BlockListAction {
  override isBlocked(host: UndoHost): boolean {
    return this.isWrittenByOthers(host);
  }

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

  /** The document knows no move: a line is inserted under a new id and deleted at its old place. */
  findMoves(): void {
    const created = new Map<string, CreateBlockAction>();
    for (const action of this.actions) {
      if (action instanceof CreateBlockAction && action.content) created.set(action.content, action);
      if (!(action instanceof DeleteBlockAction) || created.size === 0) continue;
      const copy = created.get(action.content);
      if (!copy) continue;
      created.delete(action.content);
      [copy.counterpart, action.counterpart] = [action, copy];
    }
  }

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
