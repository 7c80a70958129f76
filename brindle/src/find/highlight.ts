/** Marks the matches of a search, and moves the current one through them. */
import { findMatches, type TextSpan } from "../../../base/index.ts";
import { readBlockText } from "../blocks/blockData.ts";
import { highlightText as askBlockToHighlight } from "../blocks/blockHooks.ts";
import { getBlockContent } from "../blocks/blockElement.ts";
import { getTextElement } from "../blocks/blockKinds.ts";
import { isBox } from "../blocks/box/boxElement.ts";
import { getParentBlock, getTopBlock } from "../blocks/container/navigation.ts";
import { revealBlock } from "../blocks/HeadingBlock.ts";
import { getBoxOffsetInBlock } from "../blocks/text-element/TextRange.ts";
import type { SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import type { RichTextDocument } from "../text/RichTextDocument.ts";
import { isBoxRun } from "../text/textRuns.ts";
import { animatedScrollTo, getScrollContainer, isVisible } from "../utils/dom.ts";
import {
  addMark,
  drawMarks,
  FOUND_CLASS,
  getMarkBlock,
  getMarkBox,
  getMarks,
  getMarkSpan,
  inOnePass,
  READONLY_CLASS,
  removeMarks,
  REPLACED_CLASS,
} from "./marks.ts";

const CURRENT_CLASS = "active";

/** The text that a block's marks were made for. */
const searchedTexts = new WeakMap<HTMLElement, RichTextDocument>();

export interface HighlightOptions {
  keepReplaceResult?: boolean;
}

/** Replaces the marks in the whole note by those of the text. */
export function highlightEditorText(editor: Editor, text: string, options: HighlightOptions = {}): void {
  clearHighlight(editor, options);
  if (text) inOnePass(() => editor.getAllBlocks({ deep: true }).forEach((block) => askBlockToHighlight(block, text)));
}

export function clearHighlight(editor: Editor, options: HighlightOptions = { keepReplaceResult: true }): void {
  clearAllHighlight(editor);
  if (!options.keepReplaceResult) clearAllSearchResultHighlight(editor);
}

export function clearAllHighlight(editor: Editor): void {
  removeMarks(editor, FOUND_CLASS);
}

export function clearAllSearchResultHighlight(editor: Editor): void {
  removeMarks(editor, REPLACED_CLASS);
}

/** The hook of blocks with a text: first the matches in the text, then those in what its boxes show. */
export function highlightText(block: HTMLElement, search: string): void {
  const text = readBlockText(block);
  const matches = text.findAll(search);
  if (matches.length > 0) searchedTexts.set(block, text);
  else if (!text.ops.some(isBoxRun)) return;
  inOnePass(() => {
    for (const match of matches) addMark({ ...match, block, className: FOUND_CLASS });
    for (const box of getTextElement(block).children) {
      // The name on another user's caret is no part of the note.
      if (!isBox(box) || box.classList.contains(EDITOR_CLASS.IGNORE)) continue;
      for (const part of box.querySelectorAll(":scope > a, :scope > span")) {
        for (const { start, end } of findMatches(part.textContent, search))
          createReadonlyHighlight(part, start, end - start);
      }
    }
  });
}

/** Marks text that a box shows, and that is never replaced. */
export function createReadonlyHighlight(element: Element, start: number, length: number): void {
  const block = getParentBlock(element);
  const boxText = element.firstChild;
  if (!block || !(boxText instanceof Text) || boxText !== element.lastChild) return;
  addMark({ block, className: FOUND_CLASS, start, end: start + length, boxText });
}

export function isReadonlyHighlight(mark: Element): boolean {
  return mark.classList.contains(READONLY_CLASS);
}

export function getHighlightCount(editor: Editor): number {
  return getMarks(editor, FOUND_CLASS).length;
}

export function getCurrentHighligh(editor: Editor): HTMLElement | undefined {
  return getMarks(editor, FOUND_CLASS).find(isCurrent);
}

/** -1 without a current match. */
export function getCurrentHighlighIndex(editor: Editor): number {
  return getMarks(editor, FOUND_CLASS).findIndex(isCurrent);
}

/** Where the text under a mark lies by now. */
export function locateHighlight(mark: HTMLElement, block: HTMLElement): TextSpan {
  const span = getMarkSpan(mark);
  const { delta } = searchedTexts.get(block)?.diff(readBlockText(block)) ?? {};
  if (!delta || isReadonlyHighlight(mark)) return span;
  // What was written right before or behind it stays outside.
  return { start: delta.transformPosition(span.start), end: delta.transformPosition(span.end, true) };
}

/** The hidden items of a list that is viewed as a mind map are laid out, far above the page. */
function isOnShow(element: Element): boolean {
  return isVisible(element) && !element.closest(`.${EDITOR_CLASS.HIDDEN}`);
}

/** Puts the caret behind the current match. False without one, or when its text does not show. */
export function selectBehindHighlight(editor: Editor): boolean {
  const mark = getCurrentHighligh(editor);
  const block = mark && getMarkBlock(mark);
  if (!mark || !block || !isOnShow(block)) return false;
  const box = getMarkBox(mark);
  editor.selectBlock(block, box ? getBoxOffsetInBlock(block, box) + 1 : locateHighlight(mark, block).end);
  return true;
}

export function gotoHighlight(editor: Editor, index: number, { scroll = true } = {}): void {
  const marks = getMarks(editor, FOUND_CLASS);
  const mark = marks[index];
  if (!mark) return;
  marks.find(isCurrent)?.classList.remove(CURRENT_CLASS);
  mark.classList.add(CURRENT_CLASS);
  // On this page only: a search changes nothing for others.
  const block = getTopBlock(getMarkBlock(mark));
  if (block) revealBlock(block, false);
  drawMarks([mark]);
  if (scroll) scrollToMark(editor, mark);
}

export function gotoFirstHighlight(editor: Editor): 0 {
  gotoHighlight(editor, 0);
  return 0;
}

/** Both ways wrap around, and answer the new index. */
export function gotoNextHighlight(editor: Editor): number {
  const next = getCurrentHighlighIndex(editor) + 1;
  const index = next < getHighlightCount(editor) ? next : 0;
  gotoHighlight(editor, index);
  return index;
}

export function gotoPrevHighlight(editor: Editor): number {
  const current = getCurrentHighlighIndex(editor);
  const index = Math.max(0, (current > 0 ? current : getHighlightCount(editor)) - 1);
  gotoHighlight(editor, index);
  return index;
}

/** The first match that reaches the end of the selection or lies behind it; else the first of the note. */
export function getNextHighlightIndexAfterSelection(
  editor: Editor,
  detail?: Pick<SelectionDetail, "endBlock" | "endOffset"> | null,
): number {
  const { endBlock, endOffset = 0 } = detail ?? {};
  if (!endBlock || !editor.isInEditor(endBlock)) return 0;
  const blocks = editor.getAllBlocks({ deep: true });
  const later = new Set(blocks.slice(blocks.findIndex((block) => endBlock.contains(block))));
  const isBehind = (mark: HTMLElement) =>
    getMarkBlock(mark) === endBlock ? getMarkSpan(mark).end >= endOffset : later.has(getMarkBlock(mark));
  return Math.max(0, getMarks(editor, FOUND_CLASS).findIndex(isBehind));
}

function isCurrent(mark: Element): boolean {
  return mark.classList.contains(CURRENT_CLASS);
}

/** For a match that does not show, as in a list viewed as a mind map, to what stands before it. */
function scrollToMark(editor: Editor, mark: HTMLElement): void {
  editor.settleHeights();
  const root = editor.rootContainer();
  let shown = mark.firstElementChild ?? getParentBlock(mark);
  while (shown && !isOnShow(shown)) shown = shown.previousElementSibling ?? shown.parentElement;
  if (!shown) return;
  const { left, right, top } = shown.getBoundingClientRect();
  const block = getTopBlock(getMarkBlock(mark));
  if (block) {
    // A wide table scrolls sideways by itself.
    const content = getBlockContent(block);
    const view = content.getBoundingClientRect();
    if (left < view.left || right > view.right) content.scrollLeft += (left + right - view.left - view.right) / 2;
  }
  const distancePx = top - window.innerHeight / 2;
  void animatedScrollTo(root, getScrollContainer(root).scrollTop + distancePx);
}
