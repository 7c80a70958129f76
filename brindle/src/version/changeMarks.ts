// How a change shows on the page, in its author's colours.
import { genId, type TextOp } from "../../../commons/index.ts";
import { getBlockContent } from "../blocks/blockElement.ts";
import { getTextElement, isComplexBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { createVirtualNodeFromData, patchTextElement } from "../blocks/text-element/VirtualNode.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import { t } from "../locale/i18n.ts";
import type { VersionUser } from "../ot/service/records.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { MarkedBlock } from "./MarkedDoc.ts";
import type { MarkedRun } from "./MarkedText.ts";

const CHANGE_SELECTOR =
  ":is(span, a):is(.style-history-new, .style-history-deleted), .editor-block:is(.history-deleted, .history-new)";

function describe(editor: Editor, { userId, displayName }: VersionUser, isDeletion: boolean) {
  return {
    color: editor.getFixedUserColor(userId, "flag"),
    selectionColor: editor.getFixedUserColor(userId, "selection"),
    description: t(isDeletion ? "version.delete" : "version.insert", { name: displayName }),
  };
}

function toRun(editor: Editor, { insert, attributes, insertedBy, deletedBy }: MarkedRun): TextOp {
  const author = deletedBy ?? insertedBy;
  if (!author) return { insert, attributes };
  const { userId, displayName } = author;
  const { color, selectionColor, description } = describe(editor, author, Boolean(deletedBy));
  const colors = deletedBy ? { "inline-style-color": color } : { "inline-style-background-color": selectionColor };
  const marked = { ...attributes, ...colors, "inline-style---op-color": color };
  if (!deletedBy && !attributes?.box) {
    const marks = { "style-history-new": true, userId, userDisplayName: displayName, opDescription: description };
    return { insert, attributes: { ...marked, ...marks } };
  }
  const box = {
    ...marked,
    [deletedBy ? "class-style-history-deleted" : "class-style-history-new"]: true,
    dataUserId: userId,
    dataUserDisplayName: displayName,
    dataOpDescription: description,
  };
  if (attributes?.box) return { insert, attributes: box };
  const deletedText = { box: true, id: genId(), type: BOX_TYPE.HISTORY_DELETED, text: insert, fake: true };
  return { insert: "", attributes: { ...box, ...deletedText } };
}

function markBlock(editor: Editor, block: HTMLElement, className: string, author: VersionUser): void {
  const { color, selectionColor, description } = describe(editor, author, className === "history-deleted");
  const data = { opUserId: author.userId, opUserDisplayName: author.displayName, opDescription: description };
  block.classList.add(className);
  block.style.setProperty("--op-color", color);
  block.style.setProperty("--op-selected-color", selectionColor);
  for (const element of [block, getBlockContent(block)]) Object.assign(element.dataset, data);
}

export function showMarks(
  editor: Editor,
  { block: stored, text, insertedBy, deletedBy, isUpdated }: MarkedBlock,
): void {
  const block = text || insertedBy || deletedBy || isUpdated ? editor.getBlockById(stored.id) : null;
  if (!block) return;
  if (isUpdated) block.classList.add("history-updated");
  if (deletedBy) markBlock(editor, block, "history-deleted", deletedBy);
  if (insertedBy) {
    markBlock(editor, block, "history-new", insertedBy);
    const children = isComplexBlock(block) ? getAllBlocksInComplexBlock(block) : [];
    for (const child of children) markBlock(editor, child, "history-new-child", insertedBy);
  }
  if (!text || !isTextTypeBlock(block)) return;
  const runs = new RichTextDocument(text.runs.map((run) => toRun(editor, run)));
  patchTextElement(editor, getTextElement(block), createVirtualNodeFromData(editor, runs));
  block.classList.toggle(EDITOR_CLASS.EMPTY_BLOCK, text.runs.length === 0);
  block.classList.toggle("force", Boolean(insertedBy) && text.runs.length === 0);
}

/** The innermost marks, in the order of the note. */
export function getAllChanges(editor: Editor): HTMLElement[] {
  const marks = [...editor.rootContainer().querySelectorAll<HTMLElement>(CHANGE_SELECTOR)];
  return marks.filter((mark, index) => !mark.contains(marks[index + 1] ?? null));
}

/** Shows the label of one change for a while. */
export function highlightChanges(editor: Editor, element: HTMLElement, durationMs: number): void {
  for (const mark of editor.rootContainer().querySelectorAll(CHANGE_SELECTOR))
    mark.classList.remove(EDITOR_CLASS.ACTIVE);
  element.classList.add(EDITOR_CLASS.ACTIVE);
  editor.later(() => element.classList.remove(EDITOR_CLASS.ACTIVE), durationMs);
}
