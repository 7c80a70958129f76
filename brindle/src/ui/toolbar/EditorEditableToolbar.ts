import type { Disposer } from "../../../../base/index.ts";
import { assert } from "../../../../commons/index.ts";
import { getTextToolbarOptions } from "../../blocks/blockHooks.ts";
import { getParentBlock } from "../../blocks/container/navigation.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { EditableToolbar as EditableToolbarBase } from "../../interface/widgets.ts";
import { isMouseInPopoverTarget } from "../../utils/dom.ts";
import { getEventElement } from "../listen.ts";
import type { PopoverEvent } from "../Popover.ts";
import { Toolbar } from "./Toolbar.ts";

const DEFAULT_Z_INDEX = 1815;
/** The gap that the pointer crosses on its way into the bar. */
const MARGIN_PX = 10;

/** The bar under a link or box that the pointer is on. Its commands hide it themselves. */
export class EditorEditableToolbar extends EditableToolbarBase {
  private readonly toolbar = new Toolbar();
  private currentElement: HTMLElement | null = null;

  constructor(private readonly editor: Editor) {
    super();
    this.toolbar.on("hide", () => (this.currentElement = null));
  }

  handleMouseMove(event: MouseEvent): boolean {
    const { editor, currentElement } = this;
    if (editor.isReadOnly() || editor.options.isMobile) return false;
    const found = getEventElement(event)?.closest<HTMLElement>(`.${EDITOR_CLASS.QUICK_EDITABLE_ELEMENT}`);
    const element = found && editor.isInEditor(found) && !editor.isMouseDown() ? found : null;
    if (element === currentElement) return false;
    if (element) this.show(element);
    else if (!isMouseInPopoverTarget(event, currentElement, MARGIN_PX, MARGIN_PX)) this.hide();
    return false;
  }

  show(element: HTMLElement): void {
    const block = getParentBlock(element);
    assert(block, "the element is in no block");
    const items = getTextToolbarOptions(block, element);
    if (!items?.length) return this.hide();
    if (element === this.currentElement) return;
    const zIndex = this.editor.options.zIndex?.editableToolbar ?? DEFAULT_Z_INDEX;
    this.toolbar.createManualHideToolbar(element, element, items, {
      placement: "bottom",
      popoverOptions: { zIndex, maxWidth: 365 },
    });
    this.currentElement = element;
  }

  hide(): void {
    this.currentElement = null;
    this.toolbar.hide(true);
  }

  isVisible(): boolean {
    return this.toolbar.isVisible();
  }

  on(name: PopoverEvent, listener: () => void): Disposer {
    return this.toolbar.on(name, listener);
  }

  destroy(): void {
    this.currentElement = null;
    this.toolbar.destroy();
  }
}
