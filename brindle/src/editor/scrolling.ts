import { getBlockContent } from "../blocks/blockElement.ts";
import { SelectionDetailType } from "../interface/enums.ts";
import { animatedScrollTo, getRangeRect, getScrollContainer, getScrollContainerRect } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";

const NEAR_BOTTOM_PX = 20;
const BOTTOM_MARGIN_PX = 30;

/** The element that scrolls the editor, and the part of the window that it shows. */
function getView(editor: Editor): { scroller: HTMLElement; top: number; height: number } {
  const scroller = getScrollContainer(editor.rootElement);
  if (scroller === document.documentElement) return { scroller, top: 0, height: window.innerHeight };
  const { top, height } = getScrollContainerRect(scroller);
  return { scroller, top, height };
}

function getCaretBottom(editor: Editor): number | undefined {
  const { range, startBlock } = editor.getSelectionDetail();
  const rect = startBlock && getRangeRect(range);
  // In an empty line the range measures nothing.
  return (rect?.height ? rect : startBlock?.getBoundingClientRect())?.bottom;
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

/** Brings the block's top to the middle of the window. */
export function animateScrollToBlock(editor: Editor, block: HTMLElement): void {
  editor.settleHeights();
  const { top } = getBlockContent(block).getBoundingClientRect();
  void animatedScrollTo(editor.rootElement, getView(editor).scroller.scrollTop + top - window.innerHeight / 2);
}
