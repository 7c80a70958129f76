// The overlay that shows how far a block's upload has come. It lies in the block's tools, on top of the embed.
import { toErrorMessage } from "../../../../../base/index.ts";
import { findBlockTool, getBlockToolsContainer } from "../../../blocks/blockElement.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement, removeClass } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import type { PictureSize } from "../../../utils/readPictureSize.ts";

const MARKER_CLASS = "upload-loading";

/** The data of the notice "progress". Only the first of an upload has a `previewUrl`. */
export interface ProgressNotice {
  /** -1 when the service had the file already. */
  percentage: number;
  previewUrl?: string;
  /** Of a picture, when its file tells it. */
  size?: PictureSize | undefined;
}

/** Pictures and cards get a bar, the others a text. */
type MarkerKind = "image" | "card" | "preview";

const observers = new WeakMap<HTMLElement, ResizeObserver>();

export function hasUploadMarker(block: HTMLElement): boolean {
  return findBlockTool(block, MARKER_CLASS) !== null;
}

export function removeUploadMarker(block: HTMLElement): void {
  observers.get(block)?.disconnect();
  observers.delete(block);
  findBlockTool(block, MARKER_CLASS)?.remove();
}

function createUploadMarker(editor: Editor, block: HTMLElement, element: HTMLElement, kind: MarkerKind): HTMLElement {
  removeClass(element, EDITOR_CLASS.IMAGE_LOADING, EDITOR_CLASS.IMAGE_ERROR);
  const marker = createElement("div", [MARKER_CLASS], getBlockToolsContainer(block, true));
  Object.assign(marker, { role: "progressbar", ariaLabel: t("office.textProcess", { percentage: "" }).trim() });
  // It covers the embed, so a click on it is meant for that.
  marker.addEventListener("click", () => editor.selectBlock(block, 0));
  const container = createElement("div", ["upload-loading-container", `upload-loading-container-${kind}`], marker);
  const wall = createElement("div", ["upload-loading-wall"], container);
  if (kind === "preview") {
    wall.classList.add("upload-enabled-background");
    const notice = createElement("div", ["upload-enabled-block"], wall);
    notice.innerHTML = Icons.loadingIcon;
    createElement("div", ["upload-loading-text"], notice);
  } else {
    createElement("div", ["upload-loading-progress-inner"], createElement("div", ["upload-loading-progress"], wall));
  }

  const observer = new ResizeObserver(() => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const origin = marker.getBoundingClientRect();
    container.style.cssText = `left:${left - origin.left}px;top:${top - origin.top}px;width:${width}px;height:${height}px`;
  });
  observer.observe(element);
  observer.observe(block);
  observers.set(block, observer);
  return marker;
}

/** Shows the percentage and tells the host. True when the upload has ended; the caller then removes the marker. */
export function showUploadProgress(
  editor: Editor,
  block: HTMLElement,
  element: HTMLElement,
  kind: MarkerKind,
  percentage: number,
): boolean {
  const marker = findBlockTool(block, MARKER_CLASS) ?? createUploadMarker(editor, block, element, kind);
  try {
    editor.callbacks.onMediaUploadProgress?.(editor, block, percentage);
  } catch (error) {
    console.warn(toErrorMessage(error));
  }
  const hasEnded = percentage === -1 || percentage >= 100;
  marker.ariaValueNow = String(hasEnded ? 100 : Math.trunc(percentage));
  const text = `${marker.ariaValueNow}%`;
  marker.querySelector<HTMLElement>(".upload-loading-progress-inner")?.style.setProperty("width", text);
  marker.querySelector(".upload-loading-text")?.replaceChildren(t("office.textProcess", { percentage: text }));
  return hasEnded;
}
