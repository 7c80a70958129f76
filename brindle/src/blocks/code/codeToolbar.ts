// The bar above the lines of a code block: language, wrapping, copying.
import { getLanguageNameByInput, LANGUAGES } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { setTooltip } from "../../ui/tooltipAttributes.ts";
import { copyText } from "../../utils/clipboard.ts";
import { createElement, createIconButton } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";
import * as storage from "../../utils/storage.ts";
import { getKeptField } from "../keptFields.ts";
import { getCode, toLanguage } from "./codeElement.ts";

const LAST_LANGUAGE_KEY = "editor-code-lang";
const SEPARATOR = "-";

export function getLastLanguage(): string {
  // A missing or non-string entry becomes "", which callers treat as no language.
  return toLanguage(storage.get(LAST_LANGUAGE_KEY));
}

export function setLastLanguage(language: string): void {
  storage.set(LAST_LANGUAGE_KEY, getLanguageNameByInput(language));
}

/** Only a list in use holds all languages: a note may have hundreds of code blocks. */
function fillSelect(select: HTMLSelectElement, chosen: string, all: boolean): void {
  // The short form makes its one option from the chosen name itself, so it can also show a name
  // that LANGUAGES lacks. Separators are disabled and cannot be picked.
  const options = (all ? LANGUAGES.map(({ name }) => name) : [chosen]).map((name) =>
    Object.assign(new Option(name, name), { disabled: name === SEPARATOR }),
  );
  select.replaceChildren(...options);
  select.value = chosen;
}

/** Shows the block's language and wrapping on its content element. */
export function showCodeFields(content: HTMLElement, { language, disableWrap }: BlockData): void {
  content.classList.toggle("editor-code-no-wrap", disableWrap === true);
  const select = content.querySelector("select");
  const name = getLanguageNameByInput(toLanguage(language));
  // More than one option means that the full list is in use, and it stays full. A new select has
  // none and gets the short form.
  if (select && select.value !== name) fillSelect(select, name, select.length > 1);
}

function storeFields(editor: Editor, block: HTMLElement, fields: Partial<BlockData>): void {
  // In a block that may not be written the controls remain, but change nothing.
  if (editor.isBlockWritable(block)) editor.updateBlockData(block, fields, { updateBlock: true, partial: true });
}

function createLanguageSelect(editor: Editor, block: HTMLElement): HTMLSelectElement {
  const select = createElement("select", ["editor-code-language"]);
  select.ariaLabel = t("blocks.code");
  const storedName = () => getLanguageNameByInput(toLanguage(getKeptField(block, "language")));
  const offerAll = () => {
    // A click calls this twice, on mousedown and then on focus. The second call finds the long
    // list and leaves it alone.
    if (select.length === 1 && editor.isBlockWritable(block)) fillSelect(select, storedName(), true);
  };
  // Whoever has pressed the list goes on writing after it, where letters would choose languages.
  let isPressed = false;
  // Does nothing for someone who reached the list by keyboard, who can go on choosing by letters.
  const leave = () => isPressed && editor.rootContainer().focus();
  select.addEventListener("mousedown", () => {
    isPressed = true;
    offerAll();
  });
  // Keys that type a character have names of length one, such as "a". "ArrowDown" or "Enter" still
  // work on the list.
  select.addEventListener("keydown", ({ key }) => key.length === 1 && leave());
  select.addEventListener("focus", offerAll);
  select.addEventListener("blur", () => {
    isPressed = false;
    fillSelect(select, storedName(), false);
  });
  select.addEventListener("change", () => {
    // The value is read before leave(), since moving the focus fires blur, which refills the
    // select. Reading the stored name back afterwards undoes the choice on the page if the block
    // refused it.
    storeFields(editor, block, { language: select.value });
    select.value = storedName();
    leave();
  });
  return select;
}

function createButton(icon: string, className: string, text: string, onClick: () => void): HTMLElement {
  const button = createIconButton(icon, [EDITOR_CLASS.TEXT_BUTTON, className]);
  button.ariaLabel = text;
  setTooltip(button, text);
  // The caret stays where it is.
  button.addEventListener("mousedown", (event) => event.preventDefault());
  button.addEventListener("click", onClick);
  return button;
}

async function copyCode(editor: Editor, block: HTMLElement): Promise<void> {
  const code = getCode(block);
  // Without the asynchronous clipboard the text is selected elsewhere to be copied.
  const selection = editor.hasFocus() ? editor.saveSelectionState() : null;
  // Not awaited yet: the selection is put back as soon as the call returns, not after a wait in
  // which the user may have moved the caret. The callback runs only once copying has succeeded; a
  // failure goes to the caller's catch.
  const copying = copyText(code);
  if (selection) editor.restoreSelectionState(selection);
  await copying;
  editor.callbacks.onCodeCopied?.(editor, code);
}

export function createCodeToolbar(editor: Editor, block: HTMLElement): HTMLElement {
  const bar = createElement("div", ["editor-code-config"]);
  bar.contentEditable = "false";
  // Anything but true counts as wrapping, so an unset field becomes true at the first click, then
  // false.
  const toggleWrap = () => storeFields(editor, block, { disableWrap: getKeptField(block, "disableWrap") !== true });
  const copy = () => void copyCode(editor, block).catch(console.error);
  bar.append(
    createLanguageSelect(editor, block),
    createElement("div", ["editor-code-config-spacer"]),
    createButton(Icons.wrapIcon, "editor-code-wrap-button", t("common.wordWrap"), toggleWrap),
    createButton(Icons.copyIcon, "editor-code-copy-button", t("common.copy"), copy),
  );
  // Keys and clicks on the controls are not meant for the text.
  for (const name of ["keydown", "mousedown", "click"]) {
    // The controls' own listeners have already run when an event bubbles up to the bar. Events on
    // the bar itself pass on to the editor.
    bar.addEventListener(name, (event) => event.target !== bar && event.stopPropagation());
  }
  return bar;
}
