const LONG_PRESS_MS = 500;
/** No finger rests quite still. */
const MAX_MOVE_PX = 10;

/**
 * Safari on iPhones and iPads sends "contextmenu" for a mouse, but not for a finger. This does so for one that rests on a
 * row or a tab. Anywhere else a long press is Safari's, which selects text.
 */
export function openMenusByLongPress(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { clientX: 0, clientY: 0 };
  let isMenuOpen = false;

  const handleStart = ({ target, touches }: TouchEvent) => {
    clearTimeout(timer);
    isMenuOpen = false;
    const finger = touches[0];
    if (!finger || touches.length > 1 || !(target instanceof Element)) return;
    if (!target.closest("[role=row], [role=treeitem], [role=tab]")) return;
    start = { clientX: finger.clientX, clientY: finger.clientY };
    timer = setTimeout(() => {
      // Only a view that has a menu refuses an event of ours.
      isMenuOpen = !target.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true, ...start }));
    }, LONG_PRESS_MS);
  };
  const handleMove = ({ touches }: TouchEvent) => {
    const { clientX, clientY } = touches[0] ?? start;
    if (Math.hypot(clientX - start.clientX, clientY - start.clientY) > MAX_MOVE_PX) clearTimeout(timer);
  };
  const handleEnd = (event: TouchEvent) => {
    clearTimeout(timer);
    // Its click would choose the entry under the finger, or close the menu.
    if (isMenuOpen) event.preventDefault();
  };

  addEventListener("touchstart", handleStart, { passive: true });
  addEventListener("touchmove", handleMove, { passive: true });
  addEventListener("touchend", handleEnd, { passive: false });
  addEventListener("touchcancel", () => clearTimeout(timer));
}
