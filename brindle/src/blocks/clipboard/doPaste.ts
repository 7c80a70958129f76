// Turns what the clipboard holds into content: our own document, else its HTML, else its text.
import { toErrorMessage } from "../../../../base/index.ts";
import {
  CLIPBOARD_DOC_TYPE,
  type DocData,
  fromBase64,
  getDocTextLength,
  html2Doc,
  isTableDocBlock,
  parseForeignDoc,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getDataResources, uploadDataResources } from "../../utils/upload-data-resources.ts";
import type { PasteData } from "../BlockClass.ts";
import { handlePaste } from "../blockHooks.ts";
import { getParentComplexBlock, isTableBlock } from "../blockKinds.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { removeLocks } from "./cloneDocument.ts";
import { inOpenUndoGroup, keepingSelection } from "./keepingSelection.ts";
import { addResourceFromDoc } from "./pastedResources.ts";
import { exceedsMaxLength, normalizeLineEnds, pasteText } from "./pasteText.ts";

const DEFAULT_COLUMN_WIDTH_PX = 100;

type PasteRequest =
  | { type: "text"; data: { text?: string } }
  /** Base64 content by clipboard type. */
  | { type: "mime"; data: Record<string, string | undefined> };

/** Answers whether anything was pasted. It is one undo step. */
export function doPaste(editor: Editor, event: ClipboardEvent, detail: SelectionDetail): Promise<boolean> {
  return paste(editor, detail, (type) => event.clipboardData?.getData(type) ?? "");
}

/** A paste without an event. */
export async function doPasteText(editor: Editor, request: PasteRequest, detail: SelectionDetail): Promise<boolean> {
  switch (request.type) {
    case "text":
      return paste(editor, detail, (type) => (type === "text/plain" && request.data.text) || "");
    case "mime":
      return paste(editor, detail, (type) => fromBase64(request.data[type] ?? ""));
    default:
      return false;
  }
}

function readOwnDoc(json: string): DocData | undefined {
  try {
    return json ? parseForeignDoc(json) : undefined;
  } catch (error) {
    console.error(`invalid doc data: ${toErrorMessage(error)}`);
    return undefined;
  }
}

function fillColumnWidths(doc: DocData): void {
  for (const table of doc.blocks.filter(isTableDocBlock)) {
    const widths = Array.isArray(table.colsWidth) ? table.colsWidth : Array.from<number>({ length: table.cols });
    table.colsWidth = widths.map((width) => width || DEFAULT_COLUMN_WIDTH_PX);
  }
}

async function paste(editor: Editor, detail: SelectionDetail, read: (type: string) => string): Promise<boolean> {
  if (!hasBlocks(detail) || !editor.isSelectionWritable(detail)) return false;
  const [text, html, json] = [normalizeLineEnds(read("text/plain")), read("text/html"), read(CLIPBOARD_DOC_TYPE)];
  const found =
    (editor.isChildEditor() ? undefined : readOwnDoc(json)) ?? html2Doc(html, editor.options.officeConverter);
  const doc = found && hasContent(found) ? found : undefined;
  if (!text && !doc) return false;
  if (exceedsMaxLength(editor, Math.max(text.length, doc ? getDocTextLength(doc) : 0))) return false;

  if (doc) {
    fillColumnWidths(doc);
    // Before the undo group opens: it may take long, and what is typed meanwhile is no part of the paste.
    await keepingSelection(editor, () => addResourceFromDoc(editor, doc));
    if (editor.isReadOnly() || !editor.isSelectionWritable()) return false;
  }
  return inOpenUndoGroup(editor, () => replaceSelection(editor, { doc, text, html, fromEditor: json !== "" }));
}

/** Markup of nothing but blanks converts to nothing, and then the text says more. */
function hasContent({ blocks }: DocData): boolean {
  return blocks.length > 1 || blocks.some((block) => block.type !== "text" || block.text?.length);
}

function isInTable({ startBlock }: SelectionDetail): boolean {
  const owner = startBlock && getParentComplexBlock(startBlock);
  return owner ? isTableBlock(owner) : false;
}

/** The host, the block at the caret and the complex block around that have the first say, in this order. */
async function replaceSelection(editor: Editor, data: PasteData): Promise<boolean> {
  if (!editor.getSelectionDetail().collapsed) editor.clearSelectedContents();
  const { onBeforePasteInBlock, onBeforePasteDoc } = editor.callbacks;
  let detail = editor.getSelectionDetail();
  if (onBeforePasteInBlock && hasBlocks(detail)) {
    const pasted = { ...data, detail };
    const answer = await keepingSelection(editor, () => onBeforePasteInBlock(editor, pasted.detail.startBlock, pasted));
    if (answer) data.doc = answer;
    detail = editor.getSelectionDetail();
  }
  const { doc: pastedDoc } = data;
  if (pastedDoc && getDataResources(pastedDoc).length > 0 && isInTable(detail)) {
    // A table takes pasted cells as they are, without waiting.
    await keepingSelection(editor, () => uploadDataResources(editor, pastedDoc));
    detail = editor.getSelectionDetail();
  }
  if (!hasBlocks(detail) || !editor.isSelectionWritable(detail)) return false;
  const owner = getParentComplexBlock(detail.startBlock);
  if (handlePaste(detail.startBlock, data, detail) || (owner && handlePaste(owner, data, detail))) return true;

  const offered = data.doc;
  if (offered) {
    const doc = onBeforePasteDoc ? await keepingSelection(editor, () => onBeforePasteDoc(editor, offered)) : offered;
    removeLocks(doc);
    await editor.insertDoc(doc);
  } else if (data.text) {
    await (editor.isMarkdownOnly() ? editor.insertMarkdown(data.text) : pasteText(editor, data.text));
  }
  return true;
}
