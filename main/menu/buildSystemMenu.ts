import type { MainContext } from "../start/MainContext.ts";
import type { MenuItem, ShellWindow } from "../shell/Shell.ts";
import { quitWhenSaved } from "../windows/endPages.ts";
import { openFeedbackPage } from "./outsideLinks.ts";

/** The popup menu that stands in for the menu bar of a frameless window. */
export function buildSystemMenu(context: MainContext, window: ShellWindow): MenuItem[] {
  const { translator } = context;
  return [
    { label: translator.text("menu.sendFeedback"), click: () => openFeedbackPage(context) },
    { label: translator.text("menu.toggleDevTools"), role: "toggleDevTools" },
    { label: translator.text("menu.about"), click: () => window.sendEvent("menuItemClicked", ["menu.about"]) },
    { type: "separator" },
    { label: translator.text("menu.quit"), click: () => void quitWhenSaved(context) },
  ];
}
