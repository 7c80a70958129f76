import type { MainContext } from "../start/MainContext.ts";
import type { MenuItem, ShellWindow } from "../shell/Shell.ts";
import { FEEDBACK_URL } from "./outsideLinks.ts";

/** The popup menu that stands in for the menu bar of a frameless window. */
export function buildSystemMenu({ shell, translator }: MainContext, window: ShellWindow): MenuItem[] {
  return [
    { label: translator.text("menu.sendFeedback"), click: () => shell.openExternal(FEEDBACK_URL) },
    { label: translator.text("menu.toggleDevTools"), role: "toggleDevTools" },
    { label: translator.text("menu.about"), click: () => window.sendEvent("menuItemClicked", ["menu.about"]) },
    { type: "separator" },
    { label: translator.text("menu.quit"), click: () => shell.quit() },
  ];
}
