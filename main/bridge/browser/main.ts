// "bridge.js": gives the pages of the browser deployment the `orvApp` that the desktop shell would give them.
import "../../../scripts/polyfills.mjs";
import { KEY_OPEN_DESKTOP_ALWAYS, readLastTheme, refuseDrop } from "../../../base/index.ts";
import { createOrvApp } from "../createOrvApp.ts";
import { exposeOrvApp } from "../exposeOrvApp.ts";
import { browserTransport } from "./browserTransport.ts";

const DESKTOP_WIDTH_PX = 1024;

/** One page at a time is the main window. The browser hands the lock on when that page goes. */
function applyForMainWindow(onElected: () => void): void {
  const page = new URLSearchParams(location.search).get("page");
  if (page === "note" || page === "view") return;
  // Without a secure context there are no locks, and no sync worker whose requests two pages could both answer.
  if (!isSecureContext) return onElected();
  void navigator.locks.request("orv-main-window", () => new Promise<never>(onElected));
}

/** The layout that was chosen in the settings. Without a choice only a phone gets the mobile one, and no tablet. */
function chooseLayout(): "desktop" | "mobile" {
  const isPhone = navigator.userAgent.includes("Mobile") && !navigator.userAgent.includes("iPad");
  const chosen = localStorage.getItem(KEY_OPEN_DESKTOP_ALWAYS);
  if (chosen === "false" || (isPhone && chosen !== "true")) return "mobile";
  // A phone then shows the page at a desktop's width, zoomed out.
  const viewport = `width=${DESKTOP_WIDTH_PX}, initial-scale=${screen.width / DESKTOP_WIDTH_PX}`;
  if (isPhone) document.querySelector("meta[name=viewport]")?.setAttribute("content", viewport);
  return "desktop";
}

// The application loads for a while, and a white page would dazzle. The image editor is always dark.
const schemes = document.querySelector("meta[name=color-scheme][content='light dark']");
schemes?.setAttribute("content", readLastTheme() ?? "light dark");

if (!Object.hasOwn(window, "orvApp")) {
  for (const type of ["dragover", "drop"] as const) addEventListener(type, refuseDrop);
  let isMainWindow = false;
  applyForMainWindow(() => (isMainWindow = true));
  exposeOrvApp({
    ...createOrvApp(browserTransport, []),
    isDesktopApp: false,
    isMobile: chooseLayout() === "mobile",
    defaultServerUrl: location.origin,
    hasSystemFrame: true,
    get isMainWindow() {
      return isMainWindow;
    },
  });
}
