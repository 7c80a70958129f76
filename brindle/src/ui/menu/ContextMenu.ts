import { getContextMenuData } from "../../blocks/contextMenuData.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { ContextMenu as ContextMenuBase } from "../../interface/widgets.ts";
import { isSafari } from "../../utils/browser.ts";
import { clientType } from "../../utils/client.ts";
import { getEventElement } from "../listen.ts";
import { Menu } from "./Menu.ts";
import { isAskedByKey } from "./workByKeys.ts";

function keepSelection(press: MouseEvent): void {
  press.preventDefault();
}

/** A key is meant for what is selected. Its event names only the note, or what holds one that is read. */
function findSelected(editor: Editor, event: MouseEvent): Element | null {
  const root = editor.rootContainer();
  const target = getEventElement(event);
  const picture = root.querySelector(".editor-image-selected img");
  return picture ?? (root.contains(target) ? target : (editor.getSelectionDetail().startBlock ?? root));
}

/** The menu of the right mouse button, and of the keys that stand for it. */
export class ContextMenu extends ContextMenuBase {
  private readonly menu = new Menu();
  private editor: Editor | null = null;

  /** False when the caller may go on with the event. */
  handleContextMenu(event: MouseEvent, editor: Editor): boolean {
    if (clientType.isAndroid) return true;
    cancelEvent(event);
    if (editor.options.disableContextMenu || editor.options.isMobile) return false;
    this.editor = editor;
    if (this.isVisible()) return true;

    const target = isAskedByKey(event) ? findSelected(editor, event) : getEventElement(event);
    if (!target?.closest(`.${EDITOR_CLASS.ROOT_CONTAINER}`) || target.closest(`.${EDITOR_CLASS.BLOCK_MENU_BUTTON}`))
      return false;
    if (target instanceof HTMLImageElement && !editor.isReadOnly()) target.click();
    const items = getContextMenuData(editor, target);
    if (items.length > 0) this.show(event, items);
    return items.length > 0;
  }

  show(event: MouseEvent, items: CommandItem[]): void {
    const { editor } = this;
    if (!editor) return;
    editor.textToolbar.hide(true);
    editor.editableToolbar.hide(true);
    editor.blockMenuButton?.hide();
    this.menu.createContextMenu(event, editor.rootContainer(), items);
    if (isSafari()) this.menu.popover.box()?.addEventListener("mousedown", keepSelection);
  }

  hide(force?: boolean): void {
    this.menu.hide(force);
  }

  override isVisible(): boolean {
    return this.menu.isVisible();
  }

  destroy(): void {
    this.menu.destroy();
    this.editor = null;
  }
}
