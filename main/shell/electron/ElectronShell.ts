import { mkdirSync } from "node:fs";
import {
  app,
  BrowserWindow,
  ipcMain,
  Menu,
  nativeTheme,
  Notification,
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
import { placeOnScreen } from "../placeOnScreen.ts";
import { runOnExit } from "../runOnExit.ts";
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

const STRANGER = "not a page of this application";

/** All that a foreign page may do, such as a player embedded in a note. Left alone, Electron grants everything. */
const FOREIGN_PERMISSIONS = new Set(["fullscreen", "clipboard-sanitized-write"]);

function isAllowed(permission: string, pageUrl: string): boolean {
  return FOREIGN_PERMISSIONS.has(permission) || `${pageUrl}/`.startsWith(`${PAGE_ORIGIN}/`);
}

function isFromOurPage(event: IpcMainEvent | IpcMainInvokeEvent): boolean {
  return event.senderFrame?.origin === PAGE_ORIGIN;
}

function senderOf(event: IpcMainEvent | IpcMainInvokeEvent): ElectronWindow | undefined {
  return windowOf(BrowserWindow.fromWebContents(event.sender));
}

/** The shell over Electron. It cannot be run where we test, so each member only hands on. */
export class ElectronShell implements Shell {
  readonly events = new Emitter<ShellEvents>();
  readonly userDataDir = findUserDataDir();
  readonly runOnExit = runOnExit;
  readonly alwaysFrames = false;
  /** Resolves when everything that must precede Electron's readiness is done. */
  readonly configured: Promise<void>;
  private markConfigured = () => {};
  private quitting = false;
  private readonly triedLogins = new Set<string>();
  /** A tray icon that nothing refers to is collected. */
  private tray: Tray | undefined;

  readonly credentials: CredentialStore = {
    fileName: "secret.electron.json",
    protect: (secret) =>
      safeStorage.isEncryptionAvailable() ? safeStorage.encryptString(secret).toString("base64") : undefined,
    unprotect: (token) => safeStorage.decryptString(Buffer.from(token, "base64")),
  };

  constructor() {
    this.configured = new Promise((resolve) => (this.markConfigured = resolve));
    // Started by its script, the application would be "Electron" in the menu and in the credential store.
    app.setName("Orvella");
    // Electron refuses a folder that does not exist yet.
    mkdirSync(this.userDataDir, { recursive: true, mode: 0o700 });
    app.setPath("userData", this.userDataDir);
    // Windows shows notifications only of an id that it knows.
    if (process.platform === "win32") app.setAppUserModelId(app.isPackaged ? "app.orvella.desktop" : process.execPath);
    app.on("second-instance", () => this.events.emit("secondStart"));
    app.on("activate", () => this.events.emit("activate"));
    app.on("window-all-closed", () => this.events.emit("allWindowsClosed"));
    app.on("before-quit", () => {
      this.quitting = true;
      this.events.emit("beforeQuit");
      // A page that objects to being closed would call the quitting off, and nobody would be asked.
      for (const { webContents } of BrowserWindow.getAllWindows())
        webContents.once("will-prevent-unload", (event) => event.preventDefault());
    });
  }

  getLocale(): string {
    return app.getLocale();
  }

  handle(channel: string, handler: RequestHandler): void {
    ipcMain.handle(channel, (event, ...args: unknown[]) => {
      if (!isFromOurPage(event)) throw new Error(STRANGER);
      return handler(senderOf(event), args);
    });
  }

  handleSync(channel: string, handler: RequestHandler): void {
    ipcMain.on(channel, (event, ...args: unknown[]) => {
      // A refusal must be an answer too, or the page stays blocked for good.
      event.returnValue = isFromOurPage(event) ? handler(senderOf(event), args) : { error: { message: STRANGER } };
    });
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    return app.requestSingleInstanceLock();
  }

  async launch({ hostPorts, rewriteHeaders, pageCookie, proxyCredentials }: LaunchOptions): Promise<void> {
    const hostRules = Object.entries(hostPorts).map(([host, port]) => `MAP ${host} 127.0.0.1:${port}`);
    app.commandLine.appendSwitch("host-resolver-rules", hostRules.join(","));
    app.on("login", (event, _page, { url }, { isProxy, host, port }, answer) => {
      const login = isProxy ? proxyCredentials() : undefined;
      if (!login) return;
      event.preventDefault();
      // Several addresses ask at once. One that asks again was refused, and a proxy locks an account that keeps trying.
      const attempt = JSON.stringify([url, host, port, login]);
      if (this.triedLogins.has(attempt)) return answer();
      this.triedLogins.add(attempt);
      answer(login.user, login.password);
    });
    this.markConfigured();
    await app.whenReady();
    const [name, value] = pageCookie.split("=");
    await session.defaultSession.cookies.set({ url: PAGE_ORIGIN, name, value, httpOnly: true, sameSite: "strict" });
    session.defaultSession.setPermissionCheckHandler((_page, permission, origin) => isAllowed(permission, origin));
    session.defaultSession.setPermissionRequestHandler((_page, permission, answer, { requestingUrl }) => {
      answer(isAllowed(permission, requestingUrl));
    });
    session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders, referrer }, answer) => {
      answer({ responseHeaders: (responseHeaders && rewriteHeaders(responseHeaders, referrer)) ?? responseHeaders });
    });
  }

  async getWorkArea(): Promise<Size> {
    return screen.getPrimaryDisplay().workAreaSize;
  }

  async createWindow(options: WindowOptions): Promise<ElectronWindow> {
    const areas = [screen.getPrimaryDisplay(), ...screen.getAllDisplays()].map((display) => display.workArea);
    return new ElectronWindow({ ...options, bounds: placeOnScreen(options.bounds, areas, false) });
  }

  setApplicationMenu(menus: MenuItem[]): void {
    Menu.setApplicationMenu(buildMenu(menus));
    for (const native of BrowserWindow.getAllWindows()) windowOf(native)?.hideForeignMenu();
  }

  createTray({ iconPath, tooltip, menu, click }: TrayOptions): void {
    this.tray = new Tray(iconPath).on("click", click);
    this.tray.setToolTip(tooltip);
    if (menu) this.tray.setContextMenu(buildMenu(menu));
    nativeTheme.on("updated", () => this.tray?.setImage(iconPath));
  }

  async setProxy(proxyRules: string): Promise<void> {
    this.triedLogins.clear();
    await session.defaultSession.setProxy(proxyRules ? { proxyRules } : { mode: "direct" });
    await session.defaultSession.closeAllConnections();
  }

  openExternal(url: string): void {
    shell.openExternal(url).catch(console.error);
  }

  openPath(path: string): void {
    shell.openPath(path).catch(console.error);
  }

  showItemInFolder(path: string): void {
    shell.showItemInFolder(path);
  }

  getDownloadsDir(): string {
    return app.getPath("downloads");
  }

  showNotification(title: string, body: string): void {
    new Notification({ title, body }).show();
  }

  quit(): void {
    app.quit();
  }

  isQuitting(): boolean {
    return this.quitting;
  }

  exit(relaunchArgs?: string[]): void {
    if (relaunchArgs) app.relaunch({ args: relaunchArgs });
    app.exit();
  }
}
