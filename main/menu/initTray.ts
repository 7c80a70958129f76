import type { MainContext } from "../start/MainContext.ts";
import { getAssetPath } from "../start/paths.ts";
import { quitWhenSaved } from "../windows/endPages.ts";

const ICON_FILES: Partial<Record<NodeJS.Platform, string>> = { darwin: "trayTemplate.png", win32: "tray.ico" };

/** Called once per run: the tray keeps the texts that it was created with. */
export function initTray({ shell, translator }: MainContext, showMainWindow: () => void): void {
  const menu = [
    { label: translator.text("menu.open"), click: showMainWindow },
    { label: translator.text("menu.quit"), click: () => void quitWhenSaved({ shell, translator }) },
  ];
  shell.createTray({
    iconPath: getAssetPath("icons", "tray", ICON_FILES[process.platform] ?? "tray.png"),
    tooltip: translator.text("app.name"),
    menu: process.platform === "darwin" ? undefined : menu,
    click: showMainWindow,
  });
}
