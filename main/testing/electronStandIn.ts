// As much of Electron's main process as the adapter's duties need. Its program can't be run where the tests run, so this
// holds what its documents promise; `Pick` ties the names to its types.
import { EventEmitter } from "node:events";
import type * as Electron from "electron";

const windows = new Set<BrowserWindow>();

function cancelable() {
  return {
    defaultPrevented: false,
    preventDefault() {
      this.defaultPrevented = true;
    },
  };
}

class App extends EventEmitter {
  isPackaged = false;
  commandLine = { appendSwitch() {} };
  setName() {}
  setPath() {}
  setAppUserModelId() {}
  whenReady = () => Promise.resolve();

  /** Any window that refuses to close calls the quitting off. */
  quit(): void {
    this.emit("before-quit", cancelable());
    for (const window of windows) window.close();
    if (windows.size === 0) process.exit();
  }
}

class WebContents extends EventEmitter {
  setWindowOpenHandler() {}
  /** Its page is blank. */
  executeJavaScript = async () => undefined;
}

export class BrowserWindow extends EventEmitter {
  static getAllWindows = () => [...windows];
  static fromWebContents = () => null;
  readonly webContents = new WebContents();
  readonly log: string[] = [];

  constructor(readonly options: Electron.BrowserWindowConstructorOptions) {
    super();
    windows.add(this);
  }

  isDestroyed = () => !windows.has(this);
  isNormal = () => true;
  getBounds = () => this.options;
  show = () => void this.log.push("show");
  reload = () => void this.log.push("reload");
  removeMenu = () => void this.log.push("no menu");

  close(): void {
    const event = cancelable();
    this.emit("close", event);
    if (!event.defaultPrevented) this.destroy();
  }

  destroy(): void {
    if (!windows.delete(this)) return;
    this.log.push("closed");
    this.emit("closed");
    if (windows.size === 0) app.emit("window-all-closed");
  }
}

const display = { workArea: { x: 0, y: 0, width: 1400, height: 900 } };

export const app = new App();
export const dialog = {
  saved: undefined as Electron.SaveDialogOptions | undefined,
  async showSaveDialog(_window: unknown, options: Electron.SaveDialogOptions) {
    this.saved = options;
    return { canceled: true, filePath: "" };
  },
};
export const ipcMain = new EventEmitter();
export const Menu = { setApplicationMenu() {}, buildFromTemplate: () => ({}) };
export const screen = { getPrimaryDisplay: () => display, getAllDisplays: () => [display] };
export const session = {
  defaultSession: {
    setPermissionCheckHandler() {},
    setPermissionRequestHandler() {},
    webRequest: { onHeadersReceived() {} },
    cookies: { set: async () => {} },
    setProxy: async () => {},
    closeAllConnections: async () => {},
  },
};
export const [clipboard, nativeTheme, Notification, safeStorage, shell, Tray] = Array.from({ length: 6 }, () => ({}));
