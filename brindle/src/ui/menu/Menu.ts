import { clamp } from "es-toolkit";
import { findEditor, hideCurrentPopover } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { createMenuContainer } from "../item/ItemContainer.ts";
import { HOVER_TRIGGER, type PopoverOptions } from "../Popover.ts";
import { PopoverWidget } from "../PopoverWidget.ts";
import { isAskedByKey, workByKeys } from "./workByKeys.ts";

const DEFAULT_Z_INDEX = 1850;

type AutoHideMenuOptions = Pick<PopoverOptions, "autoHide" | "autoShow" | "trigger" | "showMask">;

function getZIndex(target: HTMLElement): number {
  return findEditor(target)?.options.zIndex?.menu ?? DEFAULT_Z_INDEX;
}

/** A list of commands in a popover. A click closes the whole tree of menus before its command runs. */
export class Menu extends PopoverWidget {
  createSubMenu(
    commandTarget: HTMLElement,
    anchor: HTMLElement,
    parent: HTMLElement,
    items: CommandItem[],
    { autoHide }: { autoHide?: boolean } = {},
  ): void {
    this.create(items, {
      commandTarget,
      popoverTarget: anchor,
      parentPopover: parent,
      autoShow: true,
      autoHide,
      hideOnClick: true,
      showMask: true,
      theme: "popover-sub-menu",
      placement: "right",
      offset: [0, 0],
    });
  }

  /** By default it drops from the anchor while the pointer is on either. */
  createAutoHideMenu(
    commandTarget: HTMLElement,
    anchor: HTMLElement,
    maskTarget: HTMLElement | null,
    items: CommandItem[],
    { autoHide = true, autoShow = true, trigger = HOVER_TRIGGER, showMask = true }: AutoHideMenuOptions = {},
  ): void {
    this.create(items, {
      commandTarget,
      popoverTarget: anchor,
      maskTarget,
      autoShow,
      autoHide,
      trigger,
      showMask,
      theme: "popover-menu",
      placement: "bottom-start",
      fallbackPlacements: ["top-start", "left", "right"],
      maxWidth: 230,
      zIndex: getZIndex(commandTarget),
    });
  }

  createContextMenu(event: MouseEvent, rootContainer: HTMLElement, items: CommandItem[]): void {
    // A key's menu belongs to the caret, which may have been scrolled away.
    const [x, y] = [clamp(event.clientX, 0, innerWidth), clamp(event.clientY, 0, innerHeight)];
    const byKeys = isAskedByKey(event);
    const content = this.create(items, {
      commandTarget: rootContainer,
      popoverTarget: rootContainer,
      hideOnClick: true,
      showMask: true,
      theme: "editor-context-menu",
      placement: "right-start",
      offset: [0, 5],
      zIndex: getZIndex(rootContainer),
      getReferenceClientRect: () => new DOMRect(x, y, 0, 0),
      hideOnKey: !byKeys,
    });
    if (byKeys) workByKeys(content, () => this.hide(true));
  }

  private create(items: CommandItem[], options: Omit<PopoverOptions, "content">): HTMLElement {
    const content = createMenuContainer(options.commandTarget, items, (event, item) => {
      hideCurrentPopover();
      this.hide(true);
      item.onClick?.(event, item);
    });
    const overflow = findEditor(options.popoverTarget)?.options.popover;
    const hideOnKey = !options.parentPopover;
    this.popover.create({ hideOnKey, ...overflow, ...options, content, interactive: true });
    return content;
  }
}
