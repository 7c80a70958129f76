import { getBlockPlainText } from "../blocks/blockData.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockCount, getFirstBlock, getParentBlock } from "../blocks/container/navigation.ts";
import { isLinkLike } from "../blocks/link/linkAddress.ts";
import * as blockText from "../blocks/selection/blockTextEdits.ts";
import { getBoxOffsetInBlock } from "../blocks/text-element/TextRange.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

const MAX_TITLE_LENGTH = 200;

/** A block is one line. */
function toRichText(text: string | RichTextDocument): RichTextDocument {
  return typeof text === "string" ? RichTextDocument.fromText(text.replace(/\r\n|\n|\r/g, " ")) : text;
}

/** Offset -1 is the end. The title takes no formats. */
export function insertBlockText(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  text: string | RichTextDocument,
): void {
  requireWritable(editor, block);
  const rich = toRichText(text);
  blockText.insertBlockRichText(block, offset, editor.isTitleBlock(block) ? toRichText(rich.toPlainText()) : rich);
}

export function deleteBlockText(editor: Editor, block: HTMLElement, from: number, to: number): void {
  requireWritable(editor);
  blockText.deleteBlockText(block, from, to);
}

export function insertTextBlock(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  text: string | RichTextDocument,
  data?: Partial<BlockData> | null,
  options?: InsertBlockOptions,
): HTMLElement {
  requireWritable(editor);
  const type = data?.type ?? BLOCK_TYPE.TEXT;
  const blockData = editor.createBlockData(type, { ...data, text: toRichText(text) });
  return editor.insertBlock(container, index, type, blockData, { focusToBlock: true, localAction: true, ...options });
}

export function replaceBoxToText(editor: Editor, boxId: string, text: string): void {
  const box = editor.getBoxById(boxId);
  const block = getParentBlock(box);
  if (!box || !block || !editor.isBlockWritable(block)) return;
  const offset = getBoxOffsetInBlock(block, box);
  editor.inUndoGroup(() => {
    deleteBlockText(editor, block, offset, offset + 1);
    insertBlockText(editor, block, offset, text);
  });
}

function findFirstTextBlock(editor: Editor): HTMLElement | null {
  const root = editor.rootContainer();
  const first = getBlockCount(root) > 0 ? getFirstBlock(root) : null;
  return first && isTextTypeBlock(first) ? first : null;
}

export function setTitle(editor: Editor, text: string): void {
  if (!editor.options.titleInEditor) {
    console.warn("editor has no title block, please set options.titleInEditor = true;");
    return;
  }
  const title = findFirstTextBlock(editor);
  if (!title) {
    console.warn("can not find title block");
    return;
  }
  if (!text) throw new Error("no title");
  requireWritable(editor, title);
  // One edit, so that the host never hears of an empty title in between.
  editor.inUndoGroup(() => editor.updateBlockText(title, toRichText(text), { updateBlock: true }));
}

export function titleFromEditor(editor: Editor): string {
  const first = findFirstTextBlock(editor);
  return first ? getBlockPlainText(first).slice(0, MAX_TITLE_LENGTH) : "";
}

/** The link to make of a typed or pasted text; null when it is no address, or the host has dealt with it. */
export async function recognizeNormalLink(
  editor: Editor,
  text: string,
  block: HTMLElement,
  range: { offset: number; count: number },
): Promise<{ text: string; link: string } | null> {
  const answer = await editor.callbacks.onRecognizeLink?.(editor, text, block, range);
  if (answer) return "processed" in answer && answer.processed ? null : (answer as { text: string; link: string });
  if (!isLinkLike(text)) return null;
  return { text, link: /^https?:/.test(text) ? text : `https://${text}` };
}

/** What `maxLength` is compared with. It reads the whole note. */
export function countCharacters(editor: Editor): number {
  return editor.rootContainer().textContent.replace(/[\r\n]/g, "").length;
}

export function insertCheckbox(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  checked: boolean,
  text: string,
): HTMLElement {
  const data = { type: BLOCK_TYPE.LIST, checkbox: checked ? "checked" : "unchecked" };
  return insertTextBlock(editor, container, index, text, data);
}
