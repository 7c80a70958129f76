import { shortcutToDisplayText } from "../../blocks/keyboard/shortcutToDisplayText.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";
import { type ClickOverride, isSeparator, Item } from "./Item.ts";

function createRow(item: CommandItem): HTMLElement {
  const row = createElement("div", ["menu-item"]);
  if (isSeparator(item)) {
    row.classList.add(EDITOR_CLASS.MENU_SPLIT);
    row.role = "separator";
    return row;
  }
  if (item.groupHeader) row.classList.add("menu-group-title");
  else row.role = "menuitem";
  if (!item.disabled && (item.subItems || item.onClick)) row.classList.add(EDITOR_CLASS.CLICKABLE_ITEM);

  if (item.icon) createElement("span", ["menu-icon"], row).innerHTML = item.icon;
  createElement("span", ["menu-text"], row, item.text);
  if (item.subItems) {
    row.classList.add("menu-parent");
    createElement("span", ["menu-sub-arrow"], row).innerHTML = Icons.arrowRightIcon;
  } else if (item.checked) {
    createElement("span", ["menu-checked-icon"], row).innerHTML = Icons.checkIcon;
  } else {
    createElement("span", ["menu-shortcut"], row, shortcutToDisplayText(item.shortCut));
  }
  return row;
}

/** A row of a menu. */
export class MenuItem extends Item {
  constructor(commandTarget: HTMLElement, item: CommandItem, onClick?: ClickOverride | null) {
    super(commandTarget, item, item.element ?? createRow(item), onClick);
  }
}
