import { assert, type EmbedData, type MediaEmbedData } from "../../../../../commons/index.ts";
import { asSize, asText } from "../../../blocks/box/storedFields.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import { getChildEmbed } from "../../../blocks/Embed.ts";
import type { EmbedClass, EmbedOptions } from "../../../blocks/EmbedClass.ts";
import { handleBlockDataChanged } from "../../../blocks/updateBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getEditor } from "../../../editor/registry.ts";
import type { InsertBlockOptions } from "../../../interface/editOptions.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { FilePreviewType, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { makeRoomInTable } from "../image/fitImages.ts";
import { createFilePickerItem } from "./createFilePickerItem.ts";
import { appendInfoBar } from "./fileNameElements.ts";
import { handleRetryUploadResource } from "./handleRetryUploadResource.ts";
import { getDataToSave, keepData } from "./keptData.ts";
import { type ProgressNotice, removeUploadMarker, showUploadProgress } from "./uploadMarker.ts";

const UPLOADING_CLASS = "container-on-uploading";
const STATE_CLASSES = new Map<string, string>([
  [ReservedMediaSrcType.Loading, EDITOR_CLASS.IMAGE_LOADING],
  [ReservedMediaSrcType.Empty, EDITOR_CLASS.IMAGE_EMPTY],
  [ReservedMediaSrcType.Error, EDITOR_CLASS.IMAGE_ERROR],
]);

/** Without a size the stylesheet decides again, as after the undo of a first resize. */
function writeSize(element: HTMLElement, side: "width" | "height", size: number | undefined): void {
  if (size) {
    element.dataset[side] = String(size);
    element.setAttribute(side, `${size}px`);
    element.style[side] = `${size}px`;
  } else if (element.dataset[side]) {
    delete element.dataset[side];
    element.removeAttribute(side);
    element.style[side] = "";
  }
}

/**
 * The base of the embeds that show one uploaded or linked resource. It keeps the data in attributes of the embed's
 * element and shows the states before the resource is there; a subclass draws the resource.
 */
export abstract class MediaEmbed implements EmbedClass {
  /** Shows all buttons of a player, and a file's name. */
  protected readonly widthInTablePx: number = 300;

  constructor(
    readonly type: string,
    readonly tagName: "audio" | "video" | "div",
    readonly icon: string,
    readonly menuItemOrder: number,
  ) {}

  /** Draws a source that is not a reserved one. On creation the element is not in the page yet. */
  protected abstract updateMediaSrc(
    editor: Editor,
    container: HTMLElement,
    element: HTMLElement,
    src: string,
    data: MediaEmbedData,
  ): void;

  createElement(editor: Editor, container: HTMLElement, data: EmbedData): HTMLElement {
    const element = container.appendChild(document.createElement("div"));
    this.updateMedia(editor, container, element, toMediaData(data));
    keepData(element, data, this.readData(element));
    const retry = handleRetryUploadResource(editor, this.getAccept(editor));
    element.addEventListener("click", (event) => void retry(event));
    return element;
  }

  /** A new table's columns are too narrow. Those of a table that is copied or moved stay as they are. */
  handleEmbedInserted(block: HTMLElement, element: HTMLElement, options: InsertBlockOptions): void {
    const { localAction, fromUndo, withParent } = options;
    if (localAction && !fromUndo && !withParent && !getEditor(block).isReadOnly())
      makeRoomInTable(block, this.getWidth(element) ?? this.widthInTablePx);
  }

  saveData(_editor: Editor, element: HTMLElement): MediaEmbedData {
    return getDataToSave(element, this.readData(element));
  }

  updateData(editor: Editor, element: HTMLElement, data: EmbedData): void {
    assert(element.parentElement, "the embed is in no block");
    this.updateMedia(editor, element.parentElement, element, toMediaData(data));
    keepData(element, data, this.readData(element));
  }

  deleteElement(block: HTMLElement): void {
    removeUploadMarker(block);
  }

  notify(block: HTMLElement, element: HTMLElement, command: string, data?: unknown): void {
    if (command === "resourceUploadError") removeUploadMarker(block);
    if (command !== "progress") return;
    const editor = getEditor(block);
    const { percentage, previewUrl } = data as ProgressNotice;
    if (previewUrl)
      this.updateData(editor, element, { ...this.saveData(editor, element), src: ReservedMediaSrcType.Progress });
    const kind = element.dataset.previewType === FilePreviewType.CARD ? "card" : "preview";
    if (showUploadProgress(editor, block, element, kind, percentage)) removeUploadMarker(block);
  }

  getEmbedOptions(editor: Editor): EmbedOptions {
    const { disableAudio, disableVideo } = editor.options;
    if ((this.tagName === "audio" && disableAudio) || (this.tagName === "video" && disableVideo))
      return { menuItems: [] };
    const look = { text: this.getMenuText(editor), icon: this.icon, order: this.menuItemOrder };
    return { menuItems: [createFilePickerItem(this.type, { ...look, supportMarkdown: this.isSupportMarkdown() })] };
  }

  getAbstract(_block: HTMLElement): string {
    return "[Embed]";
  }

  getMenuText(_editor: Editor): string {
    return "";
  }

  getAccept(editor: Editor): string {
    return editor.getAccepts(this.type);
  }

  isSupportMarkdown(): boolean {
    return false;
  }

  getMediaPreviewType(editor: Editor, { previewType, fileName = "" }: MediaEmbedData): FilePreviewType {
    if (previewType === FilePreviewType.LINK) return previewType;
    const canPreview = editor.isPreviewEnabled(fileName) && !editor.options.isMobile;
    return previewType === FilePreviewType.PREVIEW && canPreview ? previewType : FilePreviewType.CARD;
  }

  getWidth(element: HTMLElement): number | undefined {
    return asSize(element.dataset.width);
  }

  getHeight(element: HTMLElement): number | undefined {
    return asSize(element.dataset.height);
  }

  setWidth(block: HTMLElement, width: number): void {
    writeSize(this.getMediaElement(block), "width", width);
    handleBlockDataChanged(block);
  }

  setHeight(block: HTMLElement, height: number): void {
    writeSize(this.getMediaElement(block), "height", height);
    handleBlockDataChanged(block);
  }

  getMediaElement(block: HTMLElement): HTMLElement {
    return getChildEmbed(block);
  }

  getSrc(block: HTMLElement): string {
    const { src } = this.getMediaElement(block).dataset;
    assert(src, "the embed has no source");
    return src;
  }

  getUrl(block: HTMLElement): string {
    return getEditor(block).buildResourceUrl(this.getSrc(block));
  }

  /** An unchanged source is not drawn again, so that a player goes on playing. */
  protected updateMedia(editor: Editor, container: HTMLElement, element: HTMLElement, data: MediaEmbedData): void {
    const isNewSource = element.dataset.src !== data.src;
    writeSize(element, "width", asSize(data.width));
    writeSize(element, "height", asSize(data.height));
    this.writeFileFields(element, data);
    if (isNewSource) this.drawSource(editor, container, element, data);
  }

  protected writeFileFields({ dataset }: HTMLElement, data: MediaEmbedData): void {
    for (const field of ["src", "fileName", "fileSize", "fileType"] as const) {
      if (data[field]) dataset[field] = String(data[field]);
    }
  }

  protected drawSource(editor: Editor, container: HTMLElement, element: HTMLElement, data: MediaEmbedData): void {
    const isUploading = data.src === ReservedMediaSrcType.Progress;
    for (const [src, name] of STATE_CLASSES) element.classList.toggle(name, src === data.src);
    element.dataset.retryText = t("image.retry");
    getParentBlock(element)?.classList.toggle(EDITOR_CLASS.RETRY, data.src === ReservedMediaSrcType.Error);
    container.classList.toggle(UPLOADING_CLASS, isUploading);
    element.replaceChildren();
    if (isUploading) this.updateEmbedInner(editor, container, element, data);
    else if (!STATE_CLASSES.has(data.src)) this.updateMediaSrc(editor, container, element, data.src, data);
    element.classList.toggle("empty", element.childElementCount === 0);
  }

  /** Draws what shows while the file goes out. */
  protected updateEmbedInner(
    _editor: Editor,
    _container: HTMLElement,
    element: HTMLElement,
    data: MediaEmbedData,
  ): void {
    appendInfoBar(element, data.fileName ?? "");
  }

  private readData(element: HTMLElement): MediaEmbedData {
    const { src, fileName = "", fileSize, fileType = "", previewType } = element.dataset;
    assert(src, "the embed has no source");
    const [width, height] = [this.getWidth(element), this.getHeight(element)];
    return {
      src,
      ...(width && { width }),
      ...(height && { height }),
      fileName,
      fileSize: Math.trunc(asSize(fileSize) ?? 0),
      fileType,
      ...(previewType && { previewType }),
    };
  }
}

/** Stored data comes from anybody. */
function toMediaData(data: EmbedData): MediaEmbedData {
  assert(typeof data.src === "string" && data.src, "the embed has no source");
  return { ...data, src: data.src, fileName: asText(data.fileName), fileType: asText(data.fileType) };
}
