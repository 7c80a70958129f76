import { type Disposer, Emitter, Owner } from "../../../base/index.ts";
import { assert } from "../../../commons/index.ts";
import { cancelEvent } from "../blocks/keyboard/cancelEvent.ts";
import { isEscape, isModifierKey } from "../blocks/keyboard/keyboardTypes.ts";
import type { Editor } from "../editor/Editor.ts";
import { triggerElementRemoveEvent } from "../editor/elementsRemoveListener.ts";
import { findEditor } from "../editor/registry.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { toError } from "../interface/errors.ts";
import { Popover as PopoverBase } from "../interface/widgets.ts";
import { fixContainerForFullscreen } from "../utils/dom.ts";
import { getEventElement, listen } from "./listen.ts";
import { isInMask, scrollMenuByWheel, showMask } from "./popoverMask.ts";
import type { PopoverOptions } from "./PopoverOptions.ts";
import { closeWithEditor, markPopoverForEditor, registerAtAnchor, unregisterFromAnchor } from "./popoverRegistry.ts";
import * as positioning from "./positioning.ts";
import type { Popup, PopupProps } from "./positioning.ts";

export type { PopoverOptions };
export type PopoverEvent = "show" | "hide";

export const HOVER_TRIGGER = "mousemove mouseenter focus";
const DEFAULT_Z_INDEX = 1800;
/** Long enough to cross a neighbouring item on the way into a sub menu. */
const LEAVE_CHILD_MS = 100;

function toProps(options: PopoverOptions): PopupProps {
  const { parentPopover, popoverTarget } = options;
  // A menu to the right of the pointer opens upwards at the window's foot.
  const isBeside = Boolean(options.placement?.startsWith("right"));
  const editor = findEditor(popoverTarget) ?? findEditor(options.commandTarget);
  return {
    content: options.content,
    allowHTML: true,
    theme: `editor-popover ${options.theme ?? ""}`.trim(),
    placement: options.placement ?? "top",
    trigger: options.trigger ?? (options.autoShow ? HOVER_TRIGGER : "manual"),
    interactive: Boolean(options.interactive),
    delay: options.delay ?? [parentPopover ? 50 : 200, 300],
    arrow: Boolean(options.arrow),
    // The library would also take a press on the anchor for one outside, and a sub menu would blink.
    hideOnClick: Boolean(options.hideOnClick && !parentPopover),
    zIndex: options.zIndex ?? (editor?.parentEditor ?? editor)?.options.zIndex?.popover ?? DEFAULT_Z_INDEX,
    maxWidth: options.maxWidth ?? 350,
    followCursor: options.followCursor ?? false,
    offset: options.offset ?? [0, 10],
    getReferenceClientRect: options.getReferenceClientRect ?? null,
    appendTo: () => fixContainerForFullscreen(parentPopover ?? document.body),
    popperOptions: positioning.getFlipOptions(options, options.fallbackPlacements, isBeside),
  };
}

/**
 * A box that floats at an anchor; menus, toolbars and small dialogs all show through it. One that is no child of another
 * becomes the page's command target when it shows. It closes when its anchor or its editor goes away.
 */
export class Popover extends PopoverBase {
  options: PopoverOptions | null = null;
  instance: Popup | null = null;
  removeEventKey = "";
  /** From the start of the closing animation to its end. */
  isHiding = false;
  /** Without force, a popover that is not hidable or has an open child stays. */
  hidable = true;
  forcedToHide = false;

  private readonly events = new Emitter<Record<PopoverEvent, [Popover]>>();
  /** Kept from the show on: by the end the command target may have left its editor. */
  private editor: Editor | null = null;
  /** Holds what lasts until the hiding begins. */
  private whileOpen = new Owner();
  /** Holds what lasts until the box has left the page. */
  private whileMounted = new Owner();
  private hideTimer: number | undefined;

  /** Shows the popover, or gives the one that shows new content and a new place. */
  create(options: PopoverOptions): void {
    assert(options.commandTarget && options.popoverTarget && options.content, "a popover needs targets and content");
    if (this.instance && this.options?.popoverTarget !== options.popoverTarget) this.destroy();
    this.closeChildren();
    this.options = options;
    const wasVisible = this.isVisible();
    if (this.instance) this.instance.setProps(toProps(options));
    else this.instance = this.createInstance(options);

    if (!wasVisible) {
      if (!options.autoShow) this.instance.show();
    } else if (!options.parentPopover && !this.takeCommandTarget(options)) this.hide(true);
  }

  hide(force = false): void {
    this.hidable = true;
    this.instance?.clearDelayTimeouts();
    if (!this.instance?.state.isVisible) return;
    this.forcedToHide = force;
    this.instance.hide();
  }

  /** Without the animation: "hide" has been emitted when it returns. */
  quickHide(): void {
    this.hide(true);
    if (this.isHiding) this.instance?.unmount();
  }

  /** Emits nothing. The next `create` starts afresh. */
  destroy(): void {
    const { instance } = this;
    if (!instance) return;
    this.hide(true);
    this.release();
    this.instance = null;
    instance.destroy();
  }

  isVisible(): boolean {
    return Boolean(this.instance?.popper.isConnected) && !this.isHiding;
  }

  box(): HTMLElement | null {
    return this.instance?.popper ?? null;
  }

  updatePosition(): void {
    if (this.isVisible()) void this.instance?.popperInstance?.update();
  }

  hasChild(): boolean {
    return this.instance !== null && this.isVisible() && positioning.hasNestedPopup(this.instance);
  }

  /** Whether the element is on an item of a popover other than the item that this one belongs to. */
  isInParentItemSibling(element: Element): boolean {
    if (!this.isVisible()) return true;
    if (this.holds(element)) return false;
    const item = element.closest(`.${EDITOR_CLASS.CLICKABLE_ITEM}`);
    if (!item || !positioning.closestPopupBox(item)) return false;
    return !item.classList.contains(EDITOR_CLASS.SUB_ITEMS_ACTIVE);
  }

  /** True when the pointer is over the popover or its mask. */
  handleMouseMove(event: MouseEvent): boolean {
    if (!this.isVisible()) return false;
    const element = getEventElement(event);
    return Boolean((this.options?.showMask && isInMask(element)) || this.box()?.contains(element));
  }

  on(name: PopoverEvent, listener: (popover: Popover) => void): Disposer {
    return this.events.on(name, listener);
  }

  removeFromPopoverMap(): void {
    unregisterFromAnchor(this.instance?.reference, this.removeEventKey);
  }

  private holds(element: Element): boolean {
    return Boolean(this.instance?.popper.contains(element) || this.instance?.reference.contains(element));
  }

  private createInstance(options: PopoverOptions): Popup {
    const stay = (event: PointerEvent) => event.pointerType === "touch" && this.stayAfterTap();
    const instance = positioning.createPopup(options.popoverTarget, {
      ...toProps(options),
      animation: "scale",
      duration: positioning.TRANSITION_MS,
      interactiveBorder: 4,
      onShow: (popup) => (this.beforeShow(popup) ? undefined : false),
      // Not at the end of the animation: a dialog's keys must work from its first frame.
      onMount: () => this.events.emit("show", this),
      onUntrigger: (_, event) => this.handleUntrigger(event),
      onClickOutside: () => this.options?.hideOnClick && this.hide(true),
      onHide: (popup) => (this.beforeHide(popup) ? undefined : false),
      onHidden: (popup) => {
        if (popup !== this.instance) return;
        this.release();
        this.events.emit("hide", this);
      },
      onDestroy: listen(options.popoverTarget, "click", stay, { capture: true }),
    });
    instance.popper.addEventListener("contextmenu", (event) => event.preventDefault());
    return instance;
  }

  /** The browser then takes the pointer back to where the mouse rests, which would close what the tap has opened. */
  private stayAfterTap(): void {
    const { instance } = this;
    if (instance?.props.trigger !== HOVER_TRIGGER) return;
    instance.setProps({ trigger: "manual" });
    const followMouse = () => instance.setProps({ trigger: HOVER_TRIGGER });
    document.addEventListener("mousemove", followMouse, { once: true });
  }

  private takeCommandTarget({ commandTarget }: PopoverOptions): boolean {
    const editor = findEditor(commandTarget);
    if (!editor || editor.isDragging()) return false;
    try {
      editor.saveCommandTarget(commandTarget, this);
      return true;
    } catch (error) {
      console.warn(toError(error).message);
      return false;
    }
  }

  private beforeShow(popup: Popup): boolean {
    const { options } = this;
    const editor = options && findEditor(options.commandTarget);
    if (!editor) return false;
    const { popoverTarget: anchor, parentPopover } = options;
    if (!anchor.isConnected) return false;
    if (parentPopover ? positioning.isInHiddenPopup(anchor) : !this.takeCommandTarget(options)) return false;

    this.release();
    this.editor = editor;
    markPopoverForEditor(popup, editor);
    popup.popper.classList.toggle("reference-hidden", positioning.isConfined(options));
    this.removeEventKey = registerAtAnchor(anchor, this);
    this.whileMounted.own(closeWithEditor(editor, () => this.quickHide()));
    if (parentPopover) this.trackPointer(anchor);
    if (options.hideOnKey)
      this.whileOpen.own(listen(document, "keydown", (key) => this.hideOnKey(key), { capture: true }));
    if (options.showMask) {
      this.whileOpen.own(listen(popup.popper, "wheel", scrollMenuByWheel, { passive: false }));
      if (!parentPopover) this.whileOpen.own(showMask(options.maskTarget, () => this.hide(true)));
    }
    return true;
  }

  private hideOnKey(event: KeyboardEvent): void {
    if (isModifierKey(event.key)) return;
    if (isEscape(event)) cancelEvent(event);
    this.hide(true);
  }

  /** A child closes when the pointer has gone over to another item. */
  private trackPointer(item: HTMLElement): void {
    const cancel = () => {
      window.clearTimeout(this.hideTimer);
      this.hideTimer = undefined;
    };
    const follow = (event: MouseEvent) => {
      const element = getEventElement(event);
      if (!element) return;
      if (this.holds(element)) cancel();
      else if (this.isInParentItemSibling(element))
        this.hideTimer ??= window.setTimeout(() => this.hide(true), LEAVE_CHILD_MS);
    };
    item.classList.add(EDITOR_CLASS.SUB_ITEMS_ACTIVE);
    this.whileOpen.own(() => item.classList.remove(EDITOR_CLASS.SUB_ITEMS_ACTIVE));
    this.whileOpen.own(listen(document.body, "mousemove", follow));
    this.whileOpen.own(cancel);
  }

  private handleUntrigger(event: Event): void {
    this.hidable = true;
    if (this.options?.autoHide || !(event instanceof MouseEvent)) return;
    const entered = event.relatedTarget ?? event.target;
    if (!(entered instanceof Element)) return;
    if (this.options?.parentPopover) this.hidable = this.isInParentItemSibling(entered);
    else if (event.type === "click") this.hidable = !this.instance?.reference.contains(entered);
  }

  private beforeHide(popup: Popup): boolean {
    if (!this.forcedToHide && (!this.hidable || this.hasChild())) return false;
    this.forcedToHide = false;
    this.isHiding = true;
    this.whileOpen.dispose();
    this.closeChildren();
    this.returnFocus(popup);
    const fallback = window.setTimeout(() => popup.unmount(), positioning.HIDDEN_FALLBACK_MS);
    this.whileMounted.own(() => window.clearTimeout(fallback));
    return true;
  }

  /** A press on a menu row takes the focus but leaves the selection, which would then take no keys. */
  private returnFocus(popup: Popup): void {
    const { editor } = this;
    if (!popup.popper.contains(document.activeElement) || !editor?.isInEditor(getSelection()?.focusNode)) return;
    editor.rootContainer().focus({ preventScroll: true });
  }

  /** Sub menus and tooltips are anchored inside the box. */
  private closeChildren(): void {
    const { editor, instance } = this;
    if (editor && instance) triggerElementRemoveEvent(instance.popper, (editor.parentEditor ?? editor).events);
  }

  private release(): void {
    this.whileOpen.dispose();
    this.whileMounted.dispose();
    this.whileOpen = new Owner();
    this.whileMounted = new Owner();
    this.removeFromPopoverMap();
    this.isHiding = false;
    this.editor = null;
  }
}
