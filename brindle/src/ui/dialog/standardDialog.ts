import { Owner } from "../../../../base/index.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import type { Editor } from "../../editor/Editor.ts";
import { toError } from "../../interface/errors.ts";
import type { ModalDialog } from "../../interface/widgets.ts";
import { t } from "../../locale/i18n.ts";
import { createButton, createElement } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";
import { getEventElement, listen } from "../listen.ts";
import { Dialog, type DialogCallbacks, type DialogOptions } from "./Dialog.ts";
import { listenToKeys } from "./dialogKeys.ts";

export interface StandardDialogOptions extends DialogCallbacks {
  title?: string;
  /** What a screen reader calls a dialog without a title. */
  label?: string;
  content: HTMLElement;
  /** False, or a promise of it, keeps the dialog open. */
  onOK?(data: unknown): unknown;
  onCancel?(data: unknown): void;
  containerClasses?: string[];
  showCloseButton?: boolean;
}

export type ConfirmDialogOptions = Omit<StandardDialogOptions, "content"> & { text: string };

interface Actions {
  ok: () => void;
  cancel: () => void;
}

function createLayout(options: StandardDialogOptions, { ok, cancel }: Actions): HTMLElement {
  const container = createElement("div", ["dialog-container", ...(options.containerClasses ?? [])]);
  container.tabIndex = -1;
  const head = createElement("div", ["dialog-title-container"], container);
  createElement("div", ["dialog-title"], head, options.title);
  if (options.showCloseButton) {
    const close = createElement("div", ["dialog-close-button"], head);
    Object.assign(close, { innerHTML: Icons.closeIcon, role: "button", ariaLabel: t("common.cancel") });
    close.addEventListener("click", cancel);
  }
  container.append(options.content);
  const tools = createElement("div", ["dialog-tools"], container);
  createButton(t("common.cancel"), ["dialog-button", "dialog-button-cancel"], tools).addEventListener("click", cancel);
  createButton(t("common.OK"), ["dialog-button", "dialog-button-ok"], tools).addEventListener("click", ok);
  return container;
}

/** Sees each key before its target does. While `onOK` runs, the focus is back in the note, which must get none. */
function handleKey(event: KeyboardEvent, container: HTMLElement, { ok, cancel }: Actions): void {
  const target = getEventElement(event);
  const isInside = container.contains(target);
  const takesEnter = target instanceof HTMLButtonElement || (target instanceof HTMLTextAreaElement && !event.ctrlKey);
  if (event.key === "Escape") {
    cancelEvent(event);
    cancel();
  } else if (event.key === "Enter" && !(isInside && takesEnter)) {
    cancelEvent(event);
    ok();
  } else if (!isInside && !target?.contains(container)) {
    cancelEvent(event);
    if (event.key === "Tab") container.focus();
  }
}

/** A title, the content, Cancel and OK. */
export function showStandardDialog(editor: Editor, options: StandardDialogOptions): ModalDialog {
  const dialog = editor.options.dialog ?? new Dialog(editor);
  const { data } = options;
  const whileShown = new Owner();
  let isRunning = false;

  async function submit(): Promise<void> {
    const focused = document.activeElement;
    let result: unknown = false;
    isRunning = true;
    try {
      dialog.restoreSelectionState();
      result = await options.onOK?.(data);
    } catch (error) {
      console.error(error);
      editor.callbacks.onError?.(editor, toError(error));
    }
    isRunning = false;
    if (whileShown.disposed) return;
    if (result !== false) dialog.hide();
    else if (!container.contains(document.activeElement) && focused instanceof HTMLElement) focused.focus();
  }

  const actions: Actions = {
    ok: () => void (isRunning || submit()),
    cancel() {
      dialog.restoreSelectionState();
      options.onCancel?.(data);
      if (!whileShown.disposed) dialog.hide();
    },
  };
  const container = createLayout(options, actions);
  whileShown.own(listenToKeys(document.body, (event) => handleKey(event, container, actions), { capture: true }));
  whileShown.own(listen(document.body, "keydown", (event) => event.stopPropagation()));
  dialog.show({
    content: container,
    label: options.title || options.label,
    data,
    onShown: () => options.onShown?.(data),
    onHidden() {
      whileShown.dispose();
      options.onHidden?.(data);
    },
  } satisfies DialogOptions);
  return dialog;
}

export function showConfirmDialog(editor: Editor, { text, ...options }: ConfirmDialogOptions): ModalDialog {
  return showStandardDialog(editor, {
    label: text,
    ...options,
    content: createElement("div", ["dialog-confirm-text"], null, text),
  });
}
