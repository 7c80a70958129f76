/** The hooks that all block types with a text share: showing it, changing it, reading it back. */
import { pickBy } from "es-toolkit";
import { assert, type TextAttributes } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { findEditor, getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { type CaretRecord, RichTextDocument } from "../../text/RichTextDocument.ts";
import type { RichTextOperations } from "../../text/RichTextOperations.ts";
import { isBoxRun } from "../../text/textRuns.ts";
import { getBlockId, getBlockRichText, isBlock, replaceBlockRichText } from "../blockElement.ts";
import { isHeadingBlock } from "../blockFields.ts";
import { handleChildBlockChanged } from "../blockHooks.ts";
import { getTextElement } from "../blockKinds.ts";
import { getParentBlock } from "../container/navigation.ts";
import { getSelectionDetail } from "../selection/readSelection.ts";
import { selectCompositionSpanFillChar } from "../selection/selectBlocks.ts";
import { getNodeTextAttribute } from "../text-commands/TextCommands.ts";
import { keepSelection } from "./keepSelection.ts";
import { getTextElementLength, isCompositionRun } from "./textLength.ts";
import * as textRange from "./TextRange.ts";
import { createVirtualNodeFromData, patchTextElement, textElementToRichTextDocument } from "./VirtualNode.ts";

export function initElement(editor: Editor, textElement: HTMLElement, data: BlockData): void {
  assert(data.text, "block without text");
  patchTextElement(editor, textElement, createVirtualNodeFromData(editor, data.text));
  if (data.text.ops.some(isBoxRun)) markLoadingImages(textElement);
}

export function saveData(textElement: HTMLElement): RichTextDocument {
  assert(!isBlock(textElement), "a text element is expected, not its block");
  return textElementToRichTextDocument(textElement);
}

/**
 * Shows a change of the block's kept text, or a whole new text, with other users' carets and the run of a composition
 * in it. An empty change redraws. The local selection moves with the text; with `holdsCaret`, a caret stays in front of
 * text that comes in right at it.
 * @returns the new length.
 */
export function updateBlockText(
  textElement: HTMLElement,
  update: RichTextOperations | RichTextDocument,
  holdsCaret = false,
): number {
  const block = getParentBlock(textElement);
  assert(block, "text element outside a block");
  const editor = getEditor(block);
  const oldText = getBlockRichText(block);
  const change = update instanceof RichTextDocument ? oldText.diff(update) : update;
  const text = update instanceof RichTextDocument ? update : oldText.clone().compose(update);
  const carets: CaretRecord[] = [...editor.getRemoteCaretPosesInBlock(getBlockId(block))];
  const redraw = () => patchTextElement(editor, textElement, createVirtualNodeFromData(editor, text, carets));

  const composingAt = findCompositionOffset(editor, block, textElement);
  if (composingAt === null) {
    keepSelection(textElement, change, redraw, holdsCaret);
  } else {
    carets.push(createCompositionCaret(editor, text, change.transformOffset(composingAt, holdsCaret)));
    redraw();
    selectCompositionSpanFillChar(textElement);
  }
  replaceBlockRichText(block, text);
  if (change.ops.length > 0) updateTocIfNeeded(block);
  return text.getLength();
}

export function updateBlockData(block: HTMLElement, _data: BlockData): void {
  updateTocIfNeeded(block);
}

export function updateTocIfNeeded(block: HTMLElement): void {
  if (isHeadingBlock(block)) findEditor(block)?.scheduleTocUpdate();
}

/** After the user changed the text in the page. */
export function handleBlockTextChanged(block: HTMLElement): false {
  updateTocIfNeeded(block);
  handleChildBlockChanged(block, "text-change");
  block.classList.toggle(EDITOR_CLASS.EMPTY_BLOCK, getTextElementLength(getTextElement(block)) === 0);
  return false;
}

export function fixEmptyTextBlock(textElement: HTMLElement): void {
  if (getTextElementLength(textElement) === 0) textElement.replaceChildren(document.createElement("br"));
}

export function getCaretPosOfBlock(block: HTMLElement, node: Node, offset: number): number {
  return textRange.getTextCaretPos(getTextElement(block), node, offset);
}

export function createBlockRange(block: HTMLElement, offset: number): Range {
  return textRange.createRange(getTextElement(block), offset);
}

export function getTextCommandStatusOfBlock(
  block: HTMLElement,
  offset: number,
  options?: { selectNext?: boolean },
): TextAttributes {
  return getNodeTextAttribute(getTextElement(block), offset, options);
}

export function isEndWithRemoteCaret(block: HTMLElement): boolean {
  return textRange.isEndWithRemoteCaret(getTextElement(block));
}

function findCompositionOffset(editor: Editor, block: HTMLElement, textElement: HTMLElement): number | null {
  if (!editor.isComposing()) return null;
  const run = [...textElement.children].find(isCompositionRun);
  if (run) return textRange.getChildRange(textElement, run).start;
  const { startBlock, startOffset = 0, collapsed } = getSelectionDetail(editor);
  return collapsed && startBlock === block ? startOffset : null;
}

/** Composed text looks like typed text would: it continues the styles before it, under those that are waiting. */
function createCompositionCaret(editor: Editor, text: RichTextDocument, offset: number): CaretRecord {
  const [run] = text.getOpAt(offset);
  const before = run && !isBoxRun(run) ? run.attributes : undefined;
  const styles = pickBy(before ?? {}, (_value, key) => /^(inline-)?style-/.test(String(key)));
  const attributes = { ...styles, ...editor.getWaitingCommand(), [EDITOR_CLASS.COMPOSITION]: true };
  return { containerId: "", blockId: "", offset, attributes };
}

function markLoadingImages(textElement: HTMLElement): void {
  for (const image of textElement.querySelectorAll("img")) {
    if (image.complete) continue;
    const done = () => image.classList.remove("loading");
    image.classList.add("loading");
    image.addEventListener("load", done, { once: true });
    image.addEventListener("error", done, { once: true });
  }
}
