// What happens when a picture has loaded or has failed to. One that failed stays in its place, hidden, so that the
// block's next save keeps its source, size and comments.
import { getFileNameFromUrl, isUndrawnPicture } from "../../../../../base/index.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { findEditor } from "../../../editor/registry.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { download } from "../../../office-files/download.ts";
import { toFileData } from "../../../office-files/FileData.ts";
import { hasErrorBox, removeErrorBox, renderLoadErrorTips } from "./errorBox.ts";
import { fitImagesToRow } from "./fitImages.ts";
import { updateImageResizeTool } from "./ImageResizeTool.ts";
import { getImages, isExternalSource, type Picture, readPicture, writeSize } from "./Picture.ts";

const FAILED_CLASS = "editor-image-failed";
const LOADING_CLASS = "loading";
/** The block of a picture added without a network may reach others before its file does. */
const RETRY_DELAYS_MS = [1000, 2000, 4000, 8000, 15_000, 30_000, 60_000, 120_000];

function reload(image: HTMLImageElement): void {
  image.setAttribute("src", image.getAttribute("src") ?? "");
}

function getFailedImages(container: HTMLElement): HTMLImageElement[] {
  return getImages(container).filter((image) => image.parentElement?.classList.contains(FAILED_CLASS));
}

export function reloadFailedImages(container: HTMLElement): void {
  for (const image of getFailedImages(container)) reload(image);
}

async function openPicture(container: HTMLElement, { source, fileName }: Picture, event: Event): Promise<void> {
  const block = getParentBlock(container);
  const editor = block && findEditor(block);
  if (!editor) return;
  const file = toFileData({ src: source, fileName: fileName || getFileNameFromUrl(source) });
  if (!(await editor.callbacks.onOpenOffice?.(editor, block, file, event)))
    await download(editor, source, file.fileName);
}

export function updateLoadErrorBox(container: HTMLElement): void {
  const image = getFailedImages(container).at(-1);
  if (!image) return removeErrorBox(container);
  const picture = readPicture(image);
  const { source, fileName } = picture;
  if (isExternalSource(source)) renderLoadErrorTips(container, { kind: "externalImageLoadError", source });
  else if (isUndrawnPicture(fileName || source))
    renderLoadErrorTips(container, { kind: "undrawnPicture", open: (event) => openPicture(container, picture, event) });
  else renderLoadErrorTips(container, { kind: "imageLoadError", retry: () => reloadFailedImages(container) });
}

function handleImageLoad(container: HTMLElement, image: HTMLImageElement): void {
  image.classList.remove(LOADING_CLASS, EDITOR_CLASS.ERROR);
  image.parentElement?.classList.remove(FAILED_CLASS);
  // Ends the stand-by size of a finished upload.
  writeSize(image, readPicture(image));
  const block = getParentBlock(image);
  const editor = block && findEditor(block);
  if (!block || !editor) return;
  (editor.parentEditor ?? editor).updateCommentsPosition();
  if (hasErrorBox(container)) updateLoadErrorBox(container);
  const images = getImages(container);
  const isComplete = images.every(({ naturalWidth }) => naturalWidth > 0);
  if (images.length > 1 && isComplete && images.some(({ dataset }) => !dataset.width)) fitImagesToRow(block, container);
}

function handleImageLoadError(editor: Editor, container: HTMLElement, image: HTMLImageElement): void {
  // A hidden picture would wait for ever to come into view.
  image.removeAttribute("loading");
  image.classList.remove(LOADING_CLASS);
  image.classList.add(EDITOR_CLASS.ERROR);
  updateImageResizeTool(editor);
  const { onImageError } = editor.callbacks;
  if (onImageError && !isExternalSource(image.dataset.src ?? "")) return onImageError(editor, image);
  image.parentElement?.classList.add(FAILED_CLASS);
  updateLoadErrorBox(container);
}

export function loadImage(editor: Editor, container: HTMLElement, image: HTMLImageElement, source: string): void {
  let failures = 0;
  image.addEventListener("load", () => handleImageLoad(container, image));
  image.addEventListener("error", () => {
    if (!container.contains(image)) return;
    if (!image.classList.contains(EDITOR_CLASS.ERROR)) handleImageLoadError(editor, container, image);
    const delayMs = RETRY_DELAYS_MS[failures++];
    if (!delayMs || isExternalSource(image.dataset.src ?? "") || editor.callbacks.onImageError) return;
    editor.later(() => image.isConnected && image.naturalWidth === 0 && reload(image), delayMs);
  });
  image.classList.add(LOADING_CLASS);
  image.decoding = "async";
  if (!editor.options.disableLazyLoading) image.loading = "lazy";
  image.src = editor.buildResourceUrl(source);
}
