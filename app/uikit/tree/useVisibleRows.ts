import { type RefObject, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { getScrollContainer } from "../controls/getScrollContainer.ts";

/** The range moves in steps of this many rows, and reaches as far past each edge. */
const STEP_ROWS = 10;

/**
 * The rows of a list that are in or near the view of its scroll container, which it may share with other lists.
 * The container's first child must hold all its content.
 */
export function useVisibleRows(list: RefObject<Element | null>, rowHeightPx: number): [first: number, end: number] {
  const [first, setFirst] = useState(0);
  const [end, setEnd] = useState(STEP_ROWS);

  useEffect(() => {
    const element = list.current;
    if (!element) return undefined;
    const scroller = getScrollContainer(element);
    const measure = () => {
      const hiddenPx = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const stepAt = (px: number) => Math.floor(px / rowHeightPx / STEP_ROWS);
      setFirst(Math.max(0, stepAt(hiddenPx) - 1) * STEP_ROWS);
      setEnd(Math.max(0, stepAt(hiddenPx + scroller.clientHeight) + 2) * STEP_ROWS);
    };
    // At once, or a jump of the scrollbar would show an empty frame.
    const onScroll = () => flushSync(measure);
    // The content's size changes when a list above this one opens or closes.
    const observer = new ResizeObserver(measure);
    observer.observe(scroller);
    observer.observe(scroller.firstElementChild ?? element);
    scroller.addEventListener("scroll", onScroll, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("scroll", onScroll);
    };
  }, [list, rowHeightPx]);

  return [first, end];
}
