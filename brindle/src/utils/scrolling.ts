/** The nearest element at or above the given one that scrolls vertically; the document element for the page. */
export function getScrollContainer(element: HTMLElement): HTMLElement {
  for (
    let current: HTMLElement | null = element;
    current && current !== document.body;
    current = current.parentElement
  ) {
    if (/auto|scroll/i.test(getComputedStyle(current).overflowY)) return current;
  }
  return document.documentElement;
}

export function scrollIntoView(
  element: (Element & { scrollIntoViewIfNeeded?: () => void }) | null | undefined,
  ifNeeded = false,
  options: ScrollIntoViewOptions = { behavior: "auto", block: "nearest", inline: "nearest" },
): void {
  if (ifNeeded && element?.scrollIntoViewIfNeeded) element.scrollIntoViewIfNeeded();
  else element?.scrollIntoView(options);
}

function easeInOut(progress: number): number {
  return progress < 0.5 ? 2 * progress ** 2 : 1 - 2 * (1 - progress) ** 2;
}

/** Scrolls the element's scroll container to the position `to`. */
export async function animatedScrollTo(element: HTMLElement, to: number, durationMs = 300): Promise<void> {
  const container = getScrollContainer(element);
  const from = container.scrollTop;
  const start = performance.now();
  for (;;) {
    await new Promise(requestAnimationFrame);
    const elapsedMs = performance.now() - start;
    if (elapsedMs >= durationMs) break;
    container.scrollTop = Math.floor(from + (to - from) * easeInOut(elapsedMs / durationMs));
  }
  container.scrollTop = to;
}
