// Changes to the blocks that a container shows. They touch the page only: the editor adds the undo record and the
// operation for a local edit, and calls the remote twins for what other users did.
import { assert, type DocBlock, getContainerBlocks, RichTextType } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { hasClass } from "../../utils/dom.ts";
import { blockData2DocBlock, createBlockData, saveData as saveBlock } from "../blockData.ts";
import { hideSuggestionsIn } from "../blockEvents.ts";
import { handleBlockLoaded, handleBlockReload, handleChildBlockChanged } from "../blockHooks.ts";
import { isCodeBlock, isTextTypeBlock } from "../blockKinds.ts";
import { createBlockFromStored } from "../createBlock.ts";
import { foldIntoSection, releaseFoldedBlocks } from "../HeadingBlock.ts";
import { keepField } from "../keptFields.ts";
import { remoteDeleteBlocks } from "../selection/remoteDeleteBlocks.ts";
import { updateBlockData as showData, updateBlockText as showText } from "../updateBlock.ts";
import {
  getAllBlocks,
  getBlockByIndex,
  getBlockCount,
  getBlockIndex,
  getContainerKey,
  getLastBlock,
  getParentBlock,
  getParentContainer,
  insertBlockElements,
  isMainContainer,
  removeBlockElement,
} from "./navigation.ts";

export function loadBlocks(editor: Editor, container: HTMLElement, stored: DocBlock[]): void {
  const blocks = stored.map((record) => createBlockFromStored(editor, record));
  insertBlockElements(container, -1, blocks);
  for (const block of blocks) handleBlockLoaded(block);
  // A child container is loaded before its block is in the page.
  if (stored.length === 0 && container.isConnected) addFirstBlock(editor, container, true);
  else if (stored.length === 0) editor.later(() => container.isConnected && addFirstBlock(editor, container, false), 0);
  editor.callbacks.onLoadBlocks?.(editor, container, stored);
}

/** Every container holds a block. A shared document is left to somebody who may write it. */
export function addFirstBlock(editor: Editor, container: HTMLElement, focusToBlock: boolean): void {
  if (getBlockCount(container) > 0 || (!editor.isLocal() && editor.auth.permission !== "w")) return;
  const owner = isMainContainer(container) ? null : getParentBlock(container);
  const data = createBlockData(editor, owner && isCodeBlock(owner) ? BLOCK_TYPE.CODE_LINE : BLOCK_TYPE.TEXT);
  editor.insertBlock(container, 0, data.type, data, { fromUndo: true, focusToBlock, localAction: true });
}

/** The container's blocks as stored records, read from the page. */
export function saveData(container: HTMLElement): DocBlock[] {
  return getAllBlocks(container).map((block) => blockData2DocBlock(saveBlock(block)));
}

function getStoredBlocks(container: HTMLElement): DocBlock[] {
  const stored = getContainerBlocks(getEditor(container).data(), getContainerKey(container));
  assert(stored, "the container is not in the document");
  return stored;
}

/** Rebuilds a block from the stored document and returns the new element. */
export function reloadBlock(block: HTMLElement): HTMLElement {
  const container = getParentContainer(block);
  const index = getBlockIndex(block);
  const record = getStoredBlocks(container)[index];
  assert(record !== undefined, "the block is not in the document");
  handleBlockReload(container, block);
  const rebuilt = createBlockFromStored(getEditor(container), record);
  for (const name of ["title-block", "heading-collapsed-child"]) rebuilt.classList.toggle(name, hasClass(block, name));
  insertBlockElements(container, index, [rebuilt]);
  removeBlockElement(block);
  return rebuilt;
}

/** Puts back the blocks that the browser's own editing removed, and drops those it made up. False when all were there. */
export function restoreMissingBlocks(container: HTMLElement): boolean {
  const stored = getStoredBlocks(container);
  if (stored.length === getBlockCount(container)) return false;
  const editor = getEditor(container);
  const shown = new Map(
    getAllBlocks(container)
      .toReversed()
      .map((block) => [block.id, block]),
  );
  const wanted = stored.map((record) => shown.get(record.id) ?? createBlockFromStored(editor, record));
  const kept = new Set(wanted);
  for (const block of getAllBlocks(container)) if (!kept.has(block)) removeBlockElement(block);
  wanted.forEach((block, index) => block.isConnected || insertBlockElements(container, index, [block]));
  return true;
}

/** Index -1 appends. */
export function insertBlock(container: HTMLElement, index: number, block: HTMLElement): HTMLElement {
  insertBlockElements(container, index, [block]);
  return block;
}

export function remoteInsertBlocks(container: HTMLElement, index: number, blocks: readonly HTMLElement[]): void {
  insertBlockElements(container, index, blocks);
  for (const block of blocks) foldIntoSection(block);
}

export function deleteBlock(container: HTMLElement, target: number | HTMLElement): void {
  const block = typeof target === "number" ? getBlockByIndex(container, target) : target;
  const editor = getEditor(container);
  if (editor.isComposing() && editor.getCaretPos().blockId === block.id) editor.endComposition();
  releaseFoldedBlocks(block);
  removeBlockElement(block);
}

export function remoteDeleteBlocksAt(editor: Editor, container: HTMLElement, indexes: readonly number[]): void {
  const blocks = indexes.toSorted((a, b) => a - b).map((index) => getBlockByIndex(container, index));
  for (const block of blocks) {
    hideSuggestionsIn(editor, block);
    releaseFoldedBlocks(block);
    handleChildBlockChanged(block, "delete");
  }
  remoteDeleteBlocks(container, blocks, { fixCaret: true });
}

export function updateBlockData(container: HTMLElement, index: number, data: BlockData): void {
  showData(getBlockByIndex(container, index), data);
}

export function remoteUpdateBlockData(container: HTMLElement, index: number, data: BlockData): void {
  const block = getBlockByIndex(container, index);
  // Somebody else's folding or mind map must not hide what this user is reading; it shows when the note is next opened.
  for (const key of ["headingCollapsed", "viewAsMindmap"] as const) keepField(block, key, data[key]);
  showData(block, data);
}

export function updateBlockText(container: HTMLElement, index: number, change: RichTextOperations): void {
  showText(getBlockByIndex(container, index), change);
}

export function remoteUpdateBlockText(container: HTMLElement, index: number, change: RichTextOperations): void {
  const block = getBlockByIndex(container, index);
  const editor = getEditor(block);
  const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
  // The caret stays with what was typed at it. Else two people who write at one place would mix their letters.
  const offset = RichTextType.transformCursor(startOffset, change.ops, false);
  const isInStep = startBlock === block && getStoredBlocks(container)[index]?.id === block.id;
  const hasWritten = () => editor.undoState.hasWritten({ key: getContainerKey(container), index, offset });
  showText(block, change, isInStep && (editor.isLocal() || hasWritten()));
}

/** A press below a last block without text appends a line to write in. True when it did. */
export function tryAutoAppendNewTextBlock(editor: Editor, event: MouseEvent): boolean {
  if (editor.isReadOnly()) return false;
  const root = editor.rootContainer();
  const last = getLastBlock(root);
  if (isTextTypeBlock(last) || !editor.isBlockWritable(last)) return false;
  const { left, right, bottom } = last.getBoundingClientRect();
  const { clientX: x, clientY: y } = event;
  if (x < left || x > right || y < bottom || y > root.getBoundingClientRect().bottom) return false;
  editor.insertTextBlock(root, -1, "");
  event.preventDefault();
  event.stopPropagation();
  return true;
}
