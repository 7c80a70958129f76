/** Beyond its ends the content follows the finger this slowly, as if on a rubber band. */
const RESISTANCE = 3;

/**
 * Lets a finger pull the content of a scrolling element beyond its ends; between them the browser scrolls. At the end
 * of a touch the content springs back, and `onRelease` learns how far out it was in px: positive beyond the top,
 * negative beyond the bottom.
 */
export function followPull(scroller: HTMLElement, content: HTMLElement, onRelease: (pullPx: number) => void): void {
  let start = { y: 0, scrollTop: 0, maxScrollTop: 0 };

  const getPullPx = ({ changedTouches: [touch] }: TouchEvent) => {
    const wanted = start.scrollTop + start.y - (touch?.clientY ?? start.y);
    return (Math.max(0, Math.min(wanted, start.maxScrollTop)) - wanted) / RESISTANCE;
  };
  const springBack = () => Object.assign(content.style, { transition: "", translate: "" });
  const on = (type: `touch${"start" | "move" | "end" | "cancel"}`, listener: (event: TouchEvent) => void) =>
    scroller.addEventListener(type, listener, { passive: true });

  on("touchstart", ({ changedTouches: [touch] }) => {
    const { scrollTop, scrollHeight, clientHeight } = scroller;
    start = { y: touch?.clientY ?? 0, scrollTop, maxScrollTop: scrollHeight - clientHeight };
  });
  on("touchmove", (event) =>
    Object.assign(content.style, { transition: "none", translate: `0 ${getPullPx(event)}px` }),
  );
  on("touchcancel", springBack);
  on("touchend", (event) => {
    springBack();
    onRelease(getPullPx(event));
  });
}
