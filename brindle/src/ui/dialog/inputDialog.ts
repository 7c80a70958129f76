import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { DialogInputType, INPUT_DIALOG_CLASS } from "../../interface/enums.ts";
import type { ModalDialog } from "../../interface/widgets.ts";
import { createElement } from "../../utils/dom.ts";
import { showStandardDialog, type StandardDialogOptions } from "./standardDialog.ts";

interface DialogField {
  id: string;
  defaultValue?: string;
  inputType?: DialogInputType;
  inputPlaceholder?: string;
  /** The label. */
  inputDescription?: string;
  /** A note beside the label. */
  inputDescriptionInfo?: string;
  /** Only a mark: checking is up to `onOK`. */
  required?: boolean;
  /** Stands behind the field, inside its frame. */
  inputExtActions?: HTMLElement;
  secondaryText?: HTMLElement;
  secondaryTextOnTop?: boolean;
}

export interface DialogFieldValue {
  options: DialogField;
  value: string;
}

type Verdict = boolean | { inputOptions: DialogField; error: Error };

export interface InputDialogOptions extends Omit<StandardDialogOptions, "content" | "onOK"> {
  inputList: DialogField[];
  /** Anything but true keeps the dialog open; an error shows under its field. */
  onOK(data: unknown, values: DialogFieldValue[]): Verdict | Promise<Verdict>;
  /** Takes the focus once more a moment after opening, from a menu that was still closing. */
  autoFocus?: boolean;
}

const AUTO_FOCUS_MS = 100;

export function createInput(
  type: DialogInputType,
  value = "",
  placeholder = "",
): HTMLInputElement | HTMLTextAreaElement {
  const input = createElement(type === DialogInputType.TEXTAREA ? "textarea" : "input", [`dialog-input-${type}`]);
  if (input instanceof HTMLInputElement) input.type = "text";
  return Object.assign(input, { value, placeholder, spellcheck: false });
}

function createRow(field: DialogField, parent: HTMLElement) {
  const row = createElement("div", [INPUT_DIALOG_CLASS.Content], parent);
  const input = createInput(field.inputType ?? DialogInputType.INPUT, field.defaultValue, field.inputPlaceholder);
  if (field.inputDescription) {
    const label = createElement("div", ["dialog-input-description"], row);
    label.classList.toggle("dialog-input-required", Boolean(field.required));
    createElement("span", ["dialog-input-description-title"], label, field.inputDescription);
    createElement("span", ["dialog-input-description-info"], label, field.inputDescriptionInfo);
    input.ariaLabel = field.inputDescription;
  }
  const frame = createElement("div", [EDITOR_CLASS.DIALOG_INPUT_CONTAINER], row);
  frame.append(input, ...(field.inputExtActions ? [field.inputExtActions] : []));
  const message = createElement("div", ["dialog-input-error"], row);
  if (field.secondaryText) {
    const secondary = createElement("div", ["dialog-input-secondary"], row);
    secondary.append(field.secondaryText);
    if (field.secondaryTextOnTop) row.prepend(secondary);
  }
  for (const name of ["keydown", "input"]) input.addEventListener(name, () => row.classList.remove(EDITOR_CLASS.ERROR));

  function showError(error: Error): void {
    message.textContent = error.message;
    row.classList.add(EDITOR_CLASS.ERROR);
    input.focus();
  }
  return { field, input, showError };
}

/** A standard dialog with labelled fields. */
export function showInputDialog(editor: Editor, options: InputDialogOptions): ModalDialog {
  const content = createElement("div", ["dialog-input-group-container"]);
  const rows = options.inputList.map((field) => createRow(field, content));
  const focusFirst = () => content.contains(document.activeElement) || rows[0]?.input.focus();
  if (options.autoFocus) editor.later(focusFirst, AUTO_FOCUS_MS);

  return showStandardDialog(editor, {
    ...options,
    content,
    onShown(data) {
      focusFirst();
      options.onShown?.(data);
    },
    async onOK(data) {
      const values = rows.map(({ field, input }) => ({ options: field, value: input.value }));
      const verdict = await options.onOK(data, values);
      if (typeof verdict !== "object") return verdict;
      rows.find(({ field }) => field.id === verdict.inputOptions.id)?.showError(verdict.error);
      return false;
    },
  });
}
