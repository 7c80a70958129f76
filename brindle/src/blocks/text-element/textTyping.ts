/** Typing into and out of styles. */
import { assert, type TextAttributes } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import type { RichTextDocument } from "../../text/RichTextDocument.ts";
import { withStyle } from "../../text/textStyles.ts";
import { readBlockText } from "../blockData.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { relink } from "../link/typedLabel.ts";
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
  const editor = getEditor(textElement);
  const detail = getSelectionDetail(editor);
  assert(hasBlocks(detail) && detail.startBlock.contains(textElement), "the caret is in another block");
  const { startBlock: block, startOffset: end } = detail;
  const start = end - event.data.length;
  assert(start >= 0, "the typed text is not before the caret");
  const styled = Object.entries(waiting).reduce(
    (text, [style, value]) => withStyle(text, start, end, style, value),
    readBlockText(block),
  );
  const text = waiting.link ? relink(styled, end, editor.oldLink) : styled;
  // The change that is drawn holds the typed text once more, and carries the caret over it.
  selectBlock(block, start);
  writeBlockText(block, text, end, event.data.length);
  selectBlock(block, end);
  return true;
}

/**
 * The browser writes behind a link, not into its end. So a link that text was typed into goes on waiting, also behind a
 * letter that was taken back, until the caret is moved or the link ends before it.
 */
export function keepWaitingLink(editor: Editor, waiting: TextAttributes | null, typed: string): void {
  const { startBlock: block, startOffset = 0 } = editor.getSelectionDetail();
  if (!waiting?.link || !block || !isTextTypeBlock(block)) return;
  const getLink = (text: RichTextDocument) => text.getOpAt(startOffset)[0]?.attributes?.link;
  const text = readBlockText(block);
  // Where a deletion has taken the whole link, another may stand before it.
  if (!typed && getLink(text) !== waiting.link) return;
  const linked = relink(text, startOffset, editor.oldLink);
  writeBlockText(block, linked, startOffset);
  const link = getLink(linked);
  if (link) editor.addWaitingCommand({ ...waiting, link });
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
