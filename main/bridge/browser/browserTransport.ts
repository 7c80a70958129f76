import { matchLanguage, rsaDecrypt, rsaEncrypt, rsaGenerate } from "../../../base/index.ts";
import { noteWindowQuery } from "../addresses.ts";
import { fetchForPage } from "../fetchForPage.ts";
import { type LoginChannel, loginChannelOf } from "../loginRelay.ts";
import type { Transport } from "../Transport.ts";
import { download, downloadAndReport } from "./download.ts";
import { loadCredentialKey } from "./loadCredentialKey.ts";
import { pasteClipboard } from "./pasteClipboard.ts";

const SETTINGS_PREFIX = "orv-setting.";
const CLOSED_CHECK_MS = 1000;

function getSetting(key: string): unknown {
  const text = localStorage.getItem(SETTINGS_PREFIX + key);
  return text === null ? undefined : JSON.parse(text);
}

function setSetting(key: string, value: unknown): void {
  if (value === undefined) localStorage.removeItem(SETTINGS_PREFIX + key);
  else localStorage.setItem(SETTINGS_PREFIX + key, JSON.stringify(value));
}

/** Shows an outside page and hands the result that it posts to its opener to a global function of this page. */
function openOutsidePage(url: string, size: { width: number; height: number }, channel: LoginChannel, callback = "") {
  const popup = window.open(url, "_blank", `width=${size.width},height=${size.height}`);
  if (!popup) throw new Error("the browser did not let the window open");
  const listen = async (event: MessageEvent) => {
    if (event.source !== popup || loginChannelOf(event, new URL(url).origin) !== channel) return;
    if (callback) await (Reflect.get(window, callback) as (result: unknown) => unknown)(event.data);
    popup.close();
  };
  window.addEventListener("message", listen);
  // No event tells an opener that its window was closed.
  const timer = setInterval(() => {
    if (!popup.closed) return;
    clearInterval(timer);
    window.removeEventListener("message", listen);
  }, CLOSED_CHECK_MS);
}

async function closeWindow(): Promise<void> {
  if (((await window.pageEnding?.mayEnd()) ?? "yes") !== "yes") return;
  await window.pageEnding?.end();
  window.close();
}

const handlers: Record<string, (...args: never[]) => unknown> = {
  "window.isFullScreen": () => document.fullscreenElement !== null,
  "window.isMaximized": () => false,
  "window.toggleFullScreen": () =>
    document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen(),
  "window.closeWindow": closeWindow,
  "window.endOthers": () => true,
  "app.locked": () => {},
  executeCommand: (command: string) => (command === "paste" ? pasteClipboard() : undefined),
  openInNewWindow: (category: string, kbGuid: string, docGuid: string) =>
    void window.open(`/index.html${noteWindowQuery(category, kbGuid, docGuid)}`, "_blank", "noopener"),
  gotoThirdpartyAuth: (url: string, options: { successCallback?: string }) =>
    openOutsidePage(url, { width: 500, height: 600 }, "login_success", options.successCallback),
  bindQQ: (url: string, options: { size: { width: number; height: number }; resultCallback?: string }) =>
    openOutsidePage(url, options.size, "bind_qq_result", options.resultCallback),
  "settings.getSync": getSetting,
  "settings.setSync": setSetting,
  "settings.getLanguage": () => getSetting("language") || matchLanguage(navigator.language),
  "settings.setLanguage": (language: string) => setSetting("language", matchLanguage(language)),
  "file.saveFile": download,
  "file.openFile": download,
  saveFile: downloadAndReport,
  "remote.corsFetch": fetchForPage,
  "orv-rsa-encrypt": rsaEncrypt,
  "orv-rsa-decrypt": rsaDecrypt,
  "orv-rsa-generate": rsaGenerate,
  "orv-credential-key": loadCredentialKey,
};

function invokeSync(channel: string, args: unknown[]): unknown {
  const handler = handlers[channel];
  if (!handler) throw new Error(`"${channel}" is not available in a browser`);
  return handler(...(args as never[]));
}

/** Answers a page's requests in the page itself, as far as a browser can. */
export const browserTransport: Transport = {
  invoke: async (channel, args) => invokeSync(channel, args),
  invokeSync,
  send: () => {
    // One-way messages answer the main process, and there is none.
  },
};
