import type { Editor } from "../../../brindle/index.ts";
import { SECRET_AUTOCOMPLETE } from "../../uikit/controls/secretAutocomplete.ts";
import { add, ICONS, text } from "./elements.ts";

declare global {
  interface Window {
    /** Set by a host whose page reaches under the status bar of a phone. */
    safeAreaInset?: { top?: number };
  }
}

const SAFE_AREA_OFFSET_PX = 64;

export interface PasswordChoice {
  password: string;
  prompt: string;
  showPromptForAll: boolean;
}

function addField(parent: HTMLElement, type: string, labelKey: string, placeholderKey: string): HTMLInputElement {
  const row = add(parent, "label", "encrypt-text-password-row");
  add(row, "div", "dialog-input-description encrypt-text-password-label", text(labelKey));
  const field = add(row, "input", "encrypt-text-password-input editor-popover-input");
  const autocomplete = type === "password" ? SECRET_AUTOCOMPLETE : "off";
  return Object.assign(field, { type, autocomplete, spellcheck: false, placeholder: text(placeholderKey) });
}

/** Answers once the popover has gone: null when it was cancelled. */
export function showSetPasswordDialog(editor: Editor, block: HTMLElement): Promise<PasswordChoice | null> {
  const { PopoverDialog, blockUtils, t } = window.Brindle;
  const content = add(null, "div", "encrypt-text-password-container");
  const close = add(content, "button", "encrypt-text-set-password-close-btn", "", ICONS.close);
  close.ariaLabel = t("common.cancel");
  add(content, "div", "encrypt-text-password-title", text("titleSetPassword"));
  const password = addField(content, "password", "labelInputPassword", "setPasswordPlaceholder");
  const hint = addField(content, "text", "labelPrompt", "passwordPromptPlaceholder");
  const forAllLabel = add(content, "label", "encrypt-text-password-checkbox-label");
  const forAll = Object.assign(add(forAllLabel, "input", "encrypt-text-password-checkbox"), { type: "checkbox" });
  forAllLabel.append(text("labelShowPrompt"));
  add(content, "div", "encrypt-text-password-notify", text("passwordNotify"));
  const ok = add(
    content,
    "button",
    "editor-button editor-popover-button encrypt-text-password-ok-button",
    t("common.OK"),
  );
  ok.disabled = true;

  return new Promise((resolve) => {
    let choice: PasswordChoice | null = null;
    const anchor = add(blockUtils.getBlockToolsContainer(block, true), "div", "encrypt-text-mask-item");
    const dialog = new PopoverDialog(editor, {
      content,
      placementCenter: editor.options.isMobile,
      noListenScroll: true,
      popoverOptions: {
        commandTarget: block,
        popoverTarget: anchor,
        placement: "bottom",
        maxWidth: "none",
        offset: [0, window.safeAreaInset?.top ? SAFE_AREA_OFFSET_PX : 0],
      },
      onHidden() {
        anchor.remove();
        resolve(choice);
      },
    });
    const submit = () => {
      if (!password.value) return password.focus();
      choice = { password: password.value, prompt: hint.value, showPromptForAll: forAll.checked };
      dialog.hide(true);
    };
    close.addEventListener("click", () => dialog.hide(true));
    ok.addEventListener("click", submit);
    password.addEventListener("input", () => (ok.disabled = !password.value));
    content.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (event.target === password) hint.focus();
      else submit();
    });
    dialog.show();
    if (dialog.isVisible()) editor.later(() => password.focus());
    else resolve(null);
  });
}
