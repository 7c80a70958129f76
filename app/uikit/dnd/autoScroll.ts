import type { Disposer } from "../../../base/index.ts";

const EDGE_PX = 150;
const TICK_MS = 10;

/** Pixels per tick: up to 5 at the very edge, negative upwards. */
export function scrollSpeed(y: number, { top, bottom }: { top: number; bottom: number }): number {
  const fromTop = y - top;
  const fromBottom = bottom - y;
  if (Math.min(fromTop, fromBottom) <= 0 || Math.min(fromTop, fromBottom) >= EDGE_PX) return 0;
  return (fromTop <= fromBottom ? fromTop - EDGE_PX : EDGE_PX - fromBottom) / 30;
}

/** Scrolls while the pointer rests at the height `y` near an edge, until the end is reached or it is stopped. */
export function autoScroll(scroller: Element, y: number, onScrolled: () => void): Disposer {
  const speed = scrollSpeed(y, scroller.getBoundingClientRect());
  const timer = setInterval(() => {
    const before = scroller.scrollTop;
    scroller.scrollTop += speed;
    if (scroller.scrollTop === before) clearInterval(timer);
    else onScrolled();
  }, TICK_MS);
  return () => clearInterval(timer);
}
