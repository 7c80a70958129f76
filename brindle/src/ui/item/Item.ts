import { Owner } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { listen } from "../listen.ts";

/** Runs in place of an item's own `onClick`. */
export type ClickOverride = NonNullable<CommandItem["onClick"]>;

export function isSeparator(item: CommandItem): boolean {
  return item.text === "-";
}

/** A record's ready element is used again by the next menu, and must not answer for the earlier one too. */
const itemsByElement = new WeakMap<Element, Item>();

export function findItem(element: Element): Item | undefined {
  return itemsByElement.get(element);
}

/** A command record on the page, as a button or a menu row. It answers to the pointer only. */
export abstract class Item {
  disabled = false;
  protected readonly listeners = new Owner();

  protected constructor(
    readonly commandTarget: HTMLElement,
    readonly item: CommandItem,
    readonly element: HTMLElement,
    onClick?: ClickOverride | null,
  ) {
    findItem(element)?.listeners.dispose();
    itemsByElement.set(element, this);
    if (item.element) element.classList.add(EDITOR_CLASS.CLICKABLE_ITEM);
    this.setDisabled(Boolean(item.disabled));
    if (isSeparator(item)) return;

    const enter = () => element.classList.add(EDITOR_CLASS.HOVER);
    const leave = () => element.classList.remove(EDITOR_CLASS.HOVER);
    const press = () => this.disabled || enter();
    this.listeners.own(listen(element, "mouseenter", enter));
    this.listeners.own(listen(element, "mouseleave", leave));
    this.listeners.own(listen(element, "mousedown", press));
    this.listeners.own(listen(element, "touchstart", press, { passive: true }));
    this.listeners.own(listen(element, "touchend", leave));
    const run = item.onClick && (onClick ?? item.onClick);
    if (run) this.listeners.own(listen(element, "click", (event) => this.disabled || run(event, item)));
  }

  setDisabled(disabled: boolean): void {
    this.disabled = disabled;
    this.element.classList.toggle(EDITOR_CLASS.DISABLED, disabled);
    this.element.ariaDisabled = disabled ? "true" : null;
  }

  updateStatus(editor: Editor, status: CommandStatus): void {
    this.item.updateStatus?.(editor, this.item, status);
  }

  destroy(): void {
    this.listeners.dispose();
    this.element.remove();
  }
}
