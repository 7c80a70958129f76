// "bridge.js": gives the pages of the browser deployment the `orvApp` that the desktop shell would give them.
import { createOrvApp } from "../createOrvApp.ts";
import { exposeOrvApp } from "../exposeOrvApp.ts";
import { browserTransport } from "./browserTransport.ts";

/** One page at a time is the main window. The browser hands the lock on when that page goes. */
function applyForMainWindow(onElected: () => void): void {
  const page = new URLSearchParams(location.search).get("page");
  if (page === "note" || page === "view") return;
  // Without a secure context there are no locks, and no sync worker whose requests two pages could both answer.
  if (!isSecureContext) return onElected();
  void navigator.locks.request("orv-main-window", () => new Promise<never>(onElected));
}

if (!Object.hasOwn(window, "orvApp")) {
  let isMainWindow = false;
  applyForMainWindow(() => (isMainWindow = true));
  exposeOrvApp({
    ...createOrvApp(browserTransport, []),
    isDesktopApp: false,
    defaultServerUrl: location.origin,
    get isMainWindow() {
      return isMainWindow;
    },
  });
}
