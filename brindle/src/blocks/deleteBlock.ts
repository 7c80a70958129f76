import type { Editor } from "../editor/Editor.ts";
import type { DeleteBlockOptions, InsertBlockOptions } from "../interface/editOptions.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import type { BlockData } from "../text/BlockData.ts";
import { createBlockData } from "./blockData.ts";
import { handleBlockDeleted } from "./blockEvents.ts";
import { fixEmptyContainer as askOwnerToRefill } from "./blockHooks.ts";
import { deleteNotAllowed, isComplexBlock, isList } from "./blockKinds.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockCount,
  getBlockIndex,
  getParentBlock,
  getParentContainer,
  isMainContainer,
} from "./container/navigation.ts";
import { deleteBlock as removeFromPage } from "./container/pageEdits.ts";
import { getHeadingChildren, isCollapsed, isCollapsedChild } from "./HeadingBlock.ts";
import { fixListParent, keepingListsNumbered, listTree, noteListChange } from "./list/pageLists.ts";

function assertDeletable(editor: Editor, blocks: HTMLElement[]): void {
  const all = blocks.flatMap((block) =>
    isComplexBlock(block) ? [block, ...getAllBlocksInComplexBlock(block)] : block,
  );
  if (all.some((block) => !editor.isBlockWritable(block) || editor.isTitleBlock(block))) throw new AccessDeniedError();
}

/** The block and what goes with it, in document order. */
function collectBlocks(block: HTMLElement, options: DeleteBlockOptions): HTMLElement[] {
  const hidden = isCollapsed(block) && !options.fromUndo ? getHeadingChildren(block).filter(isCollapsedChild) : [];
  const nested = options.withChildren && isList(block) ? listTree.getAllChildrenFlat(block) : [];
  return [...new Set([block, ...hidden, ...nested])].sort((a, b) => getBlockIndex(a) - getBlockIndex(b));
}

function deleteOne(editor: Editor, block: HTMLElement, options: DeleteBlockOptions): void {
  const container = getParentContainer(block);
  for (const field of ["hoverBlock", "hoverComplexBlock", "focusedBlock"] as const) {
    if (block.contains(editor[field])) editor[field] = null;
  }
  handleBlockDeleted(container, block, getBlockIndex(block), options);
  editor.submitDeleteBlockAction(block, options.fromUndo);
  removeFromPage(container, block);
}

/**
 * Deletes a block as one undo step. A folded heading takes its hidden section along. After a user's own deletion,
 * lists are renumbered and an emptied container is refilled.
 *
 * @throws AccessDeniedError, with nothing changed, when one of the blocks may not be deleted.
 */
export function deleteBlock(editor: Editor, block: HTMLElement, options: DeleteBlockOptions): void {
  const container = getParentContainer(block);
  const blocks = collectBlocks(block, options);
  assertDeletable(editor, blocks);
  const tidiesUp = options.localAction && !options.fromUndo;
  const orphans =
    tidiesUp && blocks.length === 1 && isList(block) && !deleteNotAllowed(block) ? listTree.getAllChildren(block) : [];
  editor.getAgentSelector().getCurPopover()?.hide();

  editor.inUndoGroup(() => {
    keepingListsNumbered(() => {
      for (const target of blocks.filter((candidate) => !deleteNotAllowed(candidate)).toReversed()) {
        if (tidiesUp) noteListChange(target);
        deleteOne(editor, target, options);
      }
      fixListParent(editor, orphans);
    });
    if (tidiesUp && !options.noFixEmptyContainer) fixEmptyContainer(editor, container);
  });
  editor.fixSelection({ autoScroll: true });
}

/** Gives an emptied container a block again. A note with a title keeps the title and one block below it. */
export function fixEmptyContainer(editor: Editor, container: HTMLElement): void {
  const titled = isMainContainer(container) && editor.options.titleInEditor;
  const insert = (index: number, fields: Partial<BlockData>, options: InsertBlockOptions) =>
    editor.insertBlock(container, index, BLOCK_TYPE.TEXT, createBlockData(editor, BLOCK_TYPE.TEXT, fields), options);

  if (getBlockCount(container) === 0) {
    // With the last block gone the caret is in no block, but still in the editor.
    const focusToBlock = editor.rootContainer().contains(document.getSelection()?.anchorNode ?? null);
    const options = { fromUndo: false, localAction: true, focusToBlock };
    const owner = isMainContainer(container) ? null : getParentBlock(container);
    if (!owner || !askOwnerToRefill(owner, options)) insert(0, titled ? { heading: 1 } : {}, options);
  }
  if (titled && getBlockCount(container) === 1)
    insert(1, {}, { fromUndo: false, localAction: true, focusToBlock: false });
}
