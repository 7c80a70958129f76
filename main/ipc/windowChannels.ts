import { Logger } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import { buildSystemMenu } from "../menu/buildSystemMenu.ts";
import { applyProxySettings } from "../settings/proxySettings.ts";
import { appLock } from "../windows/appLock.ts";
import { endOtherPages } from "../windows/endPages.ts";
import { handleApi } from "./handleApi.ts";

/** Pages draw their own window buttons; these requests act on the window of the page that sends them. */
export function registerWindowChannels(context: MainContext): void {
  handleApi(context, "window.toggleMaximize", (window) => {
    if (!window) return;
    const { fullScreen, maximized } = window.getState();
    if (fullScreen) window.setFullScreen(false);
    if (fullScreen || maximized) window.unmaximize();
    else window.maximize();
  });
  handleApi(context, "window.toggleFullScreen", (window) => {
    setImmediate(() => window?.setFullScreen(!window.getState().fullScreen));
  });
  handleApi(context, "window.minimize", (window) => {
    if (window && !window.getState().minimized) window.minimize();
  });
  handleApi(context, "window.closeWindow", (window) => window?.close());
  handleApi(context, "window.endOthers", (window, isCertain: boolean) => {
    appLock.dismissWaiting();
    return endOtherPages(window, isCertain);
  });
  handleApi(context, "window.isMaximized", (window) => window?.getState().maximized ?? false);
  handleApi(context, "window.isFullScreen", (window) => window?.getState().fullScreen ?? false);

  handleApi(context, "window.showSystemMenu", (window, x: number, y: number) => {
    window?.popupMenu(buildSystemMenu(context, window), x, y);
  });

  handleApi(context, "executeCommand", (window, command: string) => {
    if (command === "paste") {
      window?.paste();
      console.log("execute paste");
    } else if (command === "applyProxySettings") {
      applyProxySettings(context).catch((err: unknown) => Logger.error("failed to apply proxy settings", { err }));
      console.log("execute apply proxy settings");
    }
  });
}
