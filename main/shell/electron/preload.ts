// Runs in every window before its page, apart from the page's own scripts.
import { contextBridge, ipcRenderer } from "electron";
import { toErrorMessage } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import { createOrvApp } from "../../bridge/createOrvApp.ts";
import { installLoginRelay } from "../../bridge/loginRelay.ts";
import { MAIN_EVENT_NAMES, type MainEventName, relayMainEvent } from "../../bridge/relayMainEvent.ts";
import type { Transport } from "../../bridge/Transport.ts";

const LOGIN_SWITCH = "--login-origin=";

/** Electron tells the channel before what the handler said. */
function withoutChannel(error: unknown): Error {
  return new Error(toErrorMessage(error).replace(/^Error invoking remote method '[^']*': (?:\w*Error: )?/, ""));
}

const transport: Transport = {
  invoke: (channel, args) =>
    ipcRenderer.invoke(channel, ...args).catch((error: unknown) => Promise.reject(withoutChannel(error))),
  invokeSync: (channel, args): unknown => ipcRenderer.sendSync(channel, ...args),
  send: (channel, args) => ipcRenderer.send(channel, ...args),
};

const loginOrigin = process.argv.find((arg) => arg.startsWith(LOGIN_SWITCH))?.slice(LOGIN_SWITCH.length);
if (loginOrigin !== undefined) {
  installLoginRelay(loginOrigin, transport.send);
} else if (location.origin === PAGE_ORIGIN) {
  for (const event of Object.keys(MAIN_EVENT_NAMES) as MainEventName[]) {
    ipcRenderer.on(event, (_event, ...args: unknown[]) => relayMainEvent(event, args));
  }
  contextBridge.exposeInMainWorld("orvApp", createOrvApp(transport, process.argv));
}
