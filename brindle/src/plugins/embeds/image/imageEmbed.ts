import { assert, type EmbedData, imageKey } from "../../../../../commons/index.ts";
import { getBlockContent, isEntireSelected } from "../../../blocks/blockElement.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import { getChildEmbed } from "../../../blocks/Embed.ts";
import type { EmbedClass } from "../../../blocks/EmbedClass.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { findEditor, getEditor } from "../../../editor/registry.ts";
import { getStoredBlock } from "../../../editor/storedBlocks.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { EMBED_TYPE, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement, hasClass } from "../../../utils/dom.ts";
import { handleRetryUploadResource } from "../media/handleRetryUploadResource.ts";
import { type ProgressNotice, removeUploadMarker, showUploadProgress } from "../media/uploadMarker.ts";
import { createImages, EMPTY_CONTENT_CLASS, showUploadFailure, TIP_CLASS } from "./createImages.ts";
import { removeImageFromBlock } from "./dragImage.ts";
import { fixTableColWidth } from "./fitImages.ts";
import { reloadFailedImages } from "./imageLoading.ts";
import { getBlockMenuItem, getContextMenuItems } from "./imageMenus.ts";
import { handleClick, handleMousedown } from "./imagePointer.ts";
import { clearAllTools, clearTool, getSelectedImage, selectImage, updateImageResizeTool } from "./ImageResizeTool.ts";
import { getImages, keepImageData, readPicture, saveImageData, writeComments } from "./Picture.ts";
import { showAddImageDialog } from "./showAddImageDialog.ts";

/** Time for the bar to reach its end. */
const MARKER_LINGER_MS = 350;

/** The selected picture, when it is one of several and the selection does not mean the whole block. */
function getPartSelected(editor: Editor, container: HTMLElement): HTMLImageElement | null {
  const block = getParentBlock(container);
  // A selection that has just come to cover the row still leaves one picture marked.
  if (!block || isEntireSelected(block) || !editor.getSelectionDetail().collapsed) return null;
  return getImages(container).length > 1 ? getSelectedImage(editor, block) : null;
}

function handleSelect(editor: Editor, block: HTMLElement, image: unknown): void {
  if (image instanceof HTMLImageElement) return selectImage(block, image);
  const { startBlock, endBlock, collapsed } = editor.getSelectionDetail();
  const coversRow = !collapsed && getImages(block).length > 1;
  if (startBlock !== endBlock || coversRow || isEntireSelected(block)) clearAllTools(editor);
  else if (!getSelectedImage(editor, block)) selectImage(block);
}

function showProgress(editor: Editor, block: HTMLElement, container: HTMLElement, notice: ProgressNotice): void {
  const { previewUrl, size } = notice;
  if (previewUrl || size) {
    const data = { ...saveImageData(container), src: ReservedMediaSrcType.Progress };
    createImages(editor, container, data, { previewUrl, size });
  }
  if (showUploadProgress(editor, block, container, "image", notice.percentage))
    editor.later(() => removeUploadMarker(block), MARKER_LINGER_MS);
}

function showUploadError(editor: Editor, block: HTMLElement, container: HTMLElement, operator?: string): void {
  removeUploadMarker(block);
  block.classList.add(EDITOR_CLASS.UPLOAD_ERROR);
  container.replaceChildren();
  showUploadFailure(editor, container, operator === "clipboard");
}

/** Changes no other stored field, since it is also done while the note is only read. */
function storeComments(block: HTMLElement, image: HTMLImageElement, ids: string[], fromUndo: boolean): void {
  const editor = getEditor(block);
  writeComments(image, ids);
  const stored = getStoredBlock(editor, block).embedData as EmbedData;
  const embedData = { ...stored, [imageKey(readPicture(image).source, "comments")]: ids };
  keepImageData(getChildEmbed(block), embedData);
  editor.updateBlockData(block, { embedData }, { partial: true, fromUndo });
}

function addComment(block: HTMLElement, { image, commentId }: { image: HTMLImageElement; commentId: string }): void {
  assert(block.contains(image), "the picture belongs to another block");
  storeComments(block, image, [...readPicture(image).comments, commentId], true);
}

/** One picture, or a row of them. Each picture's fields live on its image element, and so move with it. */
export const imageEmbed: EmbedClass = {
  createElement(editor, content, data) {
    const container = createElement("div", ["editor-images-container"], content);
    createImages(editor, container, data);
    container.addEventListener("mousedown", (event) => handleMousedown(editor, event));
    container.addEventListener("dblclick", (event) => handleClick(editor, event));
    container.addEventListener("click", (event) => handleClick(editor, event));
    container.addEventListener("click", handleRetryUploadResource(editor, editor.getAccepts(EMBED_TYPE.IMAGE)));
    return container;
  },

  updateData(editor, container, data) {
    getParentBlock(container)?.classList.remove(EDITOR_CLASS.UPLOAD_ERROR);
    createImages(editor, container, data);
    updateImageResizeTool(editor);
  },

  saveData: (_editor, container) => saveImageData(container),

  saveSelectionData(editor, container) {
    const image = getPartSelected(editor, container);
    if (!image) return saveImageData(container);
    const { source, fileName } = readPicture(image);
    return { src: source, ...(fileName && { fileName }) };
  },

  clearSelection(editor, container) {
    const image = getPartSelected(editor, container);
    const block = getParentBlock(container);
    if (!image || !block) return false;
    const index = getImages(container).indexOf(image);
    removeImageFromBlock(editor, block, image);
    // With nothing selected, the next Backspace would take the whole row.
    selectImage(block, getImages(container)[Math.max(index - 1, 0)]);
    return true;
  },

  deleteElement(block) {
    removeUploadMarker(block);
    clearTool(getEditor(block), block);
  },

  handleEmbedInserted(block, _container, { localAction, fromUndo }) {
    if (localAction && !fromUndo && !getEditor(block).isReadOnly()) fixTableColWidth(block);
  },

  notify(block, container, command, data) {
    // A block gets its alignment before it is in an editor.
    const editor = findEditor(block);
    if (!editor) return;
    switch (command) {
      case "select":
        return handleSelect(editor, block, data);
      case "updateAlign":
        return updateImageResizeTool(editor);
      case "comment":
        return addComment(block, data as Parameters<typeof addComment>[1]);
      case "progress":
        return showProgress(editor, block, container, data as ProgressNotice);
      case "resourceUploadError":
        return showUploadError(editor, block, container, (data as { operator?: string } | undefined)?.operator);
      case "syncSourceSuccessful":
        return container.querySelector(`.${TIP_CLASS}`)?.remove();
      case "reloadImage":
        return reloadFailedImages(container);
    }
  },

  removeComment(block, container, commentId) {
    for (const image of getImages(container)) {
      const { comments } = readPicture(image);
      const others = comments.filter((id) => id !== commentId);
      // No undo step: undoing would anchor a comment that is gone.
      if (others.length < comments.length) storeComments(block, image, others, true);
    }
  },

  handleUnselectChanged: (block) => clearTool(getEditor(block), block),

  handleKeydownEvent(block, _detail, { key }) {
    const editor = getEditor(block);
    const opens = (key === " " || key === "Enter") && hasClass(getBlockContent(block), EMPTY_CONTENT_CLASS);
    if (!opens || !editor.isBlockWritable(block)) return false;
    showAddImageDialog(editor, block);
    return true;
  },

  adjustArrowMove(editor, _event, _caretDetail, block, _offset, direction) {
    const images = getImages(block).filter((image) => !image.classList.contains(EDITOR_CLASS.ERROR));
    const selected = getSelectedImage(editor, block);
    const next = images[(selected ? images.indexOf(selected) : -1) + (direction === "right" ? 1 : -1)];
    if (images.length < 2 || !next || !editor.isBlockWritable(block)) return null;
    selectImage(block, next);
    return { stop: true };
  },

  getAbstract: () => `[${t("blocks.image")}]`,
  getEmbedOptions: (editor) => ({ menuItems: [getBlockMenuItem(editor)] }),
  getContextMenuData: (block, _container, _detail, target) => getContextMenuItems(getEditor(block), target),
};
