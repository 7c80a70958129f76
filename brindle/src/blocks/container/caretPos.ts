import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { type CaretPos, EMPTY_CARET_POS } from "../../interface/CaretPos.ts";
import { getBlockTextLength } from "../blockText.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { findBlockById, getBlockIndex, getFirstBlock, getLastBlock, getParentContainer } from "./navigation.ts";

/** The caret at the start of the selection; the empty record without one. */
export function getCaretPosDeep(editor: Editor): CaretPos {
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return { ...EMPTY_CARET_POS };
  const { startBlock, startOffset } = detail;
  return { containerId: getParentContainer(startBlock).id, blockId: startBlock.id, offset: startOffset };
}

/** As `getCaretPosDeep`, where there has to be a selection. */
export function getCaretPos(editor: Editor): CaretPos {
  const caret = getCaretPosDeep(editor);
  assert(caret.blockId, "no caret");
  return caret;
}

export function setCaretPos(editor: Editor, { blockId, offset }: CaretPos): void {
  const block = findBlockById(editor.rootContainer(), blockId);
  assert(block, `no block ${blockId}`);
  editor.selectBlock(block, offset, offset);
}

/** Puts the caret as near to the position as the text now allows. False when the block is gone. */
export function tryRestoreCaretPos(editor: Editor, { blockId, offset }: CaretPos): boolean {
  const block = findBlockById(editor.rootContainer(), blockId);
  if (block) editor.selectBlock(block, offset > getBlockTextLength(block) ? -1 : offset);
  return block !== null;
}

/** The block of a selection that lies within one block. */
export function getFocusedBlock(editor: Editor): HTMLElement {
  const { startBlock, endBlock } = editor.getSelectionDetail();
  assert(startBlock && startBlock === endBlock, "the selection is not in one block");
  return startBlock;
}

/** -1 without a caret. */
export function getCurrentBlockIndex(source: Editor | Node): number {
  const { startBlock } = (source instanceof Node ? getEditor(source) : source).getSelectionDetail();
  return startBlock ? getBlockIndex(startBlock) : -1;
}

export function isFullSelected(container: HTMLElement, detail: SelectionDetail): boolean {
  const last = getLastBlock(container);
  if (detail.startBlock !== getFirstBlock(container) || detail.endBlock !== last) return false;
  return detail.startOffset === 0 && (detail.endOffset === -1 || detail.endOffset === getBlockTextLength(last));
}
