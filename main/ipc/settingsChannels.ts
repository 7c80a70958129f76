import { matchLanguage } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import type { MainWindow } from "../windows/MainWindow.ts";
import { handleApi, handleApiSync } from "./handleApi.ts";

/** The stored language, else the system's. */
export function getLanguage({ settings, shell }: MainContext): string {
  return settings.getText("language") || matchLanguage(shell.getLocale());
}

export function registerSettingsChannels(context: MainContext, mainWindow: MainWindow): void {
  const { settings, translator, log } = context;
  handleApiSync(context, "settings.setSync", (_sender, key: string, value: unknown) => settings.set(key, value));
  handleApiSync(
    context,
    "settings.getSync",
    (_sender, key: string, fallback?: unknown) => settings.get(key) ?? fallback,
  );
  handleApiSync(context, "settings.getLanguage", () => getLanguage(context));
  handleApi(context, "settings.setLanguage", (_sender, wanted: string) => {
    const language = matchLanguage(wanted);
    log.info(`change language: ${language}`);
    settings.set("language", language);
    translator.changeLanguage(language);
    mainWindow.buildMenu();
  });
}
