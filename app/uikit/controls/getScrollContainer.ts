/** The element itself or its nearest ancestor that scrolls vertically, else the body. */
export function getScrollContainer(element: Element): Element {
  for (let current: Element | null = element; current; current = current.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(current).overflowY)) return current;
  }
  return document.body;
}
