// The box that stands in a picture block for an upload or a picture that failed.
import { openAddress } from "../../../blocks/link/linkAddress.ts";
import { i18n, t } from "../../../locale/i18n.ts";
import { createButton, createElement } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { getImages } from "./Picture.ts";

const BOX_CLASS = "editor-image-error";
const WITH_BOX_CLASS = "with-error";
const DEFAULT_HEIGHT_PX = 400;

type ImageFailure =
  | { kind: "uploadError" | "imageLoadError"; retry: (event: Event) => unknown }
  | { kind: "clipboardUploadError" }
  | { kind: "externalImageLoadError"; source: string }
  | { kind: "undrawnPicture"; open: (event: Event) => unknown };

const SUBJECTS: Record<ImageFailure["kind"], string> = {
  uploadError: "image.uploadFailed",
  clipboardUploadError: "image.uploadFailed",
  imageLoadError: "image.imageLoadError",
  externalImageLoadError: "image.imageLoadError",
  undrawnPicture: "image.undrawnPicture",
};

export function hasErrorBox(container: HTMLElement): boolean {
  return container.classList.contains(WITH_BOX_CLASS);
}

export function removeErrorBox(container: HTMLElement): void {
  container.classList.remove(WITH_BOX_CLASS);
  container.querySelector(`.${BOX_CLASS}`)?.remove();
}

function addAction(line: HTMLElement, text: string, className: string, run: (event: Event) => unknown): HTMLElement {
  const action = createButton(text, [className], line);
  action.addEventListener("click", (event) => {
    event.stopPropagation();
    run(event);
  });
  return action;
}

/** A block has one box, however many of its pictures failed. */
export function renderLoadErrorTips(container: HTMLElement, failure: ImageFailure): void {
  const heights = getImages(container)
    .filter((image) => image.naturalWidth > 0)
    .map((image) => image.height);
  const meanHeight = heights.reduce((sum, height) => sum + height, 0) / heights.length;
  removeErrorBox(container);
  container.classList.add(WITH_BOX_CLASS);
  const box = createElement("div", [BOX_CLASS], container);
  box.style.height = `${meanHeight || DEFAULT_HEIGHT_PX}px`;

  const content = createElement("div", ["editor-image-error-content"], box);
  createElement("div", ["editor-image-upload-error-icon"], content).innerHTML = Icons.imageLoadErrorIcon;
  createElement("div", ["editor-image-upload-error-subject"], content, t(SUBJECTS[failure.kind]));
  const addLine = (text: string) => createElement("div", ["editor-image-upload-error-detail"], content, text);

  if (failure.kind === "clipboardUploadError") {
    addLine(t("image.netWorkCauseUploadFailed"));
  } else if (failure.kind === "externalImageLoadError") {
    addLine(t("image.uploadErrorDetail"));
    const line = addLine(t("image.uploadErrorDetail2"));
    const link = addAction(line, t("image.openImageLink"), "editor-image-error-link", () =>
      openAddress(failure.source),
    );
    link.insertAdjacentHTML("beforeend", Icons.imageLinkIcon);
  } else if (failure.kind === "undrawnPicture") {
    addAction(addLine(""), t("office.open"), "editor-image-upload-error-retry", failure.open);
  } else {
    const line = addLine(`${t("image.netWorkCauseUploadFailed")},${i18n.image.youCan}`);
    addAction(line, t("image.retryUpload"), "editor-image-upload-error-retry", failure.retry);
  }
}
