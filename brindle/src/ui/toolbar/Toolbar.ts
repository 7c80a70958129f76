import { minBy } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { findEditor, getEditor } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import type { ClickOverride } from "../item/Item.ts";
import { createButtonContainer, updateStatus } from "../item/ItemContainer.ts";
import type { PopoverOptions } from "../Popover.ts";
import { PopoverWidget } from "../PopoverWidget.ts";

interface ToolbarOptions extends Pick<PopoverOptions, "placement" | "offset"> {
  /** A click on a button hides the toolbar. */
  hideOnClicking?: boolean;
}

/** Of an anchor that wraps over several lines, the line that the pointer is nearest to now. */
function followNearestLine(anchor: HTMLElement): () => DOMRect {
  const { x, y } = getEditor(anchor).mousePosition();
  const distance = ([, line]: [number, DOMRect]) =>
    Math.hypot(line.x + line.width / 2 - x, line.y + line.height / 2 - y);
  let index: number | undefined;
  // Measured only when the bar is placed, so that one layout serves the anchor and the bar.
  return () => {
    const lines = [...anchor.getClientRects()];
    index ??= minBy([...lines.entries()].toReversed(), distance)?.[0];
    return lines[index ?? 0] ?? anchor.getBoundingClientRect();
  };
}

/** A row of buttons in a popover. */
export class Toolbar extends PopoverWidget {
  itemContainer: HTMLElement | null = null;

  createSubToolbar(
    commandTarget: HTMLElement,
    anchor: HTMLElement,
    parent: HTMLElement,
    items: CommandItem[],
    { hideOnClicking, offset = [0, 12], ...options }: ToolbarOptions & Pick<PopoverOptions, "autoHide" | "arrow"> = {},
  ): void {
    this.create(items, hideOnClicking, {
      ...options,
      commandTarget,
      popoverTarget: anchor,
      parentPopover: parent,
      autoShow: true,
      hideOnClick: true,
      fallbackPlacements: ["top", "bottom", "right"],
      offset,
      theme: "popover-sub-toolbar",
    });
  }

  /** Shows while the pointer is on the anchor. */
  createAutoHideToolbar(commandTarget: HTMLElement, anchor: HTMLElement, items: CommandItem[]): void {
    this.create(items, true, { commandTarget, popoverTarget: anchor, autoShow: true });
  }

  /** Shows at once, until its owner hides it. */
  createManualHideToolbar(
    commandTarget: HTMLElement,
    anchor: HTMLElement,
    items: CommandItem[],
    { hideOnClicking, popoverOptions, ...options }: ToolbarOptions & { popoverOptions?: Partial<PopoverOptions> } = {},
  ): void {
    this.create(items, hideOnClicking, {
      ...options,
      commandTarget,
      popoverTarget: anchor,
      getReferenceClientRect: followNearestLine(anchor),
      ...popoverOptions,
    });
  }

  updateStatus(editor: Editor, status: CommandStatus): void {
    if (this.itemContainer) updateStatus(editor, this.itemContainer, status);
  }

  private create(items: CommandItem[], hideOnClicking = false, options: Omit<PopoverOptions, "content">): void {
    const hideAndRun: ClickOverride = (event, item) => {
      this.hide(true);
      item.onClick?.(event, item);
    };
    const content = createButtonContainer(options.commandTarget, items, hideOnClicking ? hideAndRun : null);
    this.itemContainer = content;
    const overflow = findEditor(options.popoverTarget)?.options.popover;
    this.popover.create({ ...overflow, theme: "popover-toolbar", interactive: true, content, ...options });
  }
}
