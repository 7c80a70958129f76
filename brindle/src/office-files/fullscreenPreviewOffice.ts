import type { Editor } from "../editor/Editor.ts";
import { t } from "../locale/i18n.ts";
import { Dialog } from "../ui/dialog/Dialog.ts";
import { createElement, createIconButton, fixContainerForFullscreen } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { formatBytes } from "../utils/number.ts";
import { download } from "./download.ts";
import type { FileData } from "./FileData.ts";
import { getFileIcon } from "./getFileIcon.ts";
import { createLoadingLayer, loadPreview } from "./preview.ts";

function createHeader(editor: Editor, { src, fileName, fileSize, fileType }: FileData, close: () => void): HTMLElement {
  const header = createElement("div", ["editor-preview-header"]);
  const closeButton = createIconButton(Icons.closeIcon, ["fullscreen-close-button"], header);
  closeButton.ariaLabel = t("find.closeButton");
  closeButton.addEventListener("click", close);
  createElement("div", ["fullscreen-line-side"], header);

  const about = createElement("div", ["fullscreen-info-container"], header);
  createElement("div", ["fullscreen-file-icon"], about).innerHTML = getFileIcon(fileName, fileType);
  const info = createElement("div", ["fullscreen-file-info"], about);
  createElement("div", ["fullscreen-file-name"], info, fileName);
  createElement("div", ["fullscreen-file-size"], info, fileSize ? formatBytes(fileSize) : "");

  if (editor.options.disableOfficeDownload) return header;
  const downloadButton = createElement("button", ["fullscreen-download-button"], header);
  createElement("div", ["fullscreen-download-icon"], downloadButton).innerHTML = Icons.officeDownloadIcon;
  createElement("span", null, downloadButton, t("office.download"));
  downloadButton.addEventListener("click", () => void download(editor, src, fileName));
  return header;
}

/** Shows the dialog at once. The preview takes its time, or turns out to be impossible. */
export async function fullscreenPreviewOffice(editor: Editor, file: FileData): Promise<void> {
  const content = createElement("div", ["editor-preview-fullscreen"]);
  content.append(createHeader(editor, file, () => dialog.hide()));
  const main = createElement("div", ["editor-preview-main"], content);
  createLoadingLayer(main);

  const top = fixContainerForFullscreen(document.body) as HTMLElement;
  const { overflow } = top.style;
  top.style.overflow = "hidden";
  const life = new AbortController();
  // In Safari the pointer leaves the button below only when it moves.
  editor.tooltip?.hide();
  const dialog = editor.showDialog({
    type: "dialog",
    content,
    label: file.fileName,
    mainClass: Dialog.MAIN_FULL_SCREEN_CLASS,
    contentClass: Dialog.CONTENT_FULL_SCREEN_CLASS,
    onHidden() {
      top.style.overflow = overflow;
      life.abort();
    },
  });

  const { elements, release } = await loadPreview(editor, file);
  if (life.signal.aborted) return release?.();
  life.signal.addEventListener("abort", () => release?.());
  main.classList.toggle("editor-preview-main-scroll", elements[0] instanceof HTMLImageElement);
  main.replaceChildren(...elements);
}
