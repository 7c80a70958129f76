// Between a block's element and its data, in both directions.
import { assert } from "../../../commons/index.ts";
import { getEditor } from "../editor/registry.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import { readBlockText, saveData } from "./blockData.ts";
import { replaceBlockRichText } from "./blockElement.ts";
import {
  isHeadingBlock,
  setBlockComments,
  setBlockInlineStyle,
  setBlockPadding,
  setBlockQuoted,
  setBlockStyles,
  updateBlockAlign,
} from "./blockFields.ts";
import { updateBlockLockStatus } from "./blockLock.ts";
import { updateBlockMarker } from "./blockMarker.ts";
import { getBlockClass } from "./blockRegistry.ts";
import { getBlockTextLength } from "./blockText.ts";
import { collapseHeadingBlock, expandHeadingBlock } from "./HeadingBlock.ts";
import { getKeptField, keepFields } from "./keptFields.ts";
import { getPlaceholderRecord, isPlaceholderBlock, setPlaceholderRecord } from "./placeholder.ts";

/** Shows a whole record; what it lacks is cleared. The heading level stays: changing it replaces the block. */
export function updateBlockData(block: HTMLElement, data: BlockData): void {
  if (isPlaceholderBlock(block)) return setPlaceholderRecord(block, data);
  getBlockClass(block).updateBlockData(block, data);
  updateBlockLockStatus(getEditor(block), block, data.lock);
  updateBlockAlign(block, data.align);
  updateBlockMarker(block, data.markerData ?? "", data.markerWidth ?? 0, data.markerExpired === true);
  setBlockQuoted(block, data.quoted === true);
  setBlockPadding(block, data.padding ?? 0);
  setBlockComments(block, data.comments ?? []);
  setBlockStyles(block, data.styles ?? []);
  setBlockInlineStyle(block, data.inlineStyle);
  // Only a change of the stored state folds or unfolds, for the page's state may differ from it.
  if (isHeadingBlock(block) && !data.headingCollapsed !== !getKeptField(block, "headingCollapsed")) {
    (data.headingCollapsed ? collapseHeadingBlock : expandHeadingBlock)(block, false);
  }
  keepFields(block, data);
}

/** Call with the whole record after a change that is stored without redrawing the block. */
export function noteStoredData(block: HTMLElement, data: BlockData): void {
  if (isPlaceholderBlock(block)) setPlaceholderRecord(block, data);
  else keepFields(block, data);
}

/** Shows a whole new text, or applies a change to the text shown. */
export function updateBlockText(
  block: HTMLElement,
  text: RichTextOperations | RichTextDocument,
  holdsCaret?: boolean,
): void {
  const record = getPlaceholderRecord(block);
  if (record) {
    const next = text instanceof RichTextDocument ? text : record.text?.compose(text);
    return setPlaceholderRecord(block, { ...record, text: next });
  }
  const hook = getBlockClass(block).updateBlockText;
  if (!hook) console.error("no blockClass.updateBlockText");
  assert(hook, "no blockClass.updateBlockText");
  hook(block, text, holdsCaret);
  block.classList.toggle(EDITOR_CLASS.EMPTY_BLOCK, getBlockTextLength(block) === 0);
  const editor = getEditor(block);
  editor.callbacks.onUpdateBlockText?.(editor, block, text);
}

/** Stores the text that the user typed into the page. */
export function handleBlockTextChanged(block: HTMLElement, typedLength?: number): void {
  const text = readBlockText(block);
  replaceBlockRichText(block, text);
  const editor = getEditor(block);
  const { startBlock, startOffset } = editor.getSelectionDetail();
  const caretOffset = startBlock === block ? startOffset : undefined;
  editor.updateBlockText(block, text, { fromUndo: false, updateBlock: false, caretOffset, typedLength });
  getBlockClass(block).handleBlockTextChanged?.(block);
  block.classList.toggle(EDITOR_CLASS.EMPTY_BLOCK, text.getLength() === 0);
}

/** Stores the data of a block whose element changed itself. */
export function handleBlockDataChanged(block: HTMLElement): void {
  getEditor(block).updateBlockData(block, saveData(block), { fromUndo: false, updateBlock: false, partial: false });
}
