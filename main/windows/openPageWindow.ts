import type { MainContext } from "../start/MainContext.ts";
import { getAssetPath } from "../start/paths.ts";
import { toOutsideUrl } from "../start/toOutsideUrl.ts";
import { applyProxySettings } from "../settings/proxySettings.ts";
import type { ShellWindow, WindowOptions } from "../shell/Shell.ts";
import { askBeforeClosing } from "./endPages.ts";
import { followUnlockedNotes } from "./unlockedNotes.ts";

export function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url) && URL.canParse(url);
}

/** The frame of the main window and of note windows. */
export function noteFrame(): WindowOptions["frame"] {
  return process.platform !== "darwin" && process.env.SHOW_TITLE_BAR === "1" ? "system" : "own";
}

/**
 * A window under the present proxy settings. Web addresses that its page wants to open go to the system's browser.
 *
 * @param stays Takes the place of closing the window, and answers whether it did.
 */
export async function openPageWindow(
  context: MainContext,
  options: WindowOptions,
  stays?: () => boolean,
): Promise<ShellWindow> {
  await applyProxySettings(context);
  const { bridge } = options;
  const isFramed = options.frame === "system" || context.shell.alwaysFrames;
  if ("switches" in bridge && isFramed) bridge.switches.push("--system-frame");
  const window = await context.shell.createWindow({ iconPath: getAssetPath("icon.png"), ...options });
  if ("switches" in options.bridge) {
    askBeforeClosing(context.shell, window, { parent: options.parent, stays });
    followUnlockedNotes(window);
  }
  window.events.on("openRequested", (url) => {
    if (isWebAddress(url)) context.shell.openExternal(toOutsideUrl(context, url));
  });
  return window;
}

/** Starts a load without waiting for it. A window whose page cannot be loaded stays open and says so itself. */
export function startLoading({ log }: MainContext, window: ShellWindow, url: string): void {
  window.load(url).catch((error: unknown) => log.error("failed to load a page: ", error));
}
