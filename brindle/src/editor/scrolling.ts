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

function getCaretRect(editor: Editor, { range, startBlock } = editor.getSelectionDetail()): DOMRect | undefined {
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

/** Of several selected blocks only the first: to measure thousands would take longer than a frame. */
function getHeldRect(editor: Editor, selection = editor.getSelectionDetail()): DOMRect | undefined {
  const { type, startBlock } = selection;
  return type === SelectionDetailType.MULTI_BLOCKS
    ? startBlock?.getBoundingClientRect()
    : getCaretRect(editor, selection);
}

/** What a key has measured once. */
function measureCaret(editor: Editor) {
  const selection = editor.getSelectionDetail();
  return { selection, caret: getHeldRect(editor, selection), view: getView(editor) };
}

function keepCaretOffBottom(editor: Editor, { selection, caret, view }: ReturnType<typeof measureCaret>): void {
  if (editor.isReadOnly() || editor.isTypewriterMode() || editor.mouseWheeled || editor.mouseDown) return;
  if (!caret || !selection.collapsed || selection.type !== SelectionDetailType.ONE_TEXT_BLOCK) return;
  const room = view.top + view.height - caret.bottom;
  // A caret far below was scrolled away on purpose, and only moved with somebody else's change.
  if (Math.abs(room) < NEAR_BOTTOM_PX) view.scroller.scrollTop += BOTTOM_MARGIN_PX - room;
}

interface Place {
  /** Takes what is on show for what one writes or reads. */
  hold(measured?: ReturnType<typeof measureCaret>): void;
  /** Brings it back to where it was if the note has got another width. */
  keep(): void;
}

const places = new WeakMap<Editor, Place>();

/** Call when the caret has moved. The line being typed is kept off the lower edge. */
export function followCaret(editor: Editor): void {
  // The next frame may be late.
  keepViewInPlace(editor);
  const measured = measureCaret(editor);
  places.get(editor)?.hold(measured);
  keepCaretOffBottom(editor, measured);
}

/** Call after what wraps the note anew, before more is measured or scrolled. Else the next frame sees to its place. */
export function keepViewInPlace(editor: Editor): void {
  places.get(editor)?.keep();
}

/**
 * When the note gets another width, the line with the caret, or a selected picture, stays where it is, or what one reads if
 * that is out of view. Browsers hold at most the first line on show, and nothing when a margin has changed.
 */
export function holdView(editor: Editor): void {
  const root = editor.rootContainer();
  let width = 0;
  let scrolledTo = 0;
  let heldTop = 0;
  let findTop = (): number | undefined => undefined;

  const hold = ({ selection, caret, view } = measureCaret(editor)) => {
    const { scroller, top, height } = view;
    width = root.clientWidth;
    scrolledTo = scroller.scrollTop;
    const isOnShow = (y: number) => y >= top && y <= top + height + NEW_ROW_PX;
    // What begins above the view is held by its end, since it gets another height.
    const edge = caret && (["top", "bottom"] as const).find((each) => isOnShow(caret[each]));
    if (edge) {
      const { startContainer } = selection.range;
      // The keys may have gone elsewhere since, and the words may have been drawn anew.
      const isThere = () => startContainer.isConnected && selection.range.startContainer === startContainer;
      findTop = () => getHeldRect(editor, isThere() ? selection : undefined)?.[edge];
      heldTop = caret[edge] - top;
    } else {
      const first = scrolledTo > 0 ? getFirstVisibleBlock(editor) : null;
      const rect = first?.getBoundingClientRect() ?? new DOMRect();
      // Of a paragraph that is longer than the view, about the words at its top.
      const share = isOnShow(rect.top) ? 0 : isOnShow(rect.bottom) ? 1 : (top - rect.top) / rect.height;
      findTop = () => {
        if (!first?.isConnected) return undefined;
        // Behind another tab the browser skipped it, and only guesses the heights around it.
        if (!first.checkVisibility({ contentVisibilityAuto: true })) editor.settleHeights();
        const now = first.getBoundingClientRect();
        return now.top + share * now.height;
      };
      heldTop = rect.top + share * rect.height - top;
    }
  };

  const keep = () => {
    // Behind another tab nothing is on show.
    if (root.clientWidth === 0 || root.clientWidth === width) return;
    width = root.clientWidth;
    const { scroller, top, height } = getView(editor);
    const movedTo = findTop();
    if (movedTo !== undefined) scroller.scrollTop += movedTo - top - Math.min(heldTop, height - BOTTOM_MARGIN_PX);
    // At the note's ends it may not get there before the next change of the width.
    scrolledTo = scroller.scrollTop;
  };

  const observer = new ResizeObserver(() => (root.clientWidth === width ? hold() : keep()));
  observer.observe(root);
  editor.own(() => observer.disconnect());
  const followScroll = ({ target }: Event) => {
    // A note that has become shorter is scrolled to its end before the observer hears of its width.
    if (!(target instanceof Node && target.contains(root)) || root.clientWidth !== width) return;
    if (getView(editor).scroller.scrollTop !== scrolledTo) hold();
  };
  editor.own(listen(document, "scroll", followScroll, { capture: true, passive: true }));
  places.set(editor, { hold, keep });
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
  keepViewInPlace(editor);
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
