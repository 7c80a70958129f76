/**
 * After a click, Safari marks nothing to which a script moves the focus: neither the entry of a menu nor the folder that an
 * arrow key leads to. Other browsers go by what was used last, keys or the pointer.
 */
export function markFocusOfKeys(): void {
  const { focus } = HTMLElement.prototype;
  let isByKey = false;
  addEventListener("keydown", () => (isByKey = true), { capture: true });
  addEventListener("pointerdown", () => (isByKey = false), { capture: true });
  HTMLElement.prototype.focus = function focusVisibly(options) {
    focus.call(this, isByKey ? { focusVisible: true, ...options } : options);
  };
}
