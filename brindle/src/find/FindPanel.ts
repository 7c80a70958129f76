import { i18n } from "../locale/i18n.ts";
import { createButton, createElement, createIconButton } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";

export const MAX_FIND_LENGTH = 50;
const BUTTON_CLASS = "editor-find-dialog-button";
const ICON_BUTTON_CLASS = "editor-find-dialog-icon-button";

function createField(row: HTMLElement, label: string, placeholder: string) {
  createElement("div", ["editor-find-dialog-label"], row, label);
  const container = createElement("div", ["editor-find-dialog-input-container"], row);
  const field = createElement("input", ["editor-find-dialog-input"], container);
  Object.assign(field, { type: "text", placeholder, maxLength: MAX_FIND_LENGTH, ariaLabel: label, spellcheck: false });
  return { container, field };
}

function setShown(element: HTMLElement, shown: boolean): void {
  element.style.display = shown ? "" : "none";
}

/** The elements of the find dialog, and the states they can show. It knows nothing of searching. */
export class FindPanel {
  readonly root = createElement("div", ["editor-find-dialog"]);
  readonly findField: HTMLInputElement;
  readonly replaceField: HTMLInputElement;
  readonly buttons: Record<"prev" | "next" | "more" | "find" | "replace" | "replaceAll" | "close", HTMLButtonElement>;
  private readonly status: HTMLElement;
  private readonly counter: HTMLElement;
  private readonly replaceRows: HTMLElement[];

  constructor() {
    const texts = i18n.find;
    const content = createElement("div", ["editor-find-content"], this.root);
    const createRow = () => createElement("div", ["editor-find-dialog-row"], content);
    const [findRow, replaceRow, actionRow] = [createRow(), createRow(), createRow()];
    this.replaceRows = [replaceRow, actionRow];

    const { container, field } = createField(findRow, texts.findLabel, texts.findPlaceholder);
    this.findField = field;
    this.replaceField = createField(replaceRow, texts.replaceLabel, texts.replacePlaceholder).field;
    this.status = createElement("div", ["editor-find-dialog-status"], container);
    const prev = createIconButton(Icons.prevIcon, [ICON_BUTTON_CLASS], this.status);
    this.counter = createElement("div", ["editor-find-dialog-curr"], this.status, "0/0");
    this.counter.role = "status";
    createElement("div", ["editor-find-dialog-space"], actionRow);
    this.buttons = {
      prev,
      next: createIconButton(Icons.nextIcon, [ICON_BUTTON_CLASS], this.status),
      more: texts.moreButton
        ? createButton(texts.moreButton, [BUTTON_CLASS], findRow)
        : createIconButton(Icons.moreIcon, [`${ICON_BUTTON_CLASS}-border`], findRow),
      find: createButton(texts.findButton, [BUTTON_CLASS], actionRow),
      replace: createButton(texts.replaceButton, [BUTTON_CLASS], actionRow),
      replaceAll: createButton(texts.replaceAllButton, [BUTTON_CLASS], actionRow),
      close: createIconButton(Icons.closeIcon, [`${BUTTON_CLASS}-close`], this.root),
    };
    this.buttons.more.ariaLabel = texts.replaceButton;
    for (const name of ["prev", "next", "close"] as const) this.buttons[name].ariaLabel = texts[`${name}Button`];
  }

  showReplaceRows(shown: boolean): void {
    for (const row of this.replaceRows) setShown(row, shown);
    setShown(this.buttons.more, !shown);
  }

  showResult(result: { searched: boolean; index: number; count: number; readOnly: boolean }): void {
    const { index, count, readOnly } = result;
    const { find, replace, replaceAll } = this.buttons;
    const hadFocus = [find, replace, replaceAll].some((button) => button === document.activeElement);
    setShown(this.status, result.searched);
    this.counter.textContent = count > 0 ? `${index + 1}/${count}` : "0/0";
    find.disabled = count === 0;
    replace.disabled = replaceAll.disabled = count === 0 || readOnly;
    this.replaceField.disabled = readOnly;
    // A disabled button would keep the focus and swallow every key.
    if (hadFocus && count === 0) this.findField.focus({ preventScroll: true });
  }
}
