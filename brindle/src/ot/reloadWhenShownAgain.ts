import { isSafari } from "../utils/browser.ts";

/**
 * Safari keeps a page that is left for another one, but not its locks, and shows it as it was to who goes back. Other pages
 * may have gone on from what it left, so it is loaded anew.
 */
export function reloadWhenShownAgain(): void {
  if (!isSafari()) return;
  addEventListener("pageshow", ({ persisted }) => {
    if (!persisted) return;
    // It left its last words when it went. Left again, they would stand twice.
    for (const type of ["beforeunload", "pagehide"])
      addEventListener(type, (event) => event.stopImmediatePropagation(), { capture: true });
    // On a slow network the new page takes a while, and this one keeps nothing any more.
    document.documentElement.hidden = true;
    // Unlike `reload`, this never asks whether to send a shared note's login again. To a hash it would only scroll.
    location.replace(location.href.replace(/#.*/, ""));
  });
}
