// The two surfaces that open over an encrypted-text block, in its tools: one asks for the password, one edits the text.
import { Owner } from "../../../base/index.ts";
import { followOffset } from "../../../commons/index.ts";
import { SECRET_AUTOCOMPLETE } from "../../uikit/controls/secretAutocomplete.ts";
import { add, ICONS, keepFocusOnPress, text } from "./elements.ts";
import { MOBILE_PANE_CLASS } from "./mobileText.ts";

const CONTAINER_CLASS = "embed-encrypt-text-edit-container";
const EDITING_CLASS = "block-tool-editing";
/** After the editor's own scrolling to the caret, which knows nothing of the view. */
const REVEAL_DELAY_MS = 100;

/** Holds the block for this user. It closes by its disposal, by Escape, and when the focus goes elsewhere. */
export class BlockView extends Owner {
  readonly overlay: HTMLElement;

  constructor(block: HTMLElement) {
    super();
    const editor = window.Brindle.getEditor(block);
    const tools = window.Brindle.blockUtils.getBlockToolsContainer(block, true);
    const overlay = (this.overlay = add(tools, "div", "embed-encrypt-text-editor-mask"));
    overlay.tabIndex = -1;
    tools.classList.add(CONTAINER_CLASS);
    block.classList.add(EDITING_CLASS);
    editor.exclusiveBlock(block);
    this.own(() => {
      overlay.remove();
      tools.classList.remove(CONTAINER_CLASS);
      block.classList.remove(EDITING_CLASS);
      editor.unexclusiveBlock(block);
    });

    this.own(editor.later(() => overlay.scrollIntoView({ block: "nearest" }), REVEAL_DELAY_MS));
    // Has the editor tell when the block leaves the page.
    overlay.dataset.observeRemove = "";
    this.own(editor.addEventListener("elementRemove", (anchor) => anchor === overlay && this.dispose()));
    // Only later is the focus in its new place. A look into another window leaves it here.
    overlay.addEventListener("focusout", () =>
      editor.later(() => overlay.contains(document.activeElement) || this.dispose()),
    );
    overlay.addEventListener("keydown", (event) => {
      if (event.key !== "Escape" || event.isComposing) return;
      event.stopPropagation();
      this.dispose();
      editor.rootContainer().focus({ preventScroll: true });
      editor.selectBlock(block, 1);
    });
  }

  /** Call when the text has been changed elsewhere: with the next key the old one would be stored again. */
  showText(_text: string): void {}
}

/** `tryPassword` answers whether it fitted. */
export function showUnlockView(
  block: HTMLElement,
  hint: string | undefined,
  tryPassword: (password: string) => boolean,
) {
  const view = new BlockView(block);
  view.overlay.classList.add("editor-encrypt-text-unlocking");
  const content = add(view.overlay, "div", "editor-encrypt-text-unlocking-content");
  add(content, "div", "editor-encrypt-text-icon-container", "", ICONS.locked);
  const form = add(content, "div", "editor-encrypt-text-input-form");
  const inputPart = add(form, "div", "editor-encrypt-text-input-container");
  const frame = add(inputPart, "div", "editor-input-container editor-clear-input-container");
  const field = add(frame, "input", "encrypt-text-edit-input editor-clear-input");
  const clear = add(frame, "button", "encrypt-text-edit-button editor-clear-input-button", "", ICONS.close);
  const notice = add(inputPart, "div", "editor-encrypt-text-password-notify");
  const buttonClasses =
    "editor-button editor-popover-button encrypt-text-edit-button editor-encrypt-text-password-button";
  const unlock = add(form, "button", buttonClasses, text("unLock"));
  const label = text("inputPlaceholder");
  Object.assign(field, { type: "password", autocomplete: SECRET_AUTOCOMPLETE, placeholder: label, ariaLabel: label });
  Object.assign(clear, { tabIndex: -1, ariaLabel: window.Brindle.t("common.cancel") });
  notice.role = "status";

  const reset = () => {
    unlock.disabled = clear.hidden = !field.value;
    notice.classList.remove("error-info");
    notice.textContent = hint ? text("prompt", { prompt: hint }) : "";
  };
  const submit = () => {
    if (!field.value || tryPassword(field.value)) return;
    notice.classList.add("error-info");
    notice.textContent = text("passwordError");
    field.select();
  };
  for (const button of [clear, unlock]) keepFocusOnPress(button);
  field.addEventListener("input", reset);
  unlock.addEventListener("click", submit);
  clear.addEventListener("click", () => {
    field.value = "";
    reset();
  });
  view.overlay.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    submit();
  });
  reset();
  field.focus();
  return view;
}

/** `onChange` gets the whole text after every input, and has to store it. `isDeletion`: it was a backward one. */
export function showEditView(
  block: HTMLElement,
  initial: string,
  onChange: (area: HTMLTextAreaElement, isDeletion: boolean) => void,
) {
  const view = new BlockView(block);
  const container = add(
    view.overlay,
    "div",
    "embed-encrypt-text-edit-textarea-container editor-encrypt-text-plaintext-container",
  );
  container.classList.toggle(MOBILE_PANE_CLASS, window.Brindle.getEditor(block).options.isMobile);
  const area = add(container, "textarea", "editor-encrypt-text-plaintext embed-encrypt-text-edit-textarea");
  Object.assign(area, { value: initial, spellcheck: false, autocomplete: "off" });
  Object.assign(area, { placeholder: text("plainTextPlaceholder"), ariaLabel: text("encryptText") });
  area.addEventListener("input", (event) => {
    const { isComposing, inputType } = event as InputEvent;
    if (!isComposing) onChange(area, inputType === "deleteContentBackward");
  });
  area.addEventListener("compositionend", () => onChange(area, false));
  view.showText = (text) => {
    const places = [area.selectionStart, area.selectionEnd].map((offset) => followOffset(area.value, text, offset));
    area.value = text;
    area.setSelectionRange(places[0] ?? 0, places[1] ?? 0);
  };
  area.focus();
  area.setSelectionRange(initial.length, initial.length);
  area.scrollTop = area.scrollHeight;
  return view;
}
