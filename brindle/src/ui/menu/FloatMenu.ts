import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { FloatMenu as FloatMenuBase, type FloatMenuOptions } from "../../interface/widgets.ts";
import { listen } from "../listen.ts";
import { Menu } from "./Menu.ts";

/** A menu that a block opens at one of its elements, for one interaction. */
export class FloatMenu extends FloatMenuBase {
  private current: { menu: Menu; stopListening: () => void } | null = null;

  show(
    _editor: Editor,
    block: HTMLElement,
    anchor: HTMLElement,
    items: CommandItem[],
    { onHidden, ...options }: FloatMenuOptions = {},
  ): void {
    this.current?.menu.quickHide();
    this.destroy();
    const menu = new Menu();
    // The pointer may never have been on the anchor, and then never leaves it.
    const closeOnPress = (event: MouseEvent) => menu.handleMouseMove(event) || menu.hide(true);
    this.current = { menu, stopListening: listen(document, "mousedown", closeOnPress, { capture: true }) };
    const finish = () => {
      this.destroy();
      onHidden?.();
    };
    menu.on("hide", finish);
    menu.createAutoHideMenu(block, anchor, null, items, { autoShow: false, ...options });
    if (!options.autoShow && !menu.isVisible()) finish();
  }

  destroy(): void {
    const { current } = this;
    this.current = null;
    current?.stopListening();
    current?.menu.destroy();
  }
}
