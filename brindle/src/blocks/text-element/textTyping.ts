/** Typing into and out of styles. */
import { assert, type TextAttributes } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { withStyle } from "../../text/textStyles.ts";
import { readBlockText } from "../blockData.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { findLinkInText } from "../link/linkAddress.ts";
import { insertBlockText, writeBlockText } from "../selection/blockTextEdits.ts";
import { getSelectionDetail } from "../selection/readSelection.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { getFocusedInlineCode } from "./caretNeighbors.ts";

/** Stores the text that the browser has just typed, with the styles that were waiting at the caret. */
export function handleInputWithAttributes(
  textElement: HTMLElement,
  event: InputEvent,
  waiting: Record<string, unknown>,
): boolean {
  if (!event.data) return false;
  const detail = getSelectionDetail(getEditor(textElement));
  assert(hasBlocks(detail) && detail.startBlock.contains(textElement), "the caret is in another block");
  const { startBlock: block, startOffset: end } = detail;
  const start = end - event.data.length;
  assert(start >= 0, "the typed text is not before the caret");
  const styled = Object.entries(waiting).reduce(
    (text, [style, value]) => withStyle(text, start, end, style, value),
    readBlockText(block),
  );
  // The change that is drawn holds the typed text once more, and carries the caret over it.
  selectBlock(block, start);
  writeBlockText(block, styled, end, event.data.length);
  selectBlock(block, end);
  return true;
}

/**
 * The browser writes behind a link, not into its end. So a link that text was typed into goes on waiting, also behind a
 * letter that was taken back, until the caret is moved, the link is gone, or what is typed is no label any more.
 */
export function keepWaitingLink(editor: Editor, waiting: TextAttributes | null, typed: string): void {
  const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
  if (!waiting?.link || !startBlock || !isTextTypeBlock(startBlock)) return;
  const text = readBlockText(startBlock);
  const [before, after] = text.getOpAt(startOffset);
  if (before?.attributes?.link !== waiting.link) return;
  const { end } = text.getOpRange(before);
  const isInside = end > startOffset || after?.attributes?.link === waiting.link;
  const labelEnd = isInside || !typed ? -1 : findLabelEnd(before.insert);
  if (labelEnd < 0) return editor.addWaitingCommand(waiting);
  writeBlockText(startBlock, withStyle(text, end - before.insert.length + labelEnd, end, "link", false), end);
}

/** Where an address begins, which leads to itself, or a sentence ends, as a link's words hardly do. */
function findLabelEnd(label: string): number {
  return findLinkInText(label)?.start ?? label.search(/(?:[.!?]\s|[。！？])$/);
}

/** Inline code at the end of a text leaves no place for plain text, so the Right arrow makes one. */
export function moveOutCodeSpan(detail: SelectionDetail): boolean {
  if (!hasBlocks(detail) || !detail.collapsed || !isTextTypeBlock(detail.startBlock)) return false;
  const block = detail.startBlock;
  const editor = getEditor(block);
  const atEndOfCode = detail.startOffset === getBlockTextLength(block) && getFocusedInlineCode(detail.range);
  if (!atEndOfCode || !editor.isBlockWritable(block)) return false;
  editor.inUndoGroup(() => {
    insertBlockText(block, -1, " ");
    selectBlock(block, -1);
  });
  return true;
}
