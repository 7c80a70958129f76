import type { MainContext } from "../start/MainContext.ts";
import type { ProxyCredentials } from "../shell/Shell.ts";
import type { SettingsStore } from "./SettingsStore.ts";

function getProxySettings(settings: SettingsStore) {
  return {
    enabled: settings.get("proxy.enabled") === "1",
    server: settings.getText("proxy.server"),
    user: settings.getText("proxy.user"),
    password: settings.getText("proxy.password"),
  };
}

/** The empty text means direct connections. */
export function getProxyRules(settings: SettingsStore): string {
  const { enabled, server } = getProxySettings(settings);
  return enabled ? server : "";
}

export function getProxyCredentials(settings: SettingsStore): ProxyCredentials | undefined {
  const { user, password } = getProxySettings(settings);
  if (user === "") return undefined;
  console.log("proxy login");
  return { user, password };
}

/** Gives the stored rules to the network session, which all windows share. */
export function applyProxySettings({ shell, settings }: MainContext): Promise<void> {
  return shell.setProxy(getProxyRules(settings));
}
