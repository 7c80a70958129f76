// A selection goes to the clipboard in three forms: text, HTML with the document in its envelope, and the document.
import { isEqual } from "es-toolkit";
import { toErrorMessage } from "../../../../base/index.ts";
import {
  boxToText,
  CLIPBOARD_DOC_TYPE,
  createEnvelopePrefix,
  type DocData,
  docData2Text,
  fragmentToHtml,
  gatherLists,
  getGapBefore,
  htmlToFragment,
  isEmbedDocBlock,
  removeComments,
  type TextAttributes,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BLOCK_TYPE, BOX_TYPE, EMBED_TYPE } from "../../interface/enums.ts";
import { asText } from "../box/storedFields.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { selectionToDoc } from "../selection/selectionToDoc.ts";
import { flattenBlocks } from "./cloneDocument.ts";
import { rememberCut } from "./cutComments.ts";
import { hasContent } from "./insertDocument.ts";
import { getDocAddress } from "./pastedResources.ts";

type ClipboardContent = [type: string, data: string][];

/** What other programs get for a box. They take no drawings, so a formula leaves as its source. */
function toCopiedBox(box: TextAttributes, before: string | null | undefined): string {
  if (box.type === BOX_TYPE.BR) return "\n";
  return box.type === BOX_TYPE.MATH && box.tex ? `$${asText(box.tex)}$` : getGapBefore(box, before) + boxToText(box);
}

/** Takes the tokens out of the addresses and the icons out of the line breaks, and nests the lists for other programs. */
function cleanHtml(editor: Editor, html: string): string {
  const fragment = htmlToFragment(html);
  for (const element of getDocAddress(editor) ? fragment.querySelectorAll("[src], [href]") : []) {
    for (const attribute of ["src", "href"]) {
      const address = element.getAttribute(attribute);
      if (address && editor.resourceNameFromUrl(address)) element.setAttribute(attribute, address.replace(/\?.*/, ""));
    }
  }
  for (const element of fragment.querySelectorAll(".box-calendar, .box-math")) {
    const box = editor.boxDataMap.get(element.id);
    if (box) element.textContent = toCopiedBox(box, element.previousSibling?.textContent);
  }
  for (const formula of fragment.querySelectorAll<HTMLElement>("[data-embed-type=math]")) {
    if (formula.dataset.code) formula.textContent = `$$${formula.dataset.code}$$`;
  }
  for (const icon of fragment.querySelectorAll(".inline-plugin.editor-box-br > img")) icon.remove();
  gatherLists(fragment);
  // Writer makes a section of each, which begins with an empty line in a table's cell.
  for (const element of fragment.querySelectorAll("div[id]")) element.removeAttribute("id");
  return fragmentToHtml(fragment);
}

/** A document's plain text has only the `text` of its boxes. Without these, two lines would run into one word. */
function toCopiedText(doc: DocData): string {
  const copy = structuredClone(doc);
  for (const block of flattenBlocks(copy)) {
    let before = "";
    for (const { insert, attributes: box } of block.text ?? []) {
      before = box?.box ? (box.text = toCopiedBox(box, before)) : insert;
    }
    if (isEmbedDocBlock(block) && block.embedType === EMBED_TYPE.MATHJAX && block.embedData.mathjaxText)
      Object.assign(block, { type: BLOCK_TYPE.TEXT, text: [{ insert: `$$${asText(block.embedData.mathjaxText)}$$` }] });
  }
  // The words of one item are wanted in a search field or a message without its bullet or number.
  const [only, ...others] = copy.blocks;
  if (only && !hasContent({ ...copy, blocks: others })) only.textOnly = true;
  const text = docData2Text(copy);
  // A code block ends with a line of its own. A terminal would run the last command for it.
  return copy.blocks.at(-1)?.type === BLOCK_TYPE.CODE ? text.replace(/\n$/, "") : text;
}

function createContent(editor: Editor, selected: DocData): ClipboardContent {
  const apiServer = getDocAddress(editor);
  const doc = { ...selected, meta: { ...selected.meta, ...(apiServer && { apiServer }) } };
  const [json, prefix] = [JSON.stringify(doc), createEnvelopePrefix(doc)];
  const own = { html: cleanHtml(editor, editor.selectionToHtml()), text: toCopiedText(doc) };
  const { html, text } = editor.callbacks.onCopyToClipboard?.(editor, { ...own, doc: structuredClone(doc) }) ?? own;
  const content: ClipboardContent = [
    ["text/plain", text],
    ["text/html", html && prefix + html],
    [CLIPBOARD_DOC_TYPE, json],
  ];
  return content.filter(([, data]) => data);
}

function reportRefusal(error: unknown): false {
  console.error(`Your browser doesn't allow clipboard access: ${toErrorMessage(error)}`);
  return false;
}

/** This interface takes one item, and none of our own type: the document arrives inside the HTML. */
async function writeWithoutEvent(content: ClipboardContent): Promise<boolean> {
  const blobs = content
    .filter(([type]) => type !== CLIPBOARD_DOC_TYPE)
    .map(([type, data]) => [type, new Blob([data], { type })] as const);
  await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
  return true;
}

/** With an event the answer is there at once. */
function write(editor: Editor, event: ClipboardEvent | null, doc: DocData): boolean | Promise<boolean> {
  const content = createContent(editor, doc);
  const clipboard = event?.clipboardData;
  if (!clipboard) return writeWithoutEvent(content).catch(reportRefusal);
  try {
    clipboard.clearData();
    for (const [type, data] of content) clipboard.setData(type, data);
    // A clipboard that may not be written ignores us without a word.
    return clipboard.types.includes(CLIPBOARD_DOC_TYPE) || reportRefusal("nothing was written");
  } catch (error) {
    return reportRefusal(error);
  }
}

/** A caret stands for nothing but the picture, rule or whole block that it is on. */
export function hasCopyableSelection(editor: Editor, detail: SelectionDetail): boolean {
  if (!hasBlocks(detail)) return editor.getAgentSelector().isSelected();
  return !detail.collapsed || selectionToDoc(editor, detail).blocks.length > 0;
}

/** Answers whether the clipboard was written. The caller cancels the event. */
export async function doCopy(editor: Editor, event: ClipboardEvent | null, detail: SelectionDetail): Promise<boolean> {
  return hasCopyableSelection(editor, detail) && write(editor, event, selectionToDoc(editor, detail));
}

/** Deletes only what the clipboard has taken, and answers whether it did. With an event all is done on return. */
export async function doCut(editor: Editor, event: ClipboardEvent | null, detail: SelectionDetail): Promise<boolean> {
  if (!hasCopyableSelection(editor, detail)) return false;
  // A part of a table gets new ids with every copy, and only by them can a paste be told for the one of this cut.
  const commented = selectionToDoc(editor, detail, { keepComments: true });
  const doc = removeComments(commented);
  const written = write(editor, event, doc);
  if (written !== true) {
    if (!(await written) || editor.isReadOnly() || !isEqual(editor.selectionToDoc(), doc)) return false;
  }
  if (!editor.isSelectionWritable()) return false;
  rememberCut(editor, commented);
  editor.clearSelectedContents();
  return true;
}
