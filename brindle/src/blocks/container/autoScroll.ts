import type { Editor } from "../../editor/Editor.ts";
import { getClosestElement, getDomRect, getRangeRect, getScrollContainer, scrollIntoView } from "../../utils/dom.ts";
import { isEmptyTextBlock } from "../blockData.ts";

function isEmptyRect(rect: DOMRect | null): boolean {
  return !rect?.width && !rect?.height;
}

function contains(outer: DOMRect, inner: DOMRect): boolean {
  return (
    inner.top >= outer.top && inner.bottom <= outer.bottom && inner.left >= outer.left && inner.right <= outer.right
  );
}

/** A phone's keyboard covers the page without making it lower. Who has enlarged the page sees less of it, too. */
function isUnderKeyboard({ bottom }: DOMRect): boolean {
  const { offsetTop = 0, height = Infinity, scale = 1 } = visualViewport ?? {};
  return bottom > offsetTop + height && height * scale < document.documentElement.clientHeight - 1;
}

/** Scrolls the moving end of the selection into view. */
export function autoScroll(editor: Editor): void {
  const { range, direction, startBlock, endBlock } = editor.getSelectionDetail();
  const forward = direction > 0;
  const block = forward ? endBlock : startBlock;
  if (!block) return;

  let rect = getRangeRect(range);
  if (isEmptyRect(rect) && isEmptyTextBlock(block)) rect = block.getBoundingClientRect();
  if (!rect || isEmptyRect(rect)) return;
  const scroller = getScrollContainer(block);
  if (scroller !== document.documentElement && contains(getDomRect(scroller), rect) && !isUnderKeyboard(rect)) return;

  const element = getClosestElement(forward ? range.endContainer : range.startContainer);
  if (!(element instanceof HTMLElement)) return;
  editor.settleHeights();
  const { onScrollIntoView } = editor.callbacks;
  if (onScrollIntoView) onScrollIntoView(editor, scroller, element);
  else scrollIntoView(element, editor.options.scrollIntoViewIfNeeded);
}
