import { ContextMenu as ContextMenuBase } from "../interface/widgets.ts";

/** The menu of the right mouse button. It has no view yet, so it never shows and takes no event. */
export class ContextMenu extends ContextMenuBase {
  handleContextMenu(): boolean {
    return false;
  }

  hide(): void {}

  destroy(): void {}
}
