import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement, removeClassByReg } from "../../utils/dom.ts";
import { listen } from "../listen.ts";
import { setTooltip } from "../tooltipAttributes.ts";
import { type ClickOverride, isSeparator, Item } from "./Item.ts";

export interface StatusReceiver {
  updateStatus(editor: Editor, status: CommandStatus): void;
}

function showColor(element: HTMLElement, color: string | undefined, group: RegExp): void {
  removeClassByReg(element, group);
  if (color) element.classList.add(color === "transparent" ? "editor-color-transparent" : color);
}

function showState(element: HTMLElement, item: CommandItem): void {
  element.classList.toggle(EDITOR_CLASS.ACTIVE, Boolean(item.checked));
  if (item.checked !== undefined) element.ariaPressed = String(item.checked);
  showColor(element, item.color, /^style-color-/i);
  showColor(element, item.bgColor, /^style-bg-color-/i);
}

function createButtonElement(item: CommandItem): HTMLElement {
  const extra = item.className?.split(" ").filter(Boolean) ?? [];
  if (isSeparator(item)) return createElement("div", [EDITOR_CLASS.BUTTON_SPLIT, ...extra]);

  const { icon, text = "" } = item;
  const kind = item.onClick ? EDITOR_CLASS.CLICKABLE_ITEM : "no-click";
  const button = createElement("div", ["toolbar-button", kind, ...extra]);
  button.role = "button";
  showState(button, item);
  if (!icon) {
    button.textContent = text;
  } else if (item.showIconAndText) {
    createElement("span", ["editor-button-icon"], button).innerHTML = icon;
    createElement("span", ["editor-button-text"], button, text);
  } else {
    button.classList.add("icon-button");
    button.innerHTML = icon;
    button.ariaLabel = text || item.label || null;
    setTooltip(button, text, item.infoText);
  }
  return button;
}

/** A button of a toolbar. Pressing it leaves focus and selection where they are. */
export class ButtonItem extends Item {
  subToolbar: StatusReceiver | null = null;

  constructor(commandTarget: HTMLElement, item: CommandItem, onClick?: ClickOverride | null) {
    super(commandTarget, item, item.element ?? createButtonElement(item), onClick);
    this.listeners.own(listen(this.element, "mousedown", (event) => event.preventDefault()));
  }

  override updateStatus(editor: Editor, status: CommandStatus): void {
    this.subToolbar?.updateStatus(editor, status);
    if (!this.item.updateStatus) return;
    super.updateStatus(editor, status);
    showState(this.element, this.item);
    this.setDisabled(Boolean(this.item.disabled));
  }
}
