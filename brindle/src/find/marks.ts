/** The elements that lie over found and replaced text. They sit in a block's tools, so the text itself never changes. */
import { difference } from "es-toolkit";
import type { TextSpan } from "../../../base/index.ts";
import { assert } from "../../../commons/index.ts";
import { getBlockToolsContainer } from "../blocks/blockElement.ts";
import { getTextElement } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { findParentBox } from "../blocks/box/boxElement.ts";
import { getPagePoint, type PagePoint } from "../blocks/text-element/TextRange.ts";
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import { createElement } from "../utils/dom.ts";

export const FOUND_CLASS = "editor-highlight";
export const REPLACED_CLASS = "editor-search-result-highlight";
export const READONLY_CLASS = "editor-highlight-readonly";
type MarkClass = typeof FOUND_CLASS | typeof REPLACED_CLASS;

interface Mark extends TextSpan {
  block: HTMLElement;
  className: MarkClass;
  /** For a match inside a box: the text that the offsets count in. */
  boxText?: Text;
}

type Rect = [left: number, top: number, right: number, bottom: number];

/**
 * Of a search with more matches than this, the others are drawn when their blocks come near the screen. So are those in a
 * folded section, once it opens.
 */
const DRAWN_AT_ONCE = 100;

const marksByElement = new WeakMap<HTMLElement, Mark>();
/** The elements of a block's marks, in the page or not yet. */
const elementsByBlock = new WeakMap<HTMLElement, HTMLElement[]>();
/** The marks of the pass that is running. */
let waiting: HTMLElement[] | null = null;
/** Every key clears the marks, and must not search a note that has none. Each observes the blocks with undrawn marks. */
const observers = {
  [FOUND_CLASS]: new WeakMap<Editor, IntersectionObserver>(),
  [REPLACED_CLASS]: new WeakMap<Editor, IntersectionObserver>(),
};

/** Draws the marks that `work` adds together: one by one, each would lay the page out. */
export function inOnePass(work: () => void): void {
  if (waiting) return work();
  const elements: HTMLElement[] = (waiting = []);
  try {
    work();
  } finally {
    waiting = null;
  }
  if (!elements[0]) return;
  const editor = getEditor(getMarkBlock(elements[0]));
  drawMarks(elements.slice(0, DRAWN_AT_ONCE));
  for (const element of elements) {
    const { block, className } = getMark(element);
    const observer = getObserver(editor, className);
    if (!isDrawn(element)) observer.observe(block);
  }
}

export function addMark(mark: Mark): void {
  const element = document.createElement("div");
  element.className = mark.boxText ? `${mark.className} ${READONLY_CLASS}` : mark.className;
  marksByElement.set(element, mark);
  const elements = elementsByBlock.get(mark.block) ?? [];
  elements.push(element);
  elementsByBlock.set(mark.block, elements);
  inOnePass(() => waiting?.push(element));
}

/** In the order of the note. A mark far from the screen may not be in the page yet. */
export function getMarks(editor: Editor, className: MarkClass): HTMLElement[] {
  if (!observers[className].has(editor)) return [];
  return editor.getAllBlocks({ deep: true }).flatMap((block) => getBlockMarks(block, className));
}

export function getBlockMarks(block: HTMLElement, className: MarkClass): HTMLElement[] {
  return elementsByBlock.get(block)?.filter((element) => getMark(element).className === className) ?? [];
}

export function removeBlockMarks(block: HTMLElement, className: MarkClass): void {
  const removed = getBlockMarks(block, className);
  if (removed.length === 0) return;
  for (const element of removed) element.remove();
  elementsByBlock.set(block, difference(elementsByBlock.get(block) ?? [], removed));
}

export function removeMarks(editor: Editor, className: MarkClass): void {
  const observer = observers[className].get(editor);
  if (!observer) return;
  observer.disconnect();
  observers[className].delete(editor);
  for (const block of editor.getAllBlocks({ deep: true })) removeBlockMarks(block, className);
}

/** False also for one whose text was hidden when it was to be drawn. */
function isDrawn(element: HTMLElement): boolean {
  return element.firstElementChild !== null;
}

/** Draws those of the marks that don't show yet. It measures all before it draws the first. */
export function drawMarks(elements: readonly HTMLElement[]): void {
  const undrawn = elements.filter((element) => !isDrawn(element));
  if (!undrawn[0]) return;
  const scale = getEditor(getMarkBlock(undrawn[0])).getCurrentScale();
  const range = document.createRange();
  const measured = undrawn.map((element) => ({ element, rects: measure(getMark(element), range) }));
  for (const { element, rects } of measured) draw(element, rects, scale);
}

function getObserver(editor: Editor, className: MarkClass): IntersectionObserver {
  const known = observers[className].get(editor);
  if (known) return known;
  const onApproach = (entries: IntersectionObserverEntry[]) => {
    const blocks = entries.filter((entry) => entry.isIntersecting).map(({ target }) => target as HTMLElement);
    for (const block of blocks) observer.unobserve(block);
    drawMarks(blocks.filter((block) => block.isConnected).flatMap((block) => getBlockMarks(block, className)));
  };
  const observer = new IntersectionObserver(onApproach, { rootMargin: "100%", scrollMargin: "100%" });
  observers[className].set(editor, observer);
  return observer;
}

function getMark(element: HTMLElement): Mark {
  const mark = marksByElement.get(element);
  assert(mark, "not a mark");
  return mark;
}

export function getMarkBlock(element: HTMLElement): HTMLElement {
  return getMark(element).block;
}

export function getMarkSpan(element: HTMLElement): TextSpan {
  const { start, end } = getMark(element);
  return { start, end };
}

/** The box that shows the marked text, which is then no text of the note. */
export function getMarkBox(element: HTMLElement): HTMLElement | null {
  const { boxText } = getMark(element);
  return boxText ? findParentBox(boxText) : null;
}

/** Relative to the block: the rest of the first line, the full lines between, the start of the last. None when hidden. */
function measure({ block, start, end, boxText }: Mark, range: Range): Rect[] {
  // The text may have become shorter since the search.
  if (end > (boxText?.length ?? getBlockTextLength(block))) return [];
  const pointAt = (offset: number): PagePoint =>
    boxText ? [boxText, offset] : getPagePoint(getTextElement(block), offset);
  range.setStart(...pointAt(start));
  range.setEnd(...pointAt(end));
  // A match at the start of a line also touches the end of the line before.
  const parts = [...range.getClientRects()].filter(({ width }) => width > 0);
  const [first, last] = [parts[0], parts.at(-1)];
  if (!first || !last) return [];

  const frame = block.getBoundingClientRect();
  const rects: Rect[] = [];
  if (last.top + last.height / 2 < first.bottom) {
    const sides = parts.flatMap(({ left, right }) => [left, right]);
    rects.push([Math.min(...sides), first.top, Math.max(...sides), first.bottom]);
  } else {
    rects.push([first.left, first.top, frame.right, first.bottom]);
    if (last.top - first.bottom > first.height) rects.push([frame.left, first.bottom, frame.right, last.top]);
    rects.push([frame.left, last.top, last.right, last.bottom]);
  }
  const [x, y] = [frame.left + block.clientLeft, frame.top + block.clientTop];
  return rects.map(([left, top, right, bottom]) => [left - x, top - y, right - x, bottom - y]);
}

function draw(element: HTMLElement, rects: Rect[], scale: number): void {
  const { block, start, end, boxText } = getMark(element);
  Object.assign(element.dataset, { start, end });
  for (const [left, top, right, bottom] of rects) {
    createElement("div", ["editor-highlight-child", ...(boxText ? [READONLY_CLASS] : [])], element).style.cssText =
      `top:${top / scale}px;left:${left / scale}px;width:${(right - left) / scale}px;height:${(bottom - top) / scale}px`;
  }
  getBlockToolsContainer(block, true).append(element);
}
