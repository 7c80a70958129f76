import { getBlockContent } from "../blocks/blockElement.ts";
import { getTextElement, isComplexBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import {
  getFirstVisibleBlock,
  getNextVisibleBlockInDeep,
  getPreviousVisibleBlockInDeep,
} from "../blocks/container/deepNavigation.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { revealBlock } from "../blocks/HeadingBlock.ts";
import { isViewingAsMindmap } from "../blocks/list/mindmap/mindmapMarks.ts";
import { getRun } from "../blocks/list/mindmap/mindmapTree.ts";
import { SelectionDetailType } from "../interface/enums.ts";
import { listen } from "../ui/listen.ts";
import { animatedScrollTo, getRangeRect, getScrollContainer, getScrollContainerRect } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";

const NEAR_BOTTOM_PX = 20;
const BOTTOM_MARGIN_PX = 30;
const ROW_PX = 20;
const NEW_ROW_PX = 60;

/** The element that scrolls the editor, and the part of the window that it shows. */
function getView(editor: Editor): { scroller: HTMLElement; top: number; height: number } {
  const scroller = getScrollContainer(editor.rootElement);
  if (scroller === document.documentElement) return { scroller, top: 0, height: window.innerHeight };
  const { top, height } = getScrollContainerRect(scroller);
  return { scroller, top, height };
}

function getCaretRect(editor: Editor): DOMRect | undefined {
  const { range, startBlock } = editor.getSelectionDetail();
  const rect = startBlock && getRangeRect(range);
  // In an empty line the range measures nothing.
  return rect?.height ? rect : startBlock?.getBoundingClientRect();
}

function getCaretBottom(editor: Editor): number | undefined {
  return getCaretRect(editor)?.bottom;
}

/** Also just below: the line that Enter has begun may come into view only with its first letter. */
export function isCaretOnShow(editor: Editor): boolean {
  const { top, height } = getView(editor);
  const bottom = getCaretBottom(editor);
  return bottom !== undefined && bottom >= top && bottom <= top + height + NEW_ROW_PX;
}

/**
 * Call before the pointer changes a block: undo goes back to the caret, which may have been scrolled away. Who writes
 * elsewhere, such as in a comment, goes on there.
 */
export function bringCaretTo(editor: Editor, block: HTMLElement): void {
  const { startBlock = null } = editor.getSelectionDetail();
  if (editor.hasFocus() && !block.contains(startBlock) && !isCaretOnShow(editor)) editor.selectBlock(block, 0);
}

export function scrollToMiddleView(editor: Editor): void {
  const bottom = getCaretBottom(editor);
  if (bottom === undefined) return;
  const { scroller, top, height } = getView(editor);
  void animatedScrollTo(editor.rootElement, scroller.scrollTop + bottom - top - height / 2);
}

/** Keeps the line being typed off the lower edge. */
export function keepCaretOffBottom(editor: Editor): void {
  if (editor.isReadOnly() || editor.isTypewriterMode() || editor.mouseWheeled || editor.mouseDown) return;
  const { collapsed, type } = editor.getSelectionDetail();
  const bottom = collapsed && type === SelectionDetailType.ONE_TEXT_BLOCK ? getCaretBottom(editor) : undefined;
  if (bottom === undefined) return;
  const { scroller, top, height } = getView(editor);
  const room = top + height - bottom;
  // A caret far below was scrolled away on purpose, and only moved with somebody else's change.
  if (Math.abs(room) < NEAR_BOTTOM_PX) scroller.scrollTop += BOTTOM_MARGIN_PX - room;
}

/** In Safari, takes what is on show for what one reads. */
const viewHolders = new WeakMap<Editor, () => void>();

/** For what wraps the note anew. The line with the caret, or a selected picture, stays where it is, if it is on show. */
export function keepCaretInPlace(editor: Editor, change: () => void): void {
  const { scroller, top, height } = getView(editor);
  const before = getCaretRect(editor);
  const isOnShow = (y: number) => y >= top && y <= top + height + NEW_ROW_PX;
  // A picture gets another height, so one that begins above the view is held by its end.
  const edge = before && (["top", "bottom"] as const).find((each) => isOnShow(before[each]));
  change();
  const after = getCaretRect(editor);
  if (!edge || !after) return;
  scroller.scrollTop += after[edge] - before[edge];
  viewHolders.get(editor)?.();
}

/** When the note gets another width, what one reads stays where it is. All browsers but Safari see to that themselves. */
export function keepViewInPlace(editor: Editor): void {
  if (CSS.supports("overflow-anchor: auto")) return;
  const root = editor.rootContainer();
  let width = 0;
  let held: HTMLElement | null = null;
  let heldTop = 0;
  const getTop = () => (held?.getBoundingClientRect().top ?? 0) - getView(editor).top;
  const hold = () => {
    width = root.clientWidth;
    const first = getFirstVisibleBlock(editor);
    // The first one may begin far above.
    held = first && (getNextVisibleBlockInDeep(first) ?? first);
    heldTop = getTop();
  };
  const observer = new ResizeObserver(() => {
    // Behind another tab nothing is on show.
    if (root.clientWidth === 0) return;
    const { scroller } = getView(editor);
    const isWrappedAnew = root.clientWidth !== width;
    if (isWrappedAnew && held?.isConnected && scroller.scrollTop > 0) scroller.scrollTop += getTop() - heldTop;
    hold();
  });
  observer.observe(root);
  editor.own(() => observer.disconnect());
  viewHolders.set(editor, hold);
  const follow = ({ target }: Event) => {
    // A note that has become shorter is scrolled to its end before the observer hears of its width.
    if (target instanceof Node && target.contains(root) && root.clientWidth === width) hold();
  };
  editor.own(listen(document, "scroll", follow, { capture: true, passive: true }));
}

function findLine(from: HTMLElement | null, step: typeof getNextVisibleBlockInDeep): HTMLElement | null {
  let block = from;
  while (block && !isTextTypeBlock(block)) block = step(block);
  return block;
}

function enterFirstLineOnShow(editor: Editor, viewTop: number): void {
  const row = viewTop + ROW_PX;
  const block = getFirstVisibleBlock(editor);
  const inner = block && isComplexBlock(block) ? getAllBlocksInComplexBlock(block) : [];
  const first = inner.find((cell) => cell.getBoundingClientRect().bottom > row) ?? block;
  const line = findLine(first, getNextVisibleBlockInDeep) ?? findLine(first, getPreviousVisibleBlockInDeep);
  if (!line) return;
  editor.selectBlock(line, 0);
  const { left, top, bottom } = getTextElement(line).getBoundingClientRect();
  // A long paragraph may begin far above.
  if (top < viewTop && row < bottom) editor.moveCaretTo(left + 1, row);
}

/**
 * Puts the caret where somebody has read to: at the match that a search has led to, if that is still on show, or else into
 * the first line that is. False in the title, which is no place to go on.
 */
export function enterView(editor: Editor): boolean {
  if (!editor.findDialog.selectMatch() || !isCaretOnShow(editor)) enterFirstLineOnShow(editor, getView(editor).top);
  const { startBlock } = editor.getSelectionDetail();
  return startBlock !== undefined && !editor.isTitleBlock(startBlock);
}

/**
 * Brings the block's top to the middle of the window. Sections that hide it unfold, on this page only.
 * @returns The block that shows it: of a list that is viewed as a mind map, the first item.
 */
export function animateScrollToBlock(editor: Editor, block: HTMLElement): HTMLElement {
  const shown = isViewingAsMindmap(block) ? getRun(block)[0] : block;
  revealBlock(shown, false);
  editor.settleHeights();
  const { scroller } = getView(editor);
  const getDistance = () => getBlockContent(shown).getBoundingClientRect().top - window.innerHeight / 2;
  void animatedScrollTo(editor.rootElement, scroller.scrollTop + getDistance()).then(() => {
    // Pictures that were loaded meanwhile have moved it.
    if (shown.isConnected) scroller.scrollTop += getDistance();
  });
  return shown;
}
