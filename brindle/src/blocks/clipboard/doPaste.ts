// Turns what the clipboard holds into content: our own document, else its HTML, else its text.
import { commandKeyOf, toErrorMessage } from "../../../../base/index.ts";
import {
  CLIPBOARD_DOC_TYPE,
  type DocData,
  fromBase64,
  getDocFromHtml,
  getDocTextLength,
  html2Doc,
  isTableDocBlock,
  markdown2Doc,
  parseForeignDoc,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { PasteData } from "../BlockClass.ts";
import { hasCtrlOrCmd } from "../keyboard/keyboardTypes.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { checkPastedLength } from "./checkPastedLength.ts";
import { removeLocks, unwrapComplexBlocks } from "./cloneDocument.ts";
import { restoreCutComments } from "./cutComments.ts";
import { hasContent, insertDocument } from "./insertDocument.ts";
import { keepingSelection } from "./keepingSelection.ts";
import { bringResources } from "./pastedResources.ts";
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

/** With Ctrl+Shift+V the browser brings only the text, which isn't meant as Markdown. */
function isPastingAsText({ lastEvent }: Editor): boolean {
  if (!(lastEvent instanceof KeyboardEvent) || commandKeyOf(lastEvent) !== "v") return false;
  return lastEvent.shiftKey && hasCtrlOrCmd(lastEvent);
}

/** A single cell of a spreadsheet also comes as a table, but is a figure or a few words. */
function readForeignHtml(editor: Editor, html: string): DocData | undefined {
  const doc = html2Doc(html, editor.options.officeConverter);
  const [table, ...others] = doc?.blocks ?? [];
  if (!doc || !table || !isTableDocBlock(table) || table.children.length > 1 || others.length > 0) return doc;
  return { blocks: unwrapComplexBlocks(doc), comments: {}, meta: {} };
}

function fillColumnWidths(doc: DocData): void {
  for (const table of doc.blocks.filter(isTableDocBlock)) {
    const widths = Array.isArray(table.colsWidth) ? table.colsWidth : Array.from<number>({ length: table.cols });
    table.colsWidth = widths.map((width) => width || DEFAULT_COLUMN_WIDTH_PX);
  }
}

async function paste(editor: Editor, detail: SelectionDetail, read: (type: string) => string): Promise<boolean> {
  if (!editor.isSelectionWritable(detail)) return false;
  const [text, html, json] = [normalizeLineEnds(read("text/plain")), read("text/html"), read(CLIPBOARD_DOC_TYPE)];
  checkPastedLength(editor, text);
  const own = (editor.isChildEditor() ? undefined : readOwnDoc(json)) ?? getDocFromHtml(html);
  const found = own ?? readForeignHtml(editor, html);
  // Markup of nothing but blanks converts to nothing, and then the text says more.
  const doc = found && hasContent(found) ? restoreCutComments(editor, found) : undefined;
  if (!text && !doc) return false;
  if (exceedsMaxLength(editor, Math.max(text.length, doc ? getDocTextLength(doc) : 0))) return false;
  if (doc) fillColumnWidths(doc);
  const followResources = doc && bringResources(editor, doc);
  const isInserted = await insert(editor, { doc, text, html, fromEditor: json !== "" });
  if (isInserted) followResources?.();
  return isInserted;
}

/** The host has the first say. Unless it has to be asked, all is in the note when the call returns. */
function insert(editor: Editor, data: PasteData): boolean | Promise<boolean> {
  const { onBeforePasteInBlock: askForBlock, onBeforePasteDoc: askForDoc } = editor.callbacks;
  const detail = editor.getSelectionDetail();
  const { text = "" } = data;
  const put = (doc: DocData) => {
    removeLocks(doc);
    return insertDocument(editor, { ...data, doc });
  };
  const insertRead = (given: DocData | undefined) => {
    const isMarkdown = editor.isMarkdownOnly() && !isPastingAsText(editor);
    const doc = given ?? (isMarkdown ? markdown2Doc(text, { isPasted: true }) : undefined);
    if (!doc || !hasContent(doc)) return pasteText(editor, text).then(() => true);
    return askForDoc ? keepingSelection(editor, () => askForDoc(editor, doc), put) : put(doc);
  };
  if (!askForBlock || !hasBlocks(detail)) return insertRead(data.doc);
  const ask = () => askForBlock(editor, detail.startBlock, { ...data, detail });
  return keepingSelection(editor, ask, (answer) => insertRead(answer ?? data.doc));
}
