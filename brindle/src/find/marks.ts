/** The elements that lie over found and replaced text. They sit in a block's tools, so the text itself never changes. */
import { getBlockToolsContainer } from "../blocks/blockElement.ts";
import { getTextElement } from "../blocks/blockKinds.ts";
import { getPagePoint, type PagePoint } from "../blocks/text-element/TextRange.ts";
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import type { TextSpan } from "../text/findMatches.ts";
import { createElement } from "../utils/dom.ts";

export const FOUND_CLASS = "editor-highlight";
export const REPLACED_CLASS = "editor-search-result-highlight";
export const READONLY_CLASS = "editor-highlight-readonly";
type MarkClass = typeof FOUND_CLASS | typeof REPLACED_CLASS;

interface Mark extends TextSpan {
  block: HTMLElement;
  className: MarkClass;
  /** For a match inside a box: the text that the offsets count in. */
  boxText?: Node;
}

type Rect = [left: number, top: number, right: number, bottom: number];

/** The marks of the pass that is running. */
let waiting: Mark[] | null = null;
/** Every key clears the marks, and must not search a note that has none. */
const markedEditors = { [FOUND_CLASS]: new WeakSet<Editor>(), [REPLACED_CLASS]: new WeakSet<Editor>() };

/** Measures all marks that `work` adds before it draws the first: taking turns would lay the page out for each. */
export function inOnePass(work: () => void): void {
  if (waiting) return work();
  const marks: Mark[] = (waiting = []);
  try {
    work();
  } finally {
    waiting = null;
  }
  if (!marks[0]) return;
  const editor = getEditor(marks[0].block);
  const scale = editor.getCurrentScale();
  const range = document.createRange();
  const measured = marks.map((mark) => ({ mark, rects: measure(mark, range) }));
  for (const { mark, rects } of measured) {
    draw(mark, rects, scale);
    markedEditors[mark.className].add(editor);
  }
}

export function addMark(mark: Mark): void {
  inOnePass(() => waiting?.push(mark));
}

/** In the order of the note. */
export function getMarks(editor: Editor, className: MarkClass): HTMLElement[] {
  if (!markedEditors[className].has(editor)) return [];
  return [...editor.rootContainer().querySelectorAll<HTMLElement>(`div.${className}`)];
}

export function getBlockMarks(block: HTMLElement, className: MarkClass): HTMLElement[] {
  return [...(getBlockToolsContainer(block)?.querySelectorAll<HTMLElement>(`.${className}`) ?? [])];
}

export function removeMarks(editor: Editor, className: MarkClass): void {
  for (const mark of getMarks(editor, className)) mark.remove();
  markedEditors[className].delete(editor);
}

export function getMarkSpan({ dataset }: HTMLElement): TextSpan {
  return { start: Number(dataset.start), end: Number(dataset.end) };
}

/** Relative to the block: the rest of the first line, the full lines between, the start of the last. None when hidden. */
function measure({ block, start, end, boxText }: Mark, range: Range): Rect[] {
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

function draw({ block, className, start, end, boxText }: Mark, rects: Rect[], scale: number): void {
  const kind = boxText ? [READONLY_CLASS] : [];
  const mark = createElement("div", [className, ...kind]);
  Object.assign(mark.dataset, { start, end });
  for (const [left, top, right, bottom] of rects) {
    createElement("div", ["editor-highlight-child", ...kind], mark).style.cssText =
      `top:${top / scale}px;left:${left / scale}px;width:${(right - left) / scale}px;height:${(bottom - top) / scale}px`;
  }
  getBlockToolsContainer(block, true).append(mark);
}
