/*
 * Shows a small hint at an element after the pointer has rested on it, one at a time. A pointer
 * move finds the element and starts a wait; when that ends, the content is read and the popup is
 * opened and registered. Whatever the wait or the open popup needs is held by one owner, so that
 * `hide` can end either stage in the same way. While the popup is open, observers on the element
 * refresh its content or close it.
 */
import { Owner } from "../../../base/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { Tooltip as TooltipBase } from "../interface/widgets.ts";
import { createElement, fixContainerForFullscreen } from "../utils/dom.ts";
import { getIcon } from "../utils/icons.ts";
import { getEventElement, listen } from "./listen.ts";
import { isInEditorPopover, markPopoverForEditor, registerAtAnchor, unregisterFromAnchor } from "./popoverRegistry.ts";
import { createPopup, isInHiddenPopup, type Placement, type Popup, type PopupProps } from "./positioning.ts";

const SHOW_DELAY_MS = 150;
const DEFAULT_Z_INDEX = 1880;

interface TooltipOptions {
  /** Replaces what the element's attributes say. A string is plain text. */
  getContent?: (element: HTMLElement, customData: unknown) => HTMLElement | string;
}

/** Only the icon is markup: the texts may be titles of other people's notes. */
function readContent({ dataset }: HTMLElement): HTMLElement | string {
  const { tooltip = "", tooltipInfo, tooltipIcon = "" } = dataset;
  const icon = getIcon(tooltipIcon);
  // Without an icon or further info the bare text is enough. An empty one means that there is no
  // tooltip, and `open` then hides.
  if (!icon && !tooltipInfo) return tooltip;
  const container = createElement("div", ["editor-tooltip-container"]);
  if (icon) createElement("span", ["editor-tooltip-icon"], container).innerHTML = icon;
  const texts = createElement("span", ["editor-tooltip-text-container"], container);
  createElement("span", ["editor-tooltip-text"], texts, tooltip);
  if (tooltipInfo) createElement("span", ["editor-tooltip-info"], texts, tooltipInfo);
  return container;
}

/**
 * One side above zero is enough; an element that is not displayed measures 0 by 0.
 */
function hasSize(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  return width > 0 || height > 0;
}

/** Shows the hint of whichever element of class "editor-tooltip" the pointer rests on. It takes no command target. */
export class Tooltip extends TooltipBase {
  /**
   * Set from the start of the wait, while `instance` stays null until the popup opens.
   */
  private target: HTMLElement | null = null;
  private instance: Popup | null = null;
  private options: TooltipOptions = {};
  /**
   * Outlives `hide`; the next `show` replaces it.
   */
  private customData: unknown;
  /** Holds the wait before a tooltip, then the tooltip. */
  private current = new Owner();

  constructor(readonly editor: Editor) {
    super();
  }

  /** True when the pointer is on an element with a tooltip. Reads no layout. */
  handleMouseMove(event: MouseEvent, options: TooltipOptions = {}): boolean {
    const element = getEventElement(event);
    // Moves elsewhere leave an open tooltip alone here; the `mouseleave` listener from `show`
    // closes it.
    if (!element || !(this.editor.rootElement.contains(element) || isInEditorPopover(element, this.editor)))
      return false;
    const target = element.closest<HTMLElement>(`.${EDITOR_CLASS.TOOLTIP}`);
    // During the wait `isVisible` is false, so each move on the same element starts the delay
    // again. Once the tooltip is open, further moves there change nothing.
    if (!target) this.hide();
    else if (target !== this.target || !this.isVisible()) this.show(target, options);
    return target !== null;
  }

  /** After a delay, which each further call starts anew. */
  show(element: HTMLElement, options: TooltipOptions = {}, customData?: unknown): void {
    // Must come before the new target is set, as it clears `target` and ends the former wait or
    // popup.
    this.hide();
    this.target = element;
    this.options = options;
    this.customData = customData;
    this.current.own(this.editor.later(() => this.open(element), SHOW_DELAY_MS));
    // The pointer may leave for a place whose moves are not the editor's.
    this.current.own(listen(element, "mouseleave", () => this.hide()));
  }

  hide(): void {
    if (!this.target) return;
    this.current.dispose();
    this.current = new Owner();
    this.target = this.instance = null;
  }

  override destroy(): void {
    this.hide();
  }

  isVisible(): boolean {
    // The box can leave the page by other means than `hide`. The state is then cleared here, so
    // that the next move can show the tooltip again.
    if (this.instance && !this.instance.popper.isConnected) this.hide();
    return this.instance !== null;
  }

  updateContent(): void {
    // Empty content closes the tooltip rather than leaving an empty box.
    const content = this.getContent();
    if (content) this.instance?.setContent(content);
    else this.hide();
  }

  rootElement(): HTMLElement | undefined {
    return this.instance?.popper;
  }

  getCustomData(): unknown {
    return this.customData;
  }

  private getContent(): HTMLElement | string {
    if (!this.target) return "";
    // Only null or undefined falls back to the attributes; an empty string from `getContent`
    // counts as an answer and means no tooltip.
    return this.options.getContent?.(this.target, this.customData) ?? readContent(this.target);
  }

  private open(element: HTMLElement): void {
    const content = this.getContent();
    // Checked after the wait, since the element may have lost its text or its size meanwhile. It
    // also spares the pointer moves from measuring.
    if (!content || !hasSize(element) || isInHiddenPopup(element)) return this.hide();

    const popup = createPopup(element, { ...this.getProps(element), content });
    this.instance = popup;
    markPopoverForEditor(popup, this.editor);
    // Taking over the key of a button's open sub toolbar would leave that open for good.
    if (!element.classList.contains(EDITOR_CLASS.SUB_ITEMS_ACTIVE)) {
      const key = registerAtAnchor(element, this);
      this.current.own(() => unregisterFromAnchor(element, key));
    }
    // Any changed attribute of the element makes the content be read anew, so a button's new hint
    // appears while the tooltip is open.
    const attributes = new MutationObserver(() => this.updateContent());
    attributes.observe(element, { attributes: true });
    const size = new ResizeObserver(() => hasSize(element) || this.hide());
    size.observe(element);
    // Ties the observers to the popup's life: `hide` disposes the owner, which stops both and
    // removes the box.
    this.current.own(() => {
      attributes.disconnect();
      size.disconnect();
      popup.destroy();
    });
    popup.show();
  }

  private getProps({ dataset }: HTMLElement): PopupProps {
    const { options, parentEditor } = this.editor;
    // Keeps hundredths of a pixel: 10.456 becomes 10.46, and a missing offset becomes 0.
    const round = (value = 0) => Math.round(value * 100) / 100;
    const roundOffsets = ({ x, y }: { x?: number; y?: number }) => ({ x: round(x), y: round(y) });
    return {
      role: "tooltip",
      theme: "editor-tooltip",
      trigger: "manual",
      placement: (dataset.tooltipPlacement ?? "top") as Placement,
      maxWidth: Number(dataset.tooltipMaxwidth) || "none",
      animation: false,
      hideOnClick: false,
      zIndex: options.zIndex?.tooltip ?? DEFAULT_Z_INDEX,
      // The tooltip of a nested editor goes into the parent editor's element, others into the
      // body.
      appendTo: () => fixContainerForFullscreen(parentEditor?.editorElement ?? document.body),
      popperOptions: { modifiers: [{ name: "computeStyles", options: { roundOffsets } }] },
    };
  }
}
