// Lays command records out as a row of buttons or as a menu list.
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement } from "../../utils/dom.ts";
import type { Placement } from "../positioning.ts";
import { ButtonItem, type StatusReceiver } from "./ButtonItem.ts";
import { type ClickOverride, findItem, type Item } from "./Item.ts";
import { MenuItem } from "./MenuItem.ts";

interface SubPopupOptions {
  autoHide?: boolean;
  placement?: Placement;
  arrow?: boolean;
}

/** Makes the popup that shows an item's `subItems` when the pointer rests on it. */
type SubPopupFactory = (
  commandTarget: HTMLElement,
  anchor: HTMLElement,
  parent: HTMLElement,
  items: CommandItem[],
  options: SubPopupOptions,
) => StatusReceiver | null;

type SubPopupKind = NonNullable<CommandItem["subItemsType"]>;

// Menus and toolbars are made of containers and can hold each other, so they are handed in instead of imported.
const factories = new Map<SubPopupKind, SubPopupFactory>();

export function registerSubPopup(kind: SubPopupKind, factory: SubPopupFactory): void {
  factories.set(kind, factory);
}

function createSubPopup({ commandTarget, item, element }: Item, parent: HTMLElement, defaultKind: SubPopupKind) {
  if (!item.subItems?.length || item.disabled) return null;
  const create = factories.get(item.subItemsType ?? defaultKind);
  assert(create, "no such kind of sub popup");
  const data = (item.data ?? {}) as { autoHideSubItems?: boolean; placementSubItems?: Placement };
  return create(commandTarget, element, parent, item.subItems, {
    autoHide: data.autoHideSubItems,
    ...(defaultKind === "button" && { placement: data.placementSubItems ?? "bottom", arrow: item.subItemsArrow }),
  });
}

function place(item: Item, parent: HTMLElement): void {
  item.element.classList.add(EDITOR_CLASS.COMMAND_ITEM);
  parent.append(Object.assign(item.element, { item }));
}

export function createButtonContainer(
  commandTarget: HTMLElement,
  items: CommandItem[],
  onClick?: ClickOverride | null,
  classes?: string[] | null,
): HTMLElement {
  assert(items.length > 0, "no items");
  const bar = createElement("div", [EDITOR_CLASS.BUTTON_CONTAINER, ...(classes ?? [])]);
  const subPopups = createElement("div", [EDITOR_CLASS.SUB_ITEMS_CONTAINER], bar);
  for (const item of items) {
    const button = new ButtonItem(commandTarget, item, onClick);
    button.subToolbar = createSubPopup(button, subPopups, "button");
    place(button, bar);
  }
  return bar;
}

export function createMenuContainer(
  commandTarget: HTMLElement,
  items: CommandItem[],
  onClick?: ClickOverride | null,
): HTMLElement {
  assert(items.length > 0, "no items");
  const menu = createElement("div", [EDITOR_CLASS.MENU_CONTAINER]);
  const list = createElement("div", [EDITOR_CLASS.MENU_SCROLL_CONTAINER], menu);
  list.role = "menu";
  for (const item of items) {
    const row = new MenuItem(commandTarget, item, onClick);
    // Outside the list, which would clip it.
    createSubPopup(row, menu, "menu");
    place(row, list);
  }
  return menu;
}

/** Reaches the buttons of a bar, and through them their sub toolbars. */
export function updateStatus(editor: Editor, bar: HTMLElement, status: CommandStatus): void {
  for (const child of bar.children) findItem(child)?.updateStatus(editor, status);
}
