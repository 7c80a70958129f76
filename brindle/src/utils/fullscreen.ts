type PrefixedElement = Element & { webkitRequestFullscreen?: () => void };
type PrefixedDocument = Document & { webkitExitFullscreen?: () => void; webkitFullscreenElement?: Element | null };

/** Resolves with 0 where the page cannot go full screen. */
export async function requestFullscreen(element: PrefixedElement): Promise<void | 0> {
  if (document.fullscreenEnabled) return element.requestFullscreen();
  return element.webkitRequestFullscreen ? element.webkitRequestFullscreen() : 0;
}

export async function exitFullscreen(): Promise<void> {
  const page: PrefixedDocument = document;
  if (page.fullscreenElement) await page.exitFullscreen();
  else page.webkitExitFullscreen?.();
}

/** The container in which a popup stays visible: outside the full-screen element nothing is drawn. */
export function fixContainerForFullscreen(container: Element): Element {
  const page: PrefixedDocument = document;
  const shown = page.fullscreenElement ?? page.webkitFullscreenElement;
  return shown && page.body.contains(container) && !shown.contains(container) ? shown : container;
}

export function isDarkMode(): boolean {
  return matchMedia("(prefers-color-scheme: dark)").matches;
}
