import { assert, type DocBlock, getContainerBlocks, type TextChangeOp } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { isComplexBlock } from "../blocks/blockKinds.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockCount,
  getBlockIndex,
  getContainerId,
  getParentContainer,
  getPreviousBlock,
} from "../blocks/container/navigation.ts";
import { tryRestoreCaretPos } from "../blocks/container/caretPos.ts";
import type { CaretPos } from "../interface/CaretPos.ts";
import { docData2BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import type { BlockPlace, UndoHost } from "../undo/UndoHost.ts";
import type { Editor } from "./Editor.ts";
import { getStoredBlock } from "./storedBlocks.ts";

/** With all of them, deleting a whole note would take time and memory by the square of its length. */
const REMEMBERED_NEIGHBOURS = 50;

export function getBlockPlace(block: HTMLElement): BlockPlace {
  const previousIds: string[] = [];
  let previous = getPreviousBlock(block);
  while (previous && previousIds.length < REMEMBERED_NEIGHBOURS) {
    previousIds.push(getBlockId(previous));
    previous = getPreviousBlock(previous);
  }
  return { containerId: getContainerId(getParentContainer(block)), previousIds };
}

/** Replays the history through the editor's ordinary edits. */
export class EditorUndoHost implements UndoHost {
  constructor(private readonly editor: Editor) {}

  readBlock(blockId: string): DocBlock | null {
    const block = this.editor.getBlockById(blockId);
    if (!block) return null;
    // A table with a locked cell cannot be deleted, and the refusal would end a step half way.
    const parts = isComplexBlock(block) ? [block, ...getAllBlocksInComplexBlock(block)] : [block];
    return parts.every((part) => this.editor.isBlockWritable(part)) ? getStoredBlock(this.editor, block) : null;
  }

  readContainer(containerId: string): DocBlock[] {
    return getContainerBlocks(this.editor.data(), containerId) ?? [];
  }

  createCell(): string {
    return this.editor.createEmptyChildContainerData();
  }

  writeText(blockId: string, ops: TextChangeOp[]): void {
    const block = this.block(blockId);
    const change = new RichTextOperations(ops);
    const text = new RichTextDocument(getStoredBlock(this.editor, block).text ?? []).compose(change);
    const { endOffset: caretOffset } = change;
    this.editor.updateBlockText(block, text, { fromUndo: true, updateBlock: true, caretOffset });
  }

  writeData(stored: DocBlock): void {
    const options = { fromUndo: true, updateBlock: true, partial: false };
    this.editor.updateBlockData(this.block(stored.id), docData2BlockData(stored), options);
  }

  replaceBlock(stored: DocBlock): void {
    this.editor.replaceBlock(this.block(stored.id), docData2BlockData(stored), { fromUndo: true, focusToBlock: false });
  }

  removeBlock(blockId: string): BlockPlace {
    const block = this.block(blockId);
    const place = getBlockPlace(block);
    this.editor.deleteBlock(block, { fromUndo: true, localAction: true });
    return place;
  }

  restoreBlock(stored: DocBlock, place: BlockPlace): boolean {
    const container = this.editor.getContainerById(place.containerId);
    if (!container || this.editor.getBlockById(stored.id)) return false;
    const options = { fromUndo: true, focusToBlock: false, localAction: true };
    this.editor.insertBlock(container, this.indexOf(container, place), stored.type, docData2BlockData(stored), options);
    return true;
  }

  getCaretPos(): CaretPos {
    return this.editor.getCaretPos();
  }

  setCaretPos(caretPos: CaretPos): void {
    if (caretPos.blockId) tryRestoreCaretPos(this.editor, caretPos);
  }

  fixSelection(options: { autoScroll: boolean }): void {
    this.editor.fixSelection(options);
  }

  later(work: () => void): void {
    this.editor.later(work);
  }

  private indexOf(container: HTMLElement, { previousIds }: BlockPlace): number {
    if (previousIds.length === 0) return 0;
    for (const id of previousIds) {
      const previous = this.editor.getBlockById(id);
      if (previous) return getBlockIndex(previous) + 1;
    }
    return getBlockCount(container);
  }

  private block(id: string): HTMLElement {
    const block = this.editor.getBlockById(id);
    assert(block, `no block ${id}`);
    return block;
  }
}
