import { Owner } from "../../../../base/index.ts";
import { assert } from "../../../../commons/index.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { SelectionState } from "../../editor/SelectionState.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { Dialog as DialogBase } from "../../interface/widgets.ts";
import { createElement, getScrollContainer, getScrollContainerRect } from "../../utils/dom.ts";
import { getEventElement, listen } from "../listen.ts";
import { Popover, type PopoverOptions } from "../Popover.ts";
import type { DialogCallbacks } from "./Dialog.ts";
import { closeOnEscape, keepTabInside } from "./dialogKeys.ts";

const DEFAULT_Z_INDEX = 1805;

interface PopoverDialogOptions extends DialogCallbacks {
  content: HTMLElement;
  /** What a screen reader calls the dialog. */
  label?: string;
  /** Needs a `popoverTarget` unless the dialog is centred. */
  popoverOptions: Partial<PopoverOptions> & Pick<PopoverOptions, "commandTarget">;
  /** In the middle of the editor's scroll area, which stands still meanwhile. */
  placementCenter?: boolean;
  /** A centred dialog stays when that area scrolls all the same. */
  noListenScroll?: boolean;
  disableEscape?: boolean;
  /** The block handle's menu may open while the dialog shows. */
  allowsBlockMenu?: boolean;
  /** Closing leaves the selection as it is by then. */
  keepSelection?: boolean;
}

/** A small dialog at an element. Escape or a click outside closes it, and the editor's selection comes back. */
export class PopoverDialog extends DialogBase {
  readonly popover = new Popover();
  private readonly wrapper = createElement("div", [EDITOR_CLASS.POPOVER_DIALOG_CONTAINER]);
  private selectionState: SelectionState | null = null;
  private whileShown = new Owner();

  constructor(
    private readonly editor: Editor,
    private readonly options: PopoverDialogOptions,
  ) {
    super();
    Object.assign(this.wrapper, { role: "dialog", ariaLabel: options.label || null });
    this.wrapper.append(options.content);
    this.popover.on("show", () => options.onShown?.(options.data));
    this.popover.on("hide", () => this.handleHidden());
  }

  show(): void {
    if (this.isVisible()) return;
    // One that is still fading has its closing steps to finish.
    this.popover.quickHide();
    const { editor, options } = this;
    const scroller = options.placementCenter ? getScrollContainer(editor.rootElement) : null;
    const popoverTarget = scroller ?? options.popoverOptions.popoverTarget;
    assert(popoverTarget, "a popover dialog needs a popoverTarget");
    this.selectionState = editor.saveSelectionState();
    this.popover.create({
      ...editor.options.popover,
      content: this.wrapper,
      hideOnClick: true,
      trigger: "click",
      interactive: true,
      placement: "bottom-start",
      fallbackPlacements: ["top-start", "left", "right"],
      theme: "popover-menu",
      zIndex: editor.options.zIndex?.popoverDialog ?? DEFAULT_Z_INDEX,
      allowsBlockMenu: options.allowsBlockMenu,
      ...options.popoverOptions,
      ...(scroller && this.getCenteredOptions(scroller)),
      popoverTarget,
    });
    if (this.isVisible()) this.listenWhileShown(scroller);
    else this.popover.destroy();
  }

  /** With `force` it is gone, and the selection back, when this returns: the next key belongs to the note. */
  hide(force = false): void {
    if (force) this.popover.quickHide();
    else this.popover.hide();
  }

  isVisible(): boolean {
    return this.popover.isVisible();
  }

  restoreSelectionState(): void {
    if (this.selectionState) this.editor.restoreSelectionState(this.selectionState);
  }

  destroy(): void {
    this.whileShown.dispose();
    this.popover.destroy();
    this.wrapper.remove();
  }

  private getCenteredOptions(scroller: HTMLElement): Partial<PopoverOptions> {
    const getReferenceClientRect = () => {
      const { x, y, width, height } = getScrollContainerRect(scroller);
      const { offsetWidth, offsetHeight } = this.wrapper;
      return new DOMRect(x + (width - offsetWidth) / 2, y + (height - offsetHeight) / 2, 0, 0);
    };
    // Every click in the note is one on this anchor, and has to count as a click outside.
    return { getReferenceClientRect, offset: this.options.popoverOptions.offset ?? [0, 0], trigger: "manual" };
  }

  private listenWhileShown(scroller: HTMLElement | null): void {
    const listeners = (this.whileShown = new Owner());
    if (!this.options.disableEscape) listeners.own(closeOnEscape(document.body, () => this.hide(true)));
    listeners.own(keepTabInside(this.wrapper));
    // The popover has heard a press outside just before. Put back only after the fading, the selection would undo
    // that click and take the focus from whatever it hit.
    listeners.own(listen(document, "mousedown", () => this.isVisible() || this.hide(true), { capture: true }));
    // An error text makes the dialog taller, which must not push its buttons out of the window.
    const size = new ResizeObserver(() => this.popover.updatePosition());
    size.observe(this.wrapper);
    listeners.own(() => size.disconnect());
    if (!scroller) return;
    const holdStill = (event: WheelEvent) => this.wrapper.contains(getEventElement(event)) || cancelEvent(event);
    listeners.own(listen(scroller, "wheel", holdStill, { passive: false }));
    const scrolled = scroller === document.documentElement ? document : scroller;
    if (!this.options.noListenScroll) listeners.own(listen(scrolled, "scroll", () => this.hide(true)));
  }

  private handleHidden(): void {
    this.whileShown.dispose();
    // Left alive, it would open again at the next click on its anchor.
    this.popover.destroy();
    if (!this.options.keepSelection) this.restoreSelectionState();
    this.options.onHidden?.(this.options.data);
  }
}
