const DRAG_THRESHOLD_PX = 4;

/** Calls `start` when the pointer moves away with the button still down. A press that stays put remains a click. */
export function watchForDrag(press: MouseEvent, start: (move: MouseEvent) => void): void {
  // Neither the browser nor the editor is to begin a selection.
  press.preventDefault();
  press.stopPropagation();
  const listening = new AbortController();
  const move = (event: MouseEvent) => {
    if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < DRAG_THRESHOLD_PX) return;
    listening.abort();
    if (event.buttons === 1) start(event);
  };
  document.addEventListener("mousemove", move, { signal: listening.signal });
  document.addEventListener("mouseup", () => listening.abort(), { signal: listening.signal, capture: true });
}
