import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { DialogInputType, INPUT_DIALOG_CLASS } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { listenToKeys } from "../../ui/dialog/dialogKeys.ts";
import { createInput } from "../../ui/dialog/inputDialog.ts";
import { createButton, createElement } from "../../utils/dom.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { completeAddress } from "./linkAddress.ts";

const ROW_CLASS = "editor-link-input-row";

interface LinkFormOptions {
  /** Null leaves the text field out. */
  text: string | null;
  url: string;
  onSubmit(text: string | null, url: string, isTextEdited: boolean): void;
  onCancel(): void;
}

function addField(row: HTMLElement, kind: "Name" | "Url", value: string, onEnter: () => void) {
  const label = createElement("div", ["dialog-input-description"], row, t(`link.link${kind}Label`));
  label.classList.toggle("dialog-input-required", kind === "Url");
  const frame = createElement("div", [EDITOR_CLASS.DIALOG_INPUT_CONTAINER], row);
  const input = frame.appendChild(createInput(DialogInputType.INPUT, value, t(`link.link${kind}Placeholder`)));
  input.classList.add(kind === "Url" ? "editor-link-url-input" : "editor-link-text-input", EDITOR_CLASS.POPOVER_INPUT);
  input.ariaLabel = label.textContent;
  input.addEventListener("focus", () => frame.classList.add(EDITOR_CLASS.FOCUSED));
  input.addEventListener("blur", () => frame.classList.remove(EDITOR_CLASS.FOCUSED));
  listenToKeys(input, (event) => {
    if (event.key !== "Enter") return;
    cancelEvent(event);
    onEnter();
  });
  return input;
}

/** The fields and buttons of the link dialog. */
export function createLinkForm(options: LinkFormOptions): HTMLElement {
  const form = createElement("div", ["editor-link-input-container"]);
  const addRow = (...classes: string[]) => createElement("div", [ROW_CLASS, ...classes], form);

  const textInput = options.text === null ? null : addField(addRow(), "Name", options.text, () => urlInput.focus());
  // Read back, because a field drops line breaks.
  const initialText = textInput?.value;
  const urlRow = addRow(INPUT_DIALOG_CLASS.Content);
  const urlInput = addField(urlRow, "Url", options.url, submit);
  const message = createElement("div", ["dialog-input-error"], urlRow);

  const buttons = addRow("editor-link-button-row");
  const classes = [EDITOR_CLASS.BUTTON, EDITOR_CLASS.POPOVER_BUTTON];
  const cancel = createButton(t("common.cancel"), [...classes, EDITOR_CLASS.BUTTON_CANCEL], buttons);
  const ok = createButton(t("common.OK"), classes, buttons);
  ok.disabled = true;
  cancel.addEventListener("click", () => options.onCancel());
  ok.addEventListener("click", submit);
  form.addEventListener("input", () => {
    ok.disabled = false;
    if (urlInput.value) urlRow.classList.remove(EDITOR_CLASS.ERROR);
  });

  function submit(): void {
    const url = urlInput.value === options.url ? options.url : completeAddress(urlInput.value);
    if (url) return options.onSubmit(textInput && (textInput.value || url), url, textInput?.value !== initialText);
    message.textContent = t("link.errorLinkUrlEmpty");
    urlRow.classList.add(EDITOR_CLASS.ERROR);
  }
  return form;
}
