import { LOCAL_SERVER_URL } from "./addresses.ts";
import type { IpcErrorResult } from "./IpcErrorResult.ts";
import type { OrvApp, Platform } from "./OrvApp.ts";
import type { Transport } from "./Transport.ts";

/** Throws a failure of the main process again. One without a message is handed on as an ordinary answer. */
function checkAnswer(answer: unknown): unknown {
  const failure = (answer as Partial<IpcErrorResult> | undefined)?.error;
  if (typeof failure?.message !== "string" || failure.message === "") return answer;
  const { message, code, externCode, sourceStack, isNetworkError, networkStatus } = failure;
  const error = Object.assign(new Error(message), { code, externCode, sourceStack, isNetworkError, networkStatus });
  console.error(error);
  throw error;
}

function readPlatform(userAgent: string): Platform {
  return {
    isMac: userAgent.includes("Macintosh"),
    isWindows: userAgent.includes("Windows"),
    isLinux: userAgent.includes("Linux"),
    isAndroid: false,
    isIOS: false,
  };
}

/** The bridge of a page of ours. `switches` are the ones that its window was created with. */
export function createOrvApp(transport: Transport, switches: readonly string[]): OrvApp {
  const valueOf = (prefix: string) => switches.findLast((item) => item.startsWith(prefix))?.slice(prefix.length);
  const port = valueOf("--localhost-port=");

  const invokeApi = async <T>(channel: string, ...args: unknown[]) =>
    checkAnswer(await transport.invoke(channel, args)) as T;
  const invokeApiSync = <T>(channel: string, ...args: unknown[]) =>
    checkAnswer(transport.invokeSync(channel, args)) as T;
  const invokeRaw = <T>(channel: string, ...args: unknown[]) => transport.invoke(channel, args) as Promise<T>;
  const start = (channel: string, ...args: unknown[]): void => {
    transport
      .invoke(channel, args)
      .then(checkAnswer, console.error)
      .catch(() => {
        // checkAnswer has written the failure to the console, and nobody waits for this request.
      });
  };
  const send = (channel: string, ...args: unknown[]) => transport.send(channel, args);

  return {
    isDesktopApp: true,
    hasSystemFrame: valueOf("--system-frame") !== undefined,
    isMainWindow: valueOf("--main-window") !== undefined,
    ...(port !== undefined && { localhostPort: Number.parseInt(port, 10) }),
    defaultServerUrl: LOCAL_SERVER_URL,
    version: String(import.meta.env.VITE_APP_VERSION),
    appPath: "",
    getResourcesPath: () => "",
    isDev: valueOf("--dev=") === "1",
    isMobile: false,
    platform: readPlatform(navigator.userAgent),
    windowManager: {
      sendToMain: send,
      sendMessage: send,
      toggleMaximize: () => start("window.toggleMaximize"),
      toggleFullScreen: () => start("window.toggleFullScreen"),
      minimizeWindow: () => start("window.minimize"),
      closeWindow: () => start("window.closeWindow"),
      endOtherWindows: (isCertain) => invokeApi("window.endOthers", isCertain),
      isFullScreen: () => invokeApi("window.isFullScreen"),
      isMaximized: () => invokeApi("window.isMaximized"),
      showSystemMenu: (x, y) => invokeApi("window.showSystemMenu", x, y),
      executeCommand: (command) => start("executeCommand", command),
      openInNewWindow: (category, kbGuid, docGuid) => start("openInNewWindow", category, kbGuid, docGuid),
      editImage: async (dataURI, imageName, callbackName) => start("editImage", dataURI, imageName, callbackName),
      gotoThirdpartyAuth: (url, options) => start("gotoThirdpartyAuth", url, options),
      bindQQ: (url, options) => start("bindQQ", url, options),
      exportPdf: (category, kbGuid, docGuid, title, options = {}) =>
        start("exportPdf", category, kbGuid, docGuid, title, options),
      exportPhoto: (category, kbGuid, docGuid, title, options = {}) =>
        start("exportPhoto", category, kbGuid, docGuid, title, options),
      cancelExport: (docGuid) => start("cancelExport", docGuid),
      exportMarkdown: (title, markdownText, docGuid, options = {}) =>
        start("exportMarkdown", title, markdownText, docGuid, options),
      saveFile: (fileName, data, id1, id2, callbackName) => start("saveFile", fileName, data, id1, id2, callbackName),
      checkUpdate: () => invokeApi("checkUpdate"),
      quitAndInstall: () => start("quitAndInstall"),
    },
    settings: {
      set: (key, value) => void invokeApiSync("settings.setSync", key, value),
      get: (key) => invokeApiSync("settings.getSync", key),
      getLanguage: () => invokeApiSync("settings.getLanguage"),
      setLanguage: (language) => invokeApi("settings.setLanguage", language),
    },
    crypto: {
      rsaEncrypt: (data, key) => invokeRaw("orv-rsa-encrypt", data, key),
      rsaDecrypt: (data, key) => invokeRaw("orv-rsa-decrypt", data, key),
      rsaGenerate: () => invokeRaw("orv-rsa-generate"),
      getCredentialKey: () => invokeRaw("orv-credential-key"),
    },
    utils: {
      corsFetch: (request) => invokeApi("remote.corsFetch", request),
      shell: {
        openFile: (bytes, ext, name) => invokeApi("file.openFile", bytes, ext, name),
        saveFile: (bytes, ext, name) => invokeApi("file.saveFile", bytes, ext, name),
        editFile: (bytes, ext, name) => invokeApi("file.editFile", bytes, ext, name),
        saveFiles: (items) => invokeApi("file.saveFiles", items),
        readFile: (path) => invokeApi("file.readFile", path),
        writeFile: (path, bytes) => invokeApi("file.writeFile", path, bytes),
        showSaveDialog: (defaultName, filters) => invokeApi("dialog.showSaveDialog", defaultName, filters),
        showOpenDialog: (filters, properties) => invokeApi("dialog.showOpenDialog", filters, properties),
      },
      watchFile: {
        watchFile: (path) => invokeApi("file.watchFile", path),
        unwatchFile: (key) => invokeApi("file.unwatchFile", key),
        loadWatchedFile: (key) => invokeApi("file.loadWatchedFile", key),
      },
      clipboard: { readDoc: () => invokeApi("clipboard.readDoc") },
      appLocker: {
        lockApp: () => invokeApi("app.locked", true),
        unlockApp: () => invokeApi("app.locked", false),
      },
    },
  };
}
