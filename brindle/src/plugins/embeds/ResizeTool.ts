import { findBlockTool, getBlockToolsContainer } from "../../blocks/blockElement.ts";
import { getEditor } from "../../editor/registry.ts";
import { fixContainerForFullscreen, getElementByClass, hasClass } from "../../utils/dom.ts";

type Side = "top" | "right" | "bottom" | "left";

export interface ResizeOptions {
  resizeWidth?: boolean;
  resizeHeight?: boolean;
  /** These sides get a bar that changes nothing. */
  ignore?: Partial<Record<Side, boolean>>;
}

/** Gets only the dimensions that the dragged handle changes, without any limit applied. */
export type ResizeCallback = (size: { width?: number; height?: number }, phase: "resizing" | "end") => void;

interface Drag {
  /** The sides that the handle moves. */
  sides: Side[];
  startEvent: MouseEvent;
  initSize: { width: number; height: number };
  blockRect: DOMRect;
  hasMoved: boolean;
  listening: AbortController;
}

const MOVING_CLASS = "moving";
const SIDES: Side[] = ["top", "bottom", "left", "right"];
const CORNERS: Side[][] = [
  ["top", "left"],
  ["top", "right"],
  ["bottom", "left"],
  ["bottom", "right"],
];

/** Bars and knobs around an element of an embed. It only reports the size that a drag asks for; the embed applies it. */
export class ResizeTool {
  static readonly ROOT = "embed-resize-tool";
  static readonly SLIDER_TOP = "resize-slider-top";
  static readonly SLIDER_BOTTOM = "resize-slider-bottom";
  static readonly SLIDER_LEFT = "resize-slider-left";
  static readonly SLIDER_RIGHT = "resize-slider-right";
  static readonly SLIDER_TOP_READONLY = "resize-slider-top-readonly";
  static readonly SLIDER_BOTTOM_READONLY = "resize-slider-bottom-readonly";
  static readonly SLIDER_LEFT_READONLY = "resize-slider-left-readonly";
  static readonly SLIDER_RIGHT_READONLY = "resize-slider-right-readonly";
  static readonly SLIDER_TOP_LEFT = "resize-slider-top-left";
  static readonly SLIDER_TOP_RIGHT = "resize-slider-top-right";
  static readonly SLIDER_BOTTOM_LEFT = "resize-slider-bottom-left";
  static readonly SLIDER_BOTTOM_RIGHT = "resize-slider-bottom-right";

  resizeBlock: HTMLElement | null = null;
  resizeElement: HTMLElement | null = null;
  /** Whether the tool is shown. */
  onShow = false;
  private handleResizeCb: ResizeCallback | null = null;
  private drag: Drag | null = null;
  /** A hide was asked for during the drag. */
  private isHide = false;
  private zoom = 1;

  constructor(readonly resizeOptions: ResizeOptions = { resizeWidth: true, resizeHeight: true }) {}

  show(block: HTMLElement, element: HTMLElement, callback: ResizeCallback): void {
    // A drag that strays over another block goes on resizing its own.
    if (this.drag && block !== this.resizeBlock) return;
    this.resizeBlock = block;
    this.resizeElement = element;
    this.handleResizeCb = callback;
    this.updateBody();
    this.updateResizeTool(block, element);
    this.isHide = false;
    this.onShow = true;
  }

  hide(block: HTMLElement): void {
    const isCurrent = block === this.resizeBlock;
    if (isCurrent) {
      this.onShow = false;
      this.isHide = this.drag !== null;
      if (this.isHide) return;
      this.resizeBlock = this.resizeElement = this.handleResizeCb = null;
    }
    findBlockTool(block, ResizeTool.ROOT)?.remove();
  }

  getResizeTool(block: HTMLElement): HTMLElement {
    return getElementByClass(getBlockToolsContainer(block, true), ResizeTool.ROOT);
  }

  /** Places the handles anew. Call it when the element has changed size. */
  updateResizeTool(block: HTMLElement, element: HTMLElement): void {
    const root = this.getResizeTool(block);
    const rect = element.getBoundingClientRect();
    const origin = block.getBoundingClientRect();
    const place = (sides: Side[], writable: boolean) => {
      const name = `resize-slider-${sides.join("-")}${writable ? "" : "-readonly"}`;
      const mousedown = (event: Event) => this.startDrag(event as MouseEvent, writable ? sides : []);
      const { style } = getElementByClass(root, name, "div", { mousedown });
      style.left = `${(sides.includes("right") ? rect.right : rect.left) - origin.left}px`;
      style.top = `${(sides.includes("bottom") ? rect.bottom : rect.top) - origin.top}px`;
      return style;
    };

    const { resizeWidth = false, resizeHeight = false, ignore } = this.resizeOptions;
    for (const side of SIDES) {
      if (side === "top" || side === "bottom") place([side], resizeHeight && !ignore?.[side]).width = `${rect.width}px`;
      else place([side], resizeWidth && !ignore?.[side]).height = `${rect.height}px`;
    }
    if (resizeWidth && resizeHeight) for (const corner of CORNERS) place(corner, true);
  }

  updateBody(): void {
    this.zoom = Number(getComputedStyle(fixContainerForFullscreen(document.body)).zoom) || 1;
  }

  getComputedNumber(value: number): number {
    return value / this.zoom;
  }

  private startDrag(startEvent: MouseEvent, sides: Side[]): void {
    const { resizeBlock: block, resizeElement: element } = this;
    if (!block || !element || this.drag) return;
    startEvent.preventDefault();
    const { width, height } = element.getBoundingClientRect();
    const listening = new AbortController();
    const drag = {
      sides,
      startEvent,
      initSize: { width, height },
      blockRect: block.getBoundingClientRect(),
      hasMoved: false,
      listening,
    };
    this.drag = drag;
    // At once: the first move may already end over a frame.
    this.getResizeTool(block).classList.add(MOVING_CLASS);
    getEditor(block).selectBlock(block, 0, 0);
    for (const type of ["mousemove", "mouseup"] as const) {
      const options = { capture: true, signal: listening.signal };
      window.addEventListener(type, (event) => this.handleResize(event, drag, block, element), options);
    }
  }

  private handleResize(event: MouseEvent, drag: Drag, block: HTMLElement, element: HTMLElement): void {
    const isEnd = event.type === "mouseup";
    const root = this.getResizeTool(block);
    try {
      // Somebody else may have deleted the block under the drag.
      if (!block.isConnected) return;
      drag.hasMoved ||= event.clientX !== drag.startEvent.clientX || event.clientY !== drag.startEvent.clientY;
      // A click gives an embed without a size none.
      if (!drag.hasMoved) return;
      this.handleResizeCb?.(this.measure(event, drag, block), isEnd ? "end" : "resizing");
      this.updateResizeTool(block, element);
    } finally {
      if (isEnd) {
        root.classList.remove(MOVING_CLASS);
        drag.listening.abort();
        this.drag = null;
        if (this.isHide) this.hide(block);
      }
    }
  }

  private measure(event: MouseEvent, { sides, startEvent, initSize, blockRect }: Drag, block: HTMLElement) {
    const x = Math.min(Math.max(this.getComputedNumber(event.clientX), blockRect.left), blockRect.right);
    const y = Math.max(this.getComputedNumber(event.clientY), blockRect.top);
    // A centred element grows on both sides.
    const factor = hasClass(block, "block-align-left") || hasClass(block, "block-align-right") ? 1 : 2;
    const dx = (x - this.getComputedNumber(startEvent.clientX)) * factor;
    const dy = y - this.getComputedNumber(startEvent.clientY);
    const size: Parameters<ResizeCallback>[0] = {};
    for (const side of sides) {
      if (side === "left" || side === "right") size.width = initSize.width + (side === "left" ? -dx : dx);
      else size.height = initSize.height + (side === "top" ? -dy : dy);
    }
    return size;
  }
}
