// The content of a file's preview. The host may supply it; else the editing service renders the file's pages.
import { toErrorMessage } from "../../../base/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { encodeResourceName } from "../interface/enums.ts";
import { NotSupportError } from "../interface/errors.ts";
import { t } from "../locale/i18n.ts";
import { createElement, fileToDataUrl } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import type { FileData } from "./FileData.ts";

/** One of three forms: a whole document, the address of a frame, or the first page's picture with the number of pages. */
export interface PreviewInfo {
  html?: string;
  iframeUrl?: string;
  url?: string;
  pageCount?: number;
  /** Called when the preview is no longer shown, for a host that made an address for it. */
  release?: () => void;
}

interface Preview {
  /** A frame, one picture per page, or the text that says that there is no preview. */
  elements: HTMLElement[];
  release?: () => void;
}

function getPreviewUrl(editor: Editor, name: string, page: number): string {
  return `${editor.apiServer()}/resources/${encodeResourceName(name)}/preview/${page}`;
}

/** @throws NotSupportError with the code "NotSupportPreview". */
async function getPreviewInfo(editor: Editor, file: FileData): Promise<PreviewInfo> {
  try {
    const own = await editor.callbacks.onGetPreviewInfo?.(editor, file.src, file);
    if (own) return own;
    const { headers, body } = await editor.request<Blob>(getPreviewUrl(editor, file.src, 1), { responseType: "blob" });
    if (headers.get("content-type") === "text/html") return { html: await body.text() };
    const pageCount = Number.parseInt(headers.get("x-total-page") ?? "", 10);
    if (!(pageCount > 0)) throw new Error("Not support preview");
    return { pageCount, url: await fileToDataUrl(body) };
  } catch (error) {
    throw new NotSupportError(toErrorMessage(error) || `Failed to preview file: ${file.src}`, "NotSupportPreview");
  }
}

function draw(editor: Editor, file: FileData, { html, iframeUrl, url, pageCount }: PreviewInfo): HTMLElement[] {
  const frame = Object.assign(createElement("iframe", ["editor-preview-iframe"]), { title: file.fileName });
  if (html) {
    // The markup was made from somebody's file: it gets neither scripts nor this page's origin.
    frame.setAttribute("sandbox", "");
    return [Object.assign(frame, { srcdoc: html })];
  }
  if (iframeUrl && /^(https?|blob):/.test(iframeUrl)) return [Object.assign(frame, { src: iframeUrl })];
  if (!url || !pageCount) throw new Error("the preview is empty");
  return Array.from({ length: pageCount }, (_, index) => {
    const src = index === 0 ? url : getPreviewUrl(editor, file.src, index + 1);
    return Object.assign(createElement("img", ["editor-preview-page"]), { loading: "lazy", alt: "", src });
  });
}

/** Covers `parent` with the word that the preview is on its way. */
export function createLoadingLayer(parent: HTMLElement): HTMLElement {
  const layer = createElement("div", ["editor-preview-loading"], parent);
  layer.innerHTML = Icons.loadingIcon;
  createElement("span", null, layer, t("office.previewLoading"));
  return layer;
}

/** Never rejects. */
export async function loadPreview(editor: Editor, file: FileData): Promise<Preview> {
  try {
    const info = await getPreviewInfo(editor, file);
    return { elements: draw(editor, file, info), release: info.release };
  } catch (error) {
    console.warn(toErrorMessage(error));
    const text = t("office.notSupportPreview", { fileName: file.fileName });
    return { elements: [createElement("div", ["editor-preview-no-support"], null, text)] };
  }
}
