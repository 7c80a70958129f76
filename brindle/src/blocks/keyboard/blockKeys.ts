/** What keys do in a single block, whatever its type. Each function answers whether the key is used up. */
import type { Editor } from "../../editor/Editor.ts";
import { clearingCommentedText } from "../carriedComments.ts";
import { BLOCK_TYPE, BOX_TYPE } from "../../interface/enums.ts";
import { getBlockBoxes, getBlockPlainText, isEmptyTextBlock } from "../blockData.ts";
import { getBlockType, isEntireSelected } from "../blockElement.ts";
import { getBlockPadding, isHeadingBlock } from "../blockFields.ts";
import { clearSelection, handleKeydownEvent } from "../blockHooks.ts";
import { deleteNotAllowed, getParentComplexBlock, isEmbedBlock, isTableBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getPreviousVisibleBlockInDeep } from "../container/deepNavigation.ts";
import { getBlockIndex, getNextBlock, getParentContainer, getPreviousBlock } from "../container/navigation.ts";
import { processMultiSelectionQuickInput } from "../quick-input/QuickInput.ts";
import { insertBlockText, removeBlock, unfoldHeading } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import type { BlockSelection } from "../selection/SelectionDetail.ts";
import { deleteAndPlaceCaret } from "../text-element/textKeys.ts";
import { cancelEvent } from "./cancelEvent.ts";
import { keepingLook } from "./keepingLook.ts";
import { isBackspace, isDelete, isEnterOnly, isPrintableKey, isShiftEnter } from "./keyboardTypes.ts";

/** A key that replaces a selection. */
export function isEditingKey(event: KeyboardEvent): boolean {
  return isPrintableKey(event.key) || isDeletingKey(event) || isEnterOnly(event) || isShiftEnter(event);
}

export function handleBlockKey(editor: Editor, detail: BlockSelection, event: KeyboardEvent): boolean {
  const block = detail.startBlock;
  if (!editor.isBlockWritable(block)) return true;
  if (isEditingKey(event) && !editor.isBlockMarkerExpired(block)) editor.setBlockMarkerExpired(block, true);
  if (isEntireSelected(block)) return handleEntireSelectedBlockKeydown(editor, block, event);
  const padding = getBlockPadding(block);
  if (padding && isBackspace(event) && detail.collapsed && detail.startOffset === 0) {
    editor.setBlockPadding(block, padding > 1 ? 1 : 0);
    return true;
  }
  if (!isEditingKey(event)) return false;
  if (!detail.collapsed) return replaceSelection(editor, detail, event);
  if (isEmbedBlock(block)) return handleEmbedKey(editor, detail, event);
  if (!isTextTypeBlock(block)) return true;
  if (!isDeletingKey(event) || !isEmptyTextBlock(block)) return false;
  return isDelete(event) ? deleteEmptyBlockForward(editor, block) : deleteEmptyBlockBackward(editor, block);
}

export function handleEntireSelectedBlockKeydown(editor: Editor, block: HTMLElement, event: KeyboardEvent): true {
  cancelEvent(event);
  if (isEnterOnly(event)) {
    insertParagraph(editor, block, "after");
  } else if (isDeletingKey(event) && !deleteNotAllowed(block) && !editor.isTitleBlock(block)) {
    editor.inUndoGroup(() => {
      // Inserted first, so that the container never runs empty and refills itself.
      insertParagraph(editor, block, "before");
      removeBlock(block);
    });
  }
  return true;
}

export function isDeletingKey(event: KeyboardEvent): boolean {
  return isBackspace(event) || isDelete(event);
}

function insertParagraph(editor: Editor, block: HTMLElement, side: "before" | "after"): void {
  editor.insertTextBlock(getParentContainer(block), getBlockIndex(block) + (side === "after" ? 1 : 0), "");
}

/** @returns false when the block refuses to go. */
function replaceByParagraph(editor: Editor, block: HTMLElement): boolean {
  if (deleteNotAllowed(block)) return false;
  selectBlock(editor.replaceBlockToText(block, ""), 0);
  return true;
}

function replaceSelection(editor: Editor, detail: BlockSelection, event: KeyboardEvent): boolean {
  const block = detail.startBlock;
  if (!isTextTypeBlock(block)) {
    const replace = () => replaceByParagraph(editor, block);
    if (isPrintableKey(event.key)) return !editor.undoState.replace(replace);
    replace();
    return true;
  }
  if (processMultiSelectionQuickInput(editor, event, detail)) return true;
  const clear = () =>
    clearingCommentedText(editor, detail, () => deleteAndPlaceCaret(block, detail.startOffset, detail.endOffset));
  if (isPrintableKey(event.key)) editor.undoState.replace(() => keepingLook(editor, detail, clear));
  else clear();
  return isDeletingKey(event);
}

function handleEmbedKey(editor: Editor, detail: BlockSelection, event: KeyboardEvent): boolean {
  const block = detail.startBlock;
  if (handleKeydownEvent(block, detail, event)) return true;
  if (isPrintableKey(event.key)) {
    const isBefore = detail.startOffset === 0;
    const neighbour = isBefore ? getPreviousBlock(block) : getNextBlock(block);
    if (neighbour && isTextTypeBlock(neighbour) && editor.isBlockWritable(neighbour)) {
      selectBlock(neighbour, isBefore ? -1 : 0);
    } else {
      insertParagraph(editor, block, isBefore ? "before" : "after");
    }
    return false;
  }
  if (!isDeletingKey(event)) insertParagraph(editor, block, event.shiftKey ? "before" : "after");
  else if (!clearSelection(block)) replaceByParagraph(editor, block);
  return true;
}

/** The title cannot go, so an empty one takes the plain text of the next block. One that holds more is no text to take. */
function deleteEmptyBlockForward(editor: Editor, block: HTMLElement): boolean {
  const next = getNextBlock(block);
  if (!next) return false;
  const isTitle = editor.isTitleBlock(block);
  if (isTitle && !(isTextTypeBlock(next) && getBlockBoxes(next).every(({ type }) => type === BOX_TYPE.BR)))
    return false;
  if (isTitle && !editor.isBlockWritable(next)) return true;
  editor.inUndoGroup(() => {
    const [kept, removed] = isTitle ? [block, next] : [next, block];
    unfoldHeading(removed);
    if (isTitle) insertBlockText(block, 0, getBlockPlainText(next).replaceAll("\n", " "));
    selectBlock(kept, 0);
    removeBlock(removed);
  });
  return true;
}

function deleteEmptyBlockBackward(editor: Editor, block: HTMLElement): boolean {
  if (getBlockType(block) !== BLOCK_TYPE.TEXT || isHeadingBlock(block)) return false;
  const target = getPreviousVisibleBlockInDeep(block);
  if (!target) return false;
  if (getPreviousBlock(block)) {
    editor.inUndoGroup(() => {
      selectBlock(target, -1);
      removeBlock(block);
    });
    return true;
  }
  const owner = getParentComplexBlock(block);
  if (!owner || !isTableBlock(owner)) return false;
  selectBlock(target, -1);
  return true;
}
