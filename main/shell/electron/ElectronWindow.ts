import { join } from "node:path";
import {
  type BaseWindow,
  BrowserWindow,
  clipboard,
  dialog,
  Menu,
  type MenuItemConstructorOptions,
  type OpenDialogOptions,
} from "electron";
import { Emitter } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type { DialogFilter } from "../../bridge/OrvApp.ts";
import { matchesAccelerator } from "../matchesAccelerator.ts";
import type { MenuItem, PrintOptions, ShellWindow, WindowEvents, WindowOptions, WindowState } from "../Shell.ts";

const isMac = process.platform === "darwin";
/** The page has left for another one. */
const LOAD_ABORTED = -3;
/** A page that hangs must not keep its window. */
const END_MS = 3000;
const windows = new WeakMap<BaseWindow, ElectronWindow>();

export function windowOf(native: BaseWindow | null | undefined): ElectronWindow | undefined {
  return native ? windows.get(native) : undefined;
}

function toTemplate({ click, submenu, enabled = true, visible = true, ...rest }: MenuItem): MenuItemConstructorOptions {
  return {
    ...rest,
    enabled,
    visible,
    // Set for others, it would take the keys of undo, copy and paste from the page.
    ...(!enabled && { registerAccelerator: false }),
    acceleratorWorksWhenHidden: false,
    ...(click && { click: (_item, focused) => click(windowOf(focused)) }),
    ...(submenu && { submenu: submenu.map(toTemplate) }),
  };
}

export function buildMenu(items: MenuItem[]): Menu {
  return Menu.buildFromTemplate(items.map(toTemplate));
}

/** One window of Electron behind the shell's port. */
export class ElectronWindow implements ShellWindow {
  readonly events = new Emitter<WindowEvents>();
  private readonly native: BrowserWindow;
  private readonly isForeign: boolean;
  /** It closes without being asked. */
  private isEnding = false;

  constructor({
    bounds,
    frame,
    bridge,
    hidden,
    offscreen,
    fixedSize,
    parent,
    backgroundColor,
    iconPath,
  }: WindowOptions) {
    const native = new BrowserWindow({
      ...bounds,
      ...(frame === "own" && (isMac ? { titleBarStyle: "hidden" } : { frame: false })),
      show: !hidden && !offscreen,
      resizable: !fixedSize,
      parent: parent instanceof ElectronWindow ? parent.open : undefined,
      backgroundColor,
      ...(iconPath && { icon: iconPath }),
      webPreferences: {
        devTools: !offscreen,
        backgroundThrottling: !offscreen,
        // Its dictionaries would come from the browser maker's server, and nothing here offers its suggestions.
        spellcheck: false,
        preload: join(import.meta.dirname, "electronPreload.cjs"),
        additionalArguments: "switches" in bridge ? bridge.switches : [`--login-origin=${bridge.loginOrigin}`],
      },
    });
    this.native = native;
    this.isForeign = "loginOrigin" in bridge;
    this.hideForeignMenu();
    windows.set(native, this);
    const { events } = this;
    const reportBounds = () => native.isNormal() && events.emit("boundsChanged", native.getBounds());
    native.on("move", reportBounds).on("resize", reportBounds);
    native.on("maximize", () => events.emit("maximizedChanged", true));
    native.on("unmaximize", () => events.emit("maximizedChanged", false));
    native.on("close", (event) => {
      if (!this.isEnding) events.emit("closeRequested", () => event.preventDefault());
    });
    native.on("closed", () => events.emit("closed"));
    native.on("restore", () => events.emit("restored"));
    const page = native.webContents;
    page.on("did-finish-load", () => events.emit("loaded"));
    // A window that waits for its page would stay unseen, with nobody to tell why.
    page.on("did-fail-load", (_event, code, _text, _url, isMainFrame) => {
      if (isMainFrame && code !== LOAD_ABORTED && !offscreen) native.show();
    });
    page.on("render-process-gone", (_event, { reason }) => {
      if (reason !== "clean-exit") this.reload();
    });
    page.on("devtools-opened", () => events.emit("devToolsOpened"));
    page.on("ipc-message", (_event, channel, ...args: unknown[]) => events.emit("message", channel, args));
    page.on("will-navigate", (event) => {
      if ("loginOrigin" in bridge || event.url.startsWith(`${PAGE_ORIGIN}/`)) return;
      event.preventDefault();
      events.emit("openRequested", event.url);
    });
    page.setWindowOpenHandler(({ url }) => {
      events.emit("openRequested", url);
      return { action: "deny" };
    });
  }

  /** A sign-in window has none of the application's menus. Electron gives all windows each new one. */
  hideForeignMenu(): void {
    if (this.isForeign) this.open?.removeMenu();
  }

  private get open(): BrowserWindow | undefined {
    return this.native.isDestroyed() ? undefined : this.native;
  }

  getState(): WindowState {
    const { open } = this;
    return { minimized: !!open?.isMinimized(), maximized: !!open?.isMaximized(), fullScreen: !!open?.isFullScreen() };
  }

  load = async (url: string) => this.native.loadURL(url);
  evaluate = async (script: string): Promise<unknown> => this.native.webContents.executeJavaScript(script);
  reload = () => this.open?.reload();
  show = () => this.open?.show();
  /** Where no tray icon shows, a hidden window could not be brought back: on Linux it stays in the task bar. */
  hide = () => (process.platform === "linux" ? this.open?.minimize() : this.open?.hide());
  focus = () => this.open?.focus();
  minimize = () => this.open?.minimize();
  restore = () => this.open?.restore();
  maximize = () => this.open?.maximize();
  unmaximize = () => this.open?.unmaximize();
  setFullScreen = (on: boolean) => this.open?.setFullScreen(on);
  close = () => this.open?.close();

  /** Electron's own `destroy` tells the page nothing, which would lose what it leaves behind at its end. */
  destroy(): void {
    const { open } = this;
    if (!open) return;
    this.isEnding = true;
    open.webContents.once("will-prevent-unload", (event) => event.preventDefault());
    const timer = setTimeout(() => this.open?.destroy(), END_MS);
    open.once("closed", () => clearTimeout(timer));
    open.close();
  }

  closeDevTools = () => this.open?.webContents.closeDevTools();
  paste = () => this.open?.webContents.paste();
  sendEvent = (event: string, args: unknown[]) => this.open?.webContents.send(event, ...args);
  capture = async () => (await this.native.webContents.capturePage()).toPNG();
  readClipboardHtml = async () => clipboard.readHTML();

  removeServiceWorkers(): Promise<void> {
    return this.native.webContents.session.clearStorageData({ origin: PAGE_ORIGIN, storages: ["serviceworkers"] });
  }

  async showSaveDialog(folder: string, name: string, filters: DialogFilter[]): Promise<string> {
    const { canceled, filePath } = await dialog.showSaveDialog(this.native, {
      defaultPath: join(folder, name),
      filters,
      properties: ["showOverwriteConfirmation"],
    });
    return canceled ? "" : filePath;
  }

  async showOpenDialog(filters: DialogFilter[], properties: string[]): Promise<string[]> {
    const options = { filters, properties: properties as OpenDialogOptions["properties"] };
    return (await dialog.showOpenDialog(this.native, options)).filePaths;
  }

  printToPdf({ marginInches: margin, ...options }: PrintOptions): Promise<Uint8Array> {
    const margins = { top: margin, bottom: margin, left: margin, right: margin };
    return this.native.webContents.printToPDF({ ...options, margins });
  }

  popupMenu(items: MenuItem[], x: number, y: number): void {
    buildMenu(items).popup({ window: this.open, x: Math.round(x), y: Math.round(y) });
  }

  registerShortcut(accelerator: string, action: () => void): void {
    this.open?.webContents.on("before-input-event", (event, { type, key, code, control, meta, alt, shift }) => {
      const press = { key, code, ctrlKey: control, metaKey: meta, altKey: alt, shiftKey: shift };
      if (type !== "keyDown" || !matchesAccelerator(press, accelerator, isMac)) return;
      event.preventDefault();
      action();
    });
  }
}
