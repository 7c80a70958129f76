import { genId, type MediaEmbedData } from "../../../../../commons/index.ts";
import { accept } from "../../../blocks/blockHooks.ts";
import { getParentComplexBlock, isBlockRemoved } from "../../../blocks/blockKinds.ts";
import { isBlockLocked } from "../../../blocks/blockLock.ts";
import { getBlockIndex, getParentBlock, getParentContainer } from "../../../blocks/container/navigation.ts";
import { getLastDragOverBlock, removeMarkingLine } from "../../../darg/dropTargets.ts";
import { ImageDragTool } from "../../../darg/ImageDragTool.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { BLOCK_TYPE, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { toFileData } from "../../../office-files/FileData.ts";
import { getFileIcon } from "../../../office-files/getFileIcon.ts";
import { createElement, createIconButton } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { formatBytes } from "../../../utils/number.ts";
import { appendFileName } from "../media/fileNameElements.ts";
import { watchForDrag } from "../media/watchForDrag.ts";
import { editFile, handleCardClick, type OfficeAction, openFile, previewFile, saveFile } from "./officeActions.ts";

function runOnClick(editor: Editor, element: HTMLElement, action: OfficeAction): void {
  element.addEventListener("click", (event) => {
    const block = getParentBlock(element);
    if (!block) return;
    event.stopPropagation();
    editor.selectBlock(block, 0, 0);
    // Who double-clicks a file, as on the desktop, wants it once.
    if (event.detail < 2) action(block, event);
  });
}

function addButtons(editor: Editor, handle: HTMLElement, fileName: string): void {
  const add = (textId: string, icon: string, action: OfficeAction) => {
    const button = createIconButton(icon, ["office-handle-button", EDITOR_CLASS.TOOLTIP], handle);
    button.ariaLabel = button.dataset.tooltip = t(textId);
    runOnClick(editor, button, action);
    return button;
  };
  const canSave = !editor.options.disableOfficeDownload;
  if (editor.callbacks.onEditOffice && editor.callbacks.onOpenOffice) {
    if (canSave) add("office.save", Icons.saveOfficeIcon, saveFile);
    add("office.edit", Icons.editOfficeIcon, editFile).classList.add("editor-edit-office");
    add("office.open", Icons.openOfficeIcon, openFile);
  } else {
    if (canSave) add("office.download", Icons.fileDownloadIcon, saveFile);
    if (editor.isPreviewEnabled(fileName)) add("office.preview", Icons.filePreviewIcon, previewFile);
  }
}

function moveAfter(editor: Editor, block: HTMLElement, target: HTMLElement): void {
  if (target === block || isBlockRemoved(block) || isBlockRemoved(target) || !editor.isBlockWritable(block)) return;
  const [container, index] = [getParentContainer(target), getBlockIndex(target) + 1];
  const owner = getParentComplexBlock(target);
  if (!editor.canInsertBlockAt(container, index) || (owner && !accept(owner, BLOCK_TYPE.EMBED))) return;
  editor.inUndoGroup(() => {
    const data = { ...editor.getBlockData(block), id: genId() };
    editor.insertBlock(container, index, BLOCK_TYPE.EMBED, data, { focusToBlock: true, localAction: true });
    editor.deleteBlock(block, { localAction: true });
  });
}

function dragCard(editor: Editor, block: HTMLElement, card: HTMLElement, start: MouseEvent): void {
  const copy = card.cloneNode(true) as HTMLElement;
  copy.classList.add("embed-office-card-fixed");
  copy.style.width = `${card.offsetWidth}px`;
  card.classList.add(EDITOR_CLASS.ON_DRAGGING);
  editor.setDragging(true);
  let target: HTMLElement | null = null;
  const move = (event: MouseEvent) => {
    if (editor.isInEditor(event.target)) target = getLastDragOverBlock(event);
  };
  ImageDragTool.createElementDragTool(start, copy, editor.rootContainer(), move, () => {
    card.classList.remove(EDITOR_CLASS.ON_DRAGGING);
    removeMarkingLine(target);
    // The click that ends the drag is still to come.
    editor.later(() => editor.setDragging(false));
    if (target) moveAfter(editor, block, target);
  });
}

async function drawHostIcon(editor: Editor, data: MediaEmbedData, icon: HTMLElement): Promise<void> {
  const markup = await editor.callbacks.onRenderFileCardIcon?.(editor, data, icon);
  if (markup) icon.innerHTML = markup;
}

/** While its file is on the way, a card does nothing. */
export function createFileCard(editor: Editor, data: MediaEmbedData): HTMLElement {
  const { src, fileName, fileSize, fileType } = toFileData(data);
  const card = createElement("div", ["embed-office-card"]);
  const icon = createElement("div", ["office-card-icon"], card);
  icon.innerHTML = getFileIcon(fileName, fileType);
  drawHostIcon(editor, data, icon).catch(console.warn);
  const info = createElement("div", ["office-card-info"], card);
  const name = Object.assign(createElement("div", ["office-card-name"], info), { title: fileName });
  appendFileName(name, fileName, "office-card-filename-front");
  createElement("div", ["office-card-size"], info, fileSize ? formatBytes(fileSize) : "");
  const handle = createElement("div", ["office-card-handle"], card);
  if (src === ReservedMediaSrcType.Progress || src === ReservedMediaSrcType.Loading) return card;

  addButtons(editor, handle, fileName);
  runOnClick(editor, card, handleCardClick);
  card.addEventListener("mousedown", (event) => {
    const block = getParentBlock(card);
    if (!block || event.button !== 0 || isBlockLocked(block) || !editor.isBlockWritable(block)) return;
    const isOnButton = event.target instanceof Element && event.target.closest("button") !== null;
    watchForDrag(event, (move) => isOnButton || dragCard(editor, block, card, move));
  });
  return card;
}
