import {
  app,
  BrowserWindow,
  ipcMain,
  Menu,
  nativeTheme,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  Tray,
} from "electron";
import type { IpcMainEvent, IpcMainInvokeEvent } from "electron";
import { Emitter } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import { findUserDataDir } from "../findUserDataDir.ts";
import type {
  CredentialStore,
  LaunchOptions,
  MenuItem,
  RequestHandler,
  Shell,
  ShellEvents,
  Size,
  TrayOptions,
  WindowOptions,
} from "../Shell.ts";
import { buildMenu, ElectronWindow, windowOf } from "./ElectronWindow.ts";

function callHandler(handler: RequestHandler, event: IpcMainEvent | IpcMainInvokeEvent, args: unknown[]): unknown {
  if (event.senderFrame?.origin !== PAGE_ORIGIN) throw new Error("not a page of this application");
  return handler(windowOf(BrowserWindow.fromWebContents(event.sender)), args);
}

/** The shell over Electron. It cannot be run where we test, so each member only hands on. */
export class ElectronShell implements Shell {
  readonly events = new Emitter<ShellEvents>();
  readonly userDataDir = findUserDataDir();
  /** Resolves when everything that must precede Electron's readiness is done. */
  readonly configured: Promise<void>;
  private markConfigured = () => {};
  /** A tray icon that nothing refers to is collected. */
  private tray: Tray | undefined;

  readonly credentials: CredentialStore = {
    protect: (secret) =>
      safeStorage.isEncryptionAvailable() ? safeStorage.encryptString(secret).toString("base64") : undefined,
    unprotect: (token) => safeStorage.decryptString(Buffer.from(token, "base64")),
  };

  constructor() {
    this.configured = new Promise((resolve) => (this.markConfigured = resolve));
    app.setPath("userData", this.userDataDir);
    if (process.platform === "win32") app.setAppUserModelId("app.orvella.desktop");
    protocol.registerSchemesAsPrivileged([
      {
        scheme: "http",
        privileges: { standard: true, secure: true, allowServiceWorkers: true, supportFetchAPI: true },
      },
    ]);
    app.on("second-instance", () => this.events.emit("secondStart"));
    app.on("activate", () => this.events.emit("activate"));
    app.on("window-all-closed", () => this.events.emit("allWindowsClosed"));
    app.on("before-quit", () => this.events.emit("beforeQuit"));
  }

  getLocale(): string {
    return app.getLocale();
  }

  handle(channel: string, handler: RequestHandler): void {
    ipcMain.handle(channel, (event, ...args: unknown[]) => callHandler(handler, event, args));
  }

  handleSync(channel: string, handler: RequestHandler): void {
    ipcMain.on(channel, (event, ...args: unknown[]) => (event.returnValue = callHandler(handler, event, args)));
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    return app.requestSingleInstanceLock();
  }

  async launch({ hostPorts, rewriteHeaders, proxyCredentials }: LaunchOptions): Promise<void> {
    const hostRules = Object.entries(hostPorts).map(([host, port]) => `MAP ${host} 127.0.0.1:${port}`);
    app.commandLine.appendSwitch("host-resolver-rules", hostRules.join(","));
    app.on("login", (event, _page, _request, { isProxy }, answer) => {
      const login = isProxy ? proxyCredentials() : undefined;
      if (!login) return;
      event.preventDefault();
      answer(login.user, login.password);
    });
    this.markConfigured();
    await app.whenReady();
    session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders, referrer }, answer) => {
      answer({ responseHeaders: (responseHeaders && rewriteHeaders(responseHeaders, referrer)) ?? responseHeaders });
    });
  }

  async getWorkArea(): Promise<Size> {
    return screen.getPrimaryDisplay().workAreaSize;
  }

  async createWindow(options: WindowOptions): Promise<ElectronWindow> {
    return new ElectronWindow(options);
  }

  setApplicationMenu(menus: MenuItem[]): void {
    Menu.setApplicationMenu(buildMenu(menus));
  }

  createTray({ iconPath, tooltip, menu, click }: TrayOptions): void {
    this.tray = new Tray(iconPath).on("click", click);
    this.tray.setToolTip(tooltip);
    if (menu) this.tray.setContextMenu(buildMenu(menu));
    nativeTheme.on("updated", () => this.tray?.setImage(iconPath));
  }

  setProxy(proxyRules: string): Promise<void> {
    return session.defaultSession.setProxy({ proxyRules });
  }

  openExternal(url: string): void {
    shell.openExternal(url).catch(console.error);
  }

  quit(): void {
    app.quit();
  }

  exit(relaunchArgs?: string[]): void {
    if (relaunchArgs) app.relaunch({ args: relaunchArgs });
    app.exit();
  }
}
