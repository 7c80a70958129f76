// Changes to an attached file: between its forms, the inline box and the block, and to new content.
import { numberFileName } from "../../../base/index.ts";
import { type EmbedData, genId } from "../../../commons/index.ts";
import { readBlockText } from "../blocks/blockData.ts";
import { isBlock } from "../blocks/blockElement.ts";
import { getBlockComments } from "../blocks/blockFields.ts";
import { notify } from "../blocks/blockHooks.ts";
import { getBlockIndex, getParentBlock, getParentContainer } from "../blocks/container/navigation.ts";
import { getBoxOffsetInBlock } from "../blocks/text-element/TextRange.ts";
import type { Editor } from "../editor/Editor.ts";
import { requireWritable } from "../editor/permissions.ts";
import { findEmbedBlock } from "../editor/uploads/insertMedia.ts";
import { BLOCK_TYPE, EMBED_TYPE, FilePreviewType } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { type FileData, toFileData } from "./FileData.ts";
import { fullscreenPreviewOffice } from "./fullscreenPreviewOffice.ts";

/** `element` is an office block or a file box. */
function getFileData(editor: Editor, element: HTMLElement): FileData {
  return toFileData(isBlock(element) ? editor.getEmbedBlockEmbedData(element) : editor.getBoxData(element.id));
}

export function fullscreenPreviewOfficeByElement(editor: Editor, element: HTMLElement): Promise<void> {
  return fullscreenPreviewOffice(editor, getFileData(editor, element));
}

/** The new block shares the comments of the one that it follows. */
function insertAfter(editor: Editor, block: HTMLElement, type: string, fields: Partial<BlockData>): HTMLElement {
  const data = editor.createBlockData(type, { ...fields, comments: getBlockComments(block) });
  return editor.insertBlock(getParentContainer(block), getBlockIndex(block) + 1, type, data, { localAction: true });
}

function changeBlockToFileBox(editor: Editor, block: HTMLElement): void {
  const paragraph = insertAfter(editor, block, BLOCK_TYPE.TEXT, {});
  editor.insertFileBox(paragraph, 0, genId(), getFileData(editor, block));
  editor.deleteBlock(block, { localAction: true });
  editor.selectBlock(paragraph, 0);
}

/** The text before the box stays in its block, which so remains the heading or list item that it is. */
function changeFileBoxPreviewType(editor: Editor, box: HTMLElement, block: HTMLElement, previewType: string): void {
  const embedData = { ...getFileData(editor, box), previewType };
  const [before, rest] = readBlockText(block).split(getBoxOffsetInBlock(block, box));
  const [, after] = rest.split(1);
  editor.updateBlockText(block, before, { updateBlock: true });
  if (after.getLength() > 0) insertAfter(editor, block, BLOCK_TYPE.TEXT, { text: after });
  const embed = insertAfter(editor, block, BLOCK_TYPE.EMBED, { embedType: EMBED_TYPE.OFFICE, embedData });
  if (before.getLength() === 0 && !editor.isTitleBlock(block)) editor.deleteBlock(block, { localAction: true });
  editor.selectBlock(embed, 0, 0);
}

/** `element` is an office block or a file box. The change is one undo step. */
export function setFileDisplayType(editor: Editor, element: HTMLElement, previewType: FilePreviewType): void {
  const block = getParentBlock(element);
  if (!block) return;
  requireWritable(editor, block);
  const toLink = previewType === FilePreviewType.LINK;
  if (block !== element) {
    if (!toLink) editor.inUndoGroup(() => changeFileBoxPreviewType(editor, element, block, previewType));
  } else if (toLink) {
    editor.inUndoGroup(() => changeBlockToFileBox(editor, block));
  } else {
    editor.updateEmbedData(block, { ...editor.getEmbedBlockEmbedData(block), previewType });
  }
  editor.textToolbar.hide(true);
}

/** A card for a file with which somebody else's can't be replaced: that one would be in the note's history alone. */
function insertBeside(editor: Editor, block: HTMLElement, data: EmbedData): HTMLElement {
  const fileName = numberFileName(toFileData(data).fileName, []);
  const place = [getParentContainer(block), getBlockIndex(block) + 1] as const;
  return editor.insertEmbed(...place, EMBED_TYPE.OFFICE, { ...data, fileName }, { localAction: true });
}

async function updateOfficeBlock(
  editor: Editor,
  id: string,
  file: File,
  editedSrc: string,
): Promise<HTMLElement | null> {
  const report = (percentage: number) => {
    const block = findEmbedBlock(editor, id);
    if (block) notify(block, "progress", { percentage });
  };
  report(0);
  const src = await editor
    .uploadResource(file, (error, percentage) => error || report(percentage))
    .finally(() => report(-1));
  const block = findEmbedBlock(editor, id);
  if (!block) return null;
  const before = editor.getEmbedBlockEmbedData(block);
  const data = { ...before, src, fileSize: file.size };
  if (before.src !== editedSrc && before.src !== src) return insertBeside(editor, block, data);
  editor.updateEmbedData(block, data);
  return block;
}

async function updateOfficeBox(editor: Editor, id: string, file: File, editedSrc: string): Promise<HTMLElement | null> {
  const src = await editor.uploadResource(file);
  const box = editor.isValid() ? editor.getBoxById(id) : null;
  const block = box && getParentBlock(box);
  if (!block) return null;
  const before = getFileData(editor, box);
  const data = { src, fileSize: file.size, ...(file.type && { fileType: file.type }) };
  if (before.src !== editedSrc && before.src !== src)
    return insertBeside(editor, block, { ...before, ...data, previewType: FilePreviewType.CARD });
  editor.updateBoxData(id, data);
  return editor.getBoxById(id);
}

/**
 * Gives a file new content. Null when its block or box is gone; rejects when the upload fails, and the file stays.
 * @param editedSrc What it was made from, when that isn't the present file. If somebody else has replaced that meanwhile,
 * both stay, and the new card is given.
 */
export async function updateOffice(
  editor: Editor,
  kind: "block" | "box",
  id: string,
  file: File,
  editedSrc?: string,
): Promise<HTMLElement | null> {
  const [shown, update] =
    kind === "block" ? [findEmbedBlock(editor, id), updateOfficeBlock] : [editor.getBoxById(id), updateOfficeBox];
  if (!shown) return null;
  const oldSrc = editedSrc ?? getFileData(editor, shown).src;
  return editor.runUpload(() => update(editor, id, file, oldSrc));
}
