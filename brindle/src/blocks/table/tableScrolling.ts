// A table that is wider than the text scrolls sideways. It reaches into the margins of the page, has a scrollbar that
// stays in view, and casts shadows at the edges behind which it goes on. Only tables in view are looked after.
import { COMMENTS_RESIZE_EVENT, editorEventListener } from "../../core/EditorEventListener.ts";
import type { Editor } from "../../editor/Editor.ts";
import { findEditor, getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement } from "../../utils/elements.ts";
import { findBlockTool, getBlockContent, getBlockToolsContainer } from "../blockElement.ts";
import { getSlidingTool, getSlidingToolContainer } from "../blockTools.ts";
import { findBorderBar } from "./tableBorderBar.ts";
import { getTable } from "./tableElement.ts";
import { measure, place } from "./tableGeometry.ts";
import { updateResizeHandle } from "./tableResize.ts";
import { getTableSelector } from "./TableSelector.ts";

/** The room that stays free at the edges of the page, in px. */
const DEFAULT_GAPS = { left: 40, right: 32 };
const SHADOW_WIDTH_PX = 8;
const FRAME_CLASS = "table-scroll-frame";

/** How far the content may reach beyond its block, in px. */
interface Reach {
  maxLeft: number;
  maxRight: number;
}

function getBoundaryElement(editor: Editor): HTMLElement {
  return editor.options.tableExtendBoundary.container ?? editor.editorElement;
}

/** Null for a table that fits. */
function getOriginBoundaryData(block: HTMLElement): Reach | null {
  const editor = getEditor(block);
  const indent = Number.parseFloat(getComputedStyle(block).paddingLeft);
  const table = getTable(block);
  const excess =
    table.offsetWidth + Number.parseFloat(getComputedStyle(table).marginLeft) + 1 - (block.clientWidth - indent);
  if (excess <= 0) return null;
  const {
    enable,
    left = DEFAULT_GAPS.left,
    right = DEFAULT_GAPS.right,
    rightIgnoreComments,
  } = editor.options.tableExtendBoundary;
  if (!enable) return { maxLeft: 0, maxRight: 0 };

  const view = measure(getBoundaryElement(editor), block);
  const minds = !rightIgnoreComments && !editor.options.isMobile;
  const comments = minds ? editor.rootElement.querySelector(".comment-root.active") : null;
  const rightEdge = Math.min(view.left + view.width, comments ? measure(comments, block).left : Infinity);
  return {
    maxLeft: Math.max(Math.floor(indent - view.left - left), 0),
    maxRight: Math.max(Math.ceil(Math.min(rightEdge - right - block.clientWidth, excess)), 0),
  };
}

/** Lies over the visible part of a wide table, and holds its shadows and its scrollbar. */
function createFrame(block: HTMLElement): HTMLElement {
  const frame = createElement("div", [FRAME_CLASS], getBlockToolsContainer(block, true));
  for (const side of ["left", "right"])
    createElement("div", ["table-border-shadow", `table-${side}-border-shadow`], frame);
  const bar = createElement("div", [EDITOR_CLASS.BLOCK_SCROLL_BAR], frame);
  createElement("div", null, bar);
  bar.addEventListener("scroll", () => {
    // The echo of a position that was copied here would stop a smooth scroll of the table.
    if (bar.scrollLeft !== Number(bar.dataset.copied)) getBlockContent(block).scrollLeft = bar.scrollLeft;
    delete bar.dataset.copied;
  });
  return frame;
}

function showShadow(frame: HTMLElement, side: "left" | "right", hiddenPx: number): void {
  const shadow = frame.querySelector<HTMLElement>(`.table-${side}-border-shadow`);
  if (!shadow) return;
  shadow.classList.toggle(EDITOR_CLASS.ACTIVE, hiddenPx >= 1);
  place(shadow, { width: Math.min(Math.max(hiddenPx, 0) / 3, SHADOW_WIDTH_PX) });
}

export function handleTableScroll(block: HTMLElement): void {
  const editor = findEditor(block);
  if (!editor) return;
  const content = getBlockContent(block);
  const { scrollLeft, scrollWidth, clientWidth } = content;
  const frame = findBlockTool(block, FRAME_CLASS);
  const bar = findBlockTool(block, EDITOR_CLASS.BLOCK_SCROLL_BAR);
  if (frame && bar) {
    showShadow(frame, "left", scrollLeft - Number.parseFloat(getComputedStyle(content).paddingLeft));
    showShadow(frame, "right", scrollWidth - clientWidth - scrollLeft);
    if (bar.scrollLeft !== scrollLeft) {
      bar.scrollLeft = scrollLeft;
      bar.dataset.copied = String(bar.scrollLeft);
    }
  }
  block.classList.toggle(EDITOR_CLASS.BLOCK_LEFT_OVERFLOW, scrollLeft > 0);
  editor.blockMenuButton?.updatedXOffset();
  findBorderBar(block)?.updatedXOffset();
  getTableSelector(editor).handleTableMoved(block);
}

function layOut(block: HTMLElement, reach: Reach | null): void {
  const content = getBlockContent(block);
  const { maxLeft = 0, maxRight = 0 } = reach ?? {};
  content.style.marginInline = reach ? `${-maxLeft}px ${-maxRight}px` : "";
  content.style.paddingLeft = reach ? `${maxLeft}px` : "";
  const { left, width, height } = measure(content, block);
  place(getSlidingToolContainer(getSlidingTool(block)), { left, width });

  const found = findBlockTool(block, FRAME_CLASS);
  if (reach) {
    const frame = found ?? createFrame(block);
    place(frame, { left, width, height });
    const bar = findBlockTool(block, EDITOR_CLASS.BLOCK_SCROLL_BAR);
    if (bar?.firstElementChild instanceof HTMLElement) {
      bar.style.marginLeft = `${maxLeft}px`;
      place(bar.firstElementChild, { width: content.scrollWidth - maxLeft });
    }
  } else {
    found?.remove();
  }
  updateResizeHandle(block);
  findBorderBar(block)?.updated();
  handleTableScroll(block);
}

/** Knows which tables are in view, and lays them out when they or the page around them change size. */
class TableScrollListener {
  private readonly inView = new Set<HTMLElement>();
  private isLayoutDue = false;
  // Observers hold their elements weakly, so a table that leaves the page needs no farewell.
  private readonly sizes = new ResizeObserver(() => this.requestLayout());
  private readonly visibility = new IntersectionObserver((entries) => entries.forEach((entry) => this.note(entry)));

  constructor() {
    editorEventListener.on(COMMENTS_RESIZE_EVENT, () => this.requestLayout());
  }

  watch(block: HTMLElement): void {
    this.visibility.observe(block);
  }

  private note({ target: block, isIntersecting }: IntersectionObserverEntry): void {
    if (!(block instanceof HTMLElement)) return;
    const editor = isIntersecting ? findEditor(block) : null;
    const table = block.querySelector("table");
    if (editor && table) {
      this.inView.add(block);
      for (const element of [block, table, getBoundaryElement(editor)]) this.sizes.observe(element);
    } else {
      this.inView.delete(block);
      for (const element of [block, table]) if (element) this.sizes.unobserve(element);
    }
  }

  private requestLayout(): void {
    if (this.isLayoutDue) return;
    this.isLayoutDue = true;
    requestAnimationFrame(() => {
      this.isLayoutDue = false;
      const blocks = [...this.inView].filter((block) => block.isConnected);
      const reaches = blocks.map(getOriginBoundaryData);
      blocks.forEach((block, index) => layOut(block, reaches[index] ?? null));
    });
  }
}

let listener: TableScrollListener | undefined;

export function watchTableSize(block: HTMLElement): void {
  (listener ??= new TableScrollListener()).watch(block);
}
