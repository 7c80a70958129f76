// What events, keys and menus ask of the clipboard. A failure goes to the host and never to the caller.
import { CLIPBOARD_DOC_TYPE, doc2markdown, writeImage } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { isOneImageOnlyHtml } from "../../editor/html.ts";
import { reportToHost } from "../../editor/reportToHost.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { t } from "../../locale/i18n.ts";
import { copyText, getClipboardText } from "../../utils/clipboard.ts";
import { isEmbedBlock } from "../blockKinds.ts";
import { acceptFiles, insertFilesAt } from "../insertFilesAt.ts";
import { checkPastedLength } from "./checkPastedLength.ts";
import { doCopy, doCut } from "./doCopy.ts";
import { doPaste, doPasteText } from "./doPaste.ts";
import { keepingSelection } from "./keepingSelection.ts";
import { makeRoom } from "./makeRoom.ts";
import { pasteText } from "./pasteText.ts";

/** The work starts at once: an event's clipboard can be used only while the event is dispatched. */
async function reportingFailure(editor: Editor, work: () => Promise<boolean | void>): Promise<boolean> {
  try {
    // Awaiting inside the try catches a rejected promise as well as an error thrown before the
    // first await. Only an explicit false counts as not done: work that resolves to undefined
    // yields true.
    return (await work()) !== false;
  } catch (error) {
    reportToHost(editor, error);
    return false;
  }
}

/**
 * The selection is read inside the callback, so an error from reading it is reported like one from
 * the copy itself. The callback still runs synchronously, while the event's data is available.
 */
export function handleCopy(editor: Editor, event: ClipboardEvent | null = null): Promise<boolean> {
  return reportingFailure(editor, () => doCopy(editor, event, editor.getSelectionDetail()));
}

export function handleCut(editor: Editor, event: ClipboardEvent | null = null): Promise<boolean> {
  return reportingFailure(editor, () => doCut(editor, event, editor.getSelectionDetail()));
}

export function handlePaste(editor: Editor, event: ClipboardEvent): Promise<boolean> {
  return reportingFailure(editor, async () => {
    // The files have to be collected before anything is awaited, because the browser empties the
    // event's clipboard data once dispatch ends.
    const files = getPastedFiles(event);
    return files.length > 0 ? pasteFiles(editor, files) : doPaste(editor, event, editor.getSelectionDetail());
  });
}

/** None when the files only come with content, as does the picture that a spreadsheet makes of its cells. */
function getPastedFiles({ clipboardData: data }: ClipboardEvent): File[] {
  // Content under the document type outranks files, so such a paste goes on to doPaste even when
  // files come with it.
  if (!data?.files.length || data.getData(CLIPBOARD_DOC_TYPE)) return [];
  const html = data.getData("text/html");
  // HTML that holds just one image describes the same picture as the file, so the file is used. A
  // table with a picture of itself gives an empty list, and the paste takes the HTML route.
  return !html || isOneImageOnlyHtml(html) ? [...data.files] : [];
}

function pasteFiles(editor: Editor, pasted: File[]): boolean {
  // An unwritable selection or a lack of accepted files ends here, before makeRoom is reached.
  const files = editor.isSelectionWritable() ? acceptFiles(editor, pasted) : [];
  if (files.length === 0) return false;
  // Making room and inserting share one undo group, so a single undo reverts both.
  return editor.inUndoGroup(() => {
    const caret = makeRoom(editor);
    if (!caret) return false;
    // A caret on an embed has no visible side; what is pasted there follows it.
    const offset = isEmbedBlock(caret.startBlock) ? 1 : caret.startOffset;
    return insertFilesAt(editor, caret.startBlock, offset, files, "clipboard");
  });
}

export function handlePasteText(editor: Editor, text: string): Promise<boolean> {
  return reportingFailure(editor, () =>
    doPasteText(editor, { type: "text", data: { text } }, editor.getSelectionDetail()),
  );
}

function withClipboardText(editor: Editor, insert: (text: string) => Promise<void>): Promise<boolean> {
  return reportingFailure(editor, () =>
    keepingSelection(editor, getClipboardText, async (text) => {
      // Read-only is tested once the text has arrived, since the editor's state can change while
      // the clipboard is being read.
      if (!text || editor.isReadOnly()) return;
      checkPastedLength(editor, text);
      await insert(text);
    }),
  );
}

export function pasteClipboardAsText(editor: Editor): Promise<boolean> {
  return withClipboardText(editor, (text) => pasteText(editor, text));
}

function toImageLinks(text: string): string {
  // Trimming also drops the carriage return that Windows line endings leave after the split. Of
  // three lines where one is an ordinary note, two become images with a blank line between them;
  // with no address at all the result is an empty string.
  const addresses = text.split("\n").map((line) => line.trim());
  return addresses
    .filter((line) => /^(https?|file):/.test(line))
    .map((address) => writeImage(address))
    .join("\n\n");
}

/** The entries of the context menu's "Clipboard". */
export function getClipboardSubItems(
  editor: Editor,
  state: { hasSelection: boolean; writable: boolean; canPaste: boolean },
): CommandItem[] {
  const copyItem = (id: string, text: string, read: () => string): CommandItem => ({
    id,
    text,
    disabled: !state.hasSelection,
    // The text is produced on click, not when the menu is built, and inside the reported work, so
    // a failing conversion reaches the host.
    onClick: () => reportingFailure(editor, () => copyText(read())),
  });
  const pasteItem = (id: string, text: string, onClick: () => unknown): CommandItem => ({
    id,
    text,
    disabled: !state.canPaste,
    onClick,
  });
  const pasteMarkdown = (convert: (text: string) => string) => () =>
    withClipboardText(editor, async (text) => {
      const markdown = convert(text);
      // An empty conversion, such as toImageLinks finding no address, leaves the document
      // untouched.
      if (markdown) await editor.insertMarkdown(markdown);
    });

  const items = [copyItem("copy-markdown", t("command.copyMarkdown"), () => doc2markdown(editor.selectionToDoc()))];
  if (editor.isMarkdownOnly()) items.push(copyItem("copy-text", t("command.copyText"), editor.getSelectedText));
  // Without write access the paste entries are left out altogether; with it but without canPaste
  // they are shown disabled.
  if (!state.writable) return items;
  return [
    ...items,
    {
      ...pasteItem("paste-text", t("command.pasteText"), () => pasteClipboardAsText(editor)),
      shortCut: "CtrlOrCmd+Shift+V",
    },
    pasteItem("paste-markdown", t("command.pasteMarkdown"), pasteMarkdown(String)),
    pasteItem("paste-image", t("command.pasteImageLink"), pasteMarkdown(toImageLinks)),
  ];
}
