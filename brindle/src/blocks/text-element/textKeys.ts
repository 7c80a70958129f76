/** Enter, Backspace and Delete at a caret in a text. Each answers whether it used the key up. */
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { getGraphemeAt } from "../../text/graphemes.ts";
import { isEmptyTextBlock, readBlockText } from "../blockData.ts";
import { createSplittedBlockData } from "../blockHooks.ts";
import { getTextElement, isTextTypeBlock } from "../blockKinds.ts";
import { isBox, isBoxInput } from "../box/boxElement.ts";
import { getBlockIndex, getNextBlock, getParentContainer, getPreviousBlock } from "../container/navigation.ts";
import { isCollapsedChild } from "../HeadingBlock.ts";
import { isViewingAsMindmap } from "../list/mindmap/mindmapMarks.ts";
import { deleteBlockText, mergeBlock, unfoldHeading } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { type BlockSelection, hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import {
  getNodeNeighbors,
  isAfterBox,
  isAfterVirtualNode,
  isBeforeVirtualNode,
  isChildSpanWillBeRemoved,
} from "./caretNeighbors.ts";
import { splitTextBlock } from "./splitTextBlock.ts";
import { convertToTextWithFillChar } from "./textLength.ts";

export function handleBlockKeydownEvent(block: HTMLElement, detail: SelectionDetail, event: KeyboardEvent): boolean {
  assert(hasBlocks(detail), "no selection");
  if (event.key === "Enter") {
    const editor = getEditor(block);
    editor.inUndoGroup(() => handleEnter(editor, block, detail.startOffset));
    return true;
  }
  if (!detail.collapsed || isBoxInput(detail.range.startContainer, detail.range.startOffset)) return false;
  if (event.key === "Backspace") return handleBackspace(block, detail);
  return event.key === "Delete" && handleDelete(block, detail);
}

/** Deletes through the text model, where the browser would leave debris, and puts the caret in the gap. */
export function deleteAndPlaceCaret(block: HTMLElement, start: number, end: number): void {
  deleteBlockText(block, start, end);
  selectBlock(block, start);
}

function handleEnter(editor: Editor, block: HTMLElement, offset: number): void {
  const container = getParentContainer(block);
  const quoted = editor.isBlockQuoted(block);
  if (offset > 0) {
    const second = splitTextBlock(block, offset, { keepFormat: true });
    if (quoted && !editor.isBlockQuoted(second)) editor.setBlockQuoted(second, true);
    selectBlock(second, 0);
  } else if (editor.isTitleBlock(block)) {
    const text = readBlockText(block);
    deleteBlockText(block, 0, -1);
    selectBlock(editor.insertTextBlock(container, 1, text, {}, { focusToBlock: false }), 0);
  } else if (quoted && isEmptyTextBlock(block)) {
    editor.setBlockQuoted(block, false);
  } else {
    const data = { ...createSplittedBlockData(block), quoted };
    editor.insertTextBlock(container, getBlockIndex(block), "", data, { focusToBlock: false });
    selectBlock(block, 0);
  }
}

function handleBackspace(block: HTMLElement, { startOffset, range }: BlockSelection): boolean {
  if (startOffset === 0) {
    const previous = getPreviousBlock(block);
    if (previous) join(previous, block, () => selectBlock(previous, -1));
    return previous !== null;
  }
  const { start } = getGraphemeAt(convertToTextWithFillChar(getTextElement(block)), startOffset - 1);
  const needsModel =
    isAfterVirtualNode(range) || isAfterBox(range) || isChildSpanWillBeRemoved(range, "backward", startOffset - start);
  if (needsModel) deleteAndPlaceCaret(block, start, startOffset);
  return needsModel;
}

function handleDelete(block: HTMLElement, { endOffset, range }: BlockSelection): boolean {
  const text = convertToTextWithFillChar(getTextElement(block));
  if (endOffset === -1 || endOffset >= text.length) {
    const next = getNextBlock(block);
    if (next) join(block, next, () => selectBlock(next, 0));
    return next !== null;
  }
  const { end } = getGraphemeAt(text, endOffset);
  const needsModel =
    isBeforeVirtualNode(range) ||
    isBox(getNodeNeighbors(range).next) ||
    isChildSpanWillBeRemoved(range, "forward", end - endOffset);
  if (needsModel) deleteAndPlaceCaret(block, endOffset, end);
  return needsModel;
}

/** Merges two neighbours; when one has no text, the caret steps over to it instead. */
function join(first: HTMLElement, second: HTMLElement, stepOver: () => void): void {
  if (isViewingAsMindmap(first) || isViewingAsMindmap(second)) return;
  const editor = getEditor(first);
  const mergeable = isTextTypeBlock(first) && isTextTypeBlock(second);
  if (mergeable && !(editor.isBlockWritable(first) && editor.isBlockWritable(second))) return;
  editor.inUndoGroup(() => {
    reveal(first);
    reveal(second);
    if (mergeable) mergeBlock(first, second);
    else stepOver();
  });
}

/** Unfolds the headings that hide a block: no text may go into or come out of a line that cannot be seen. */
function reveal(block: HTMLElement): void {
  for (let above = getPreviousBlock(block); above && isCollapsedChild(block);) {
    // Unfolding a heading may bring a folded one to light that lies nearer to the block.
    above = getPreviousBlock(!isCollapsedChild(above) && unfoldHeading(above) ? block : above);
  }
}
