import type { EmbedData } from "../../../../../commons/index.ts";
import { autoScroll } from "../../../blocks/container/autoScroll.ts";
import { getNextBlock, getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { EMBED_TYPE, ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { createButton, createElement, createIconButton } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import type { PictureSize } from "../../../utils/readPictureSize.ts";
import { handleRetryUploadResource } from "../media/handleRetryUploadResource.ts";
import { renderLoadErrorTips } from "./errorBox.ts";
import { loadImage, updateLoadErrorBox } from "./imageLoading.ts";
import {
  fromImageData,
  getImages,
  getStoredSource,
  IMAGE_CLASS,
  isExternalSource,
  keepImageData,
  type Picture,
  readPictures,
  saveImageData,
  toImageData,
  writePicture,
  writeSize,
} from "./Picture.ts";
import { showAddImageDialog } from "./showAddImageDialog.ts";

/** A file that this page is uploading. */
interface Preview {
  /** Its address in this page, if it may show already. */
  previewUrl?: string | undefined;
  size?: PictureSize | undefined;
}

export const EMPTY_CONTENT_CLASS = "editor-empty-image-container";
export const TIP_CLASS = "editor-image-upload-error-tips";

function createExternalLinkTips(wrapper: HTMLElement): void {
  const tip = createIconButton(Icons.tipsIcon, [EDITOR_CLASS.TEXT_BUTTON, EDITOR_CLASS.TOOLTIP, TIP_CLASS], wrapper);
  tip.ariaLabel = tip.dataset.tooltip = t("image.uploadErrorTips");
  tip.dataset.tooltipMaxwidth = "400";
}

function createEmptyBar(editor: Editor, container: HTMLElement): void {
  const bar = createElement("div", ["image-empty-container"], container);
  createElement("span", ["image-empty-icon"], bar).innerHTML = Icons.imageIcon;
  createButton(t("image.addImage"), ["image-empty-button", "editor-link-button"], bar);
  bar.addEventListener("click", (event) => {
    const block = getParentBlock(container);
    if (!block || !editor.isBlockWritable(block)) return;
    // The editor would take the focus back from the dialog.
    event.stopPropagation();
    editor.selectBlock(block, 0, 0);
    showAddImageDialog(editor, block);
  });
}

/** A pasted picture has no file on the disk to choose again. */
export function showUploadFailure(editor: Editor, container: HTMLElement, isPasted = false): void {
  const retry = handleRetryUploadResource(editor, editor.getAccepts(EMBED_TYPE.IMAGE));
  renderLoadErrorTips(container, isPasted ? { kind: "clipboardUploadError" } : { kind: "uploadError", retry });
}

/** Stores the size of an upload's preview, so that others see a placeholder of that size. */
function lockBlockHeight(editor: Editor, container: HTMLElement, preview: HTMLImageElement): void {
  const block = preview.isConnected ? getParentBlock(preview) : null;
  const { width, height } = preview;
  if (!block || !width || !height || !editor.isBlockWritable(block)) return;
  const { uploadId } = saveImageData(container);
  writeSize(preview, { width, height });
  const data = { ...toImageData(readPictures(block)), ...(uploadId !== undefined && { uploadId }) };
  keepImageData(container, data);
  editor.updateEmbedData(block, data, { updateBlock: false, fromUndo: true });
  // Its height may have pushed the line below out of view, in which its writer goes on. Who has scrolled away stays there.
  if (!editor.mouseWheeled && editor.getSelectionDetail().startBlock === getNextBlock(block)) autoScroll(editor);
}

function createImage(editor: Editor, container: HTMLElement, picture: Picture, preview?: Preview): HTMLImageElement {
  const wrapper = createElement("div", ["editor-image-content"]);
  const image = createElement("img", [IMAGE_CLASS], wrapper);
  if (picture.source !== ReservedMediaSrcType.Progress) {
    loadImage(editor, container, image, picture.source);
    if (isExternalSource(picture.source) && !editor.options.isMobile) createExternalLinkTips(wrapper);
  } else if (preview?.previewUrl) {
    image.decoding = "async";
    if (!preview.size) image.addEventListener("load", () => lockBlockHeight(editor, container, image), { once: true });
    // Of a hundred photos only those near the screen are read.
    else if (!editor.options.disableLazyLoading) image.loading = "lazy";
    image.src = preview.previewUrl;
  } else {
    image.classList.add("uploading-image");
    // The page that uploads it shows a bar there.
    if (!preview) wrapper.dataset.placeholder = t("image.uploading");
  }
  return image;
}

/**
 * Draws a block's data. A picture that is there already keeps its element, so that it neither flickers nor loses the
 * selection.
 */
export function createImages(editor: Editor, container: HTMLElement, data: EmbedData, preview?: Preview): void {
  const unused = preview ? [] : getImages(container);
  const wrappers = fromImageData(data).flatMap((picture) => {
    const index = unused.findIndex((image) => image.dataset.src === picture.source);
    const [image = createImage(editor, container, picture, preview)] = index < 0 ? [] : unused.splice(index, 1);
    writePicture(image, picture);
    if (preview?.size) Object.assign(image, preview.size);
    // A picture holds the place of its upload, or of the one that it replaces, until it has loaded.
    const [before] = unused;
    if (before && index < 0 && !picture.width) {
      image.width = Number(before.dataset.width) || before.width;
      image.height = Number(before.dataset.height) || before.height;
    }
    return image.parentElement ?? [];
  });
  container.replaceChildren(...wrappers);
  container.classList.toggle("empty", wrappers.length === 0);
  keepImageData(container, data);
  updateLoadErrorBox(container);
  const [first] = getImages(container);
  if (first && preview?.size) lockBlockHeight(editor, container, first);

  const source = getStoredSource(data);
  const isEmpty = source === ReservedMediaSrcType.Empty || source === "";
  container.parentElement?.classList.toggle(EMPTY_CONTENT_CLASS, isEmpty);
  if (isEmpty) createEmptyBar(editor, container);
  if (source === ReservedMediaSrcType.Error) showUploadFailure(editor, container);
}
