import { spawn } from "node:child_process";
import { once } from "node:events";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { Emitter, Logger } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type {
  Bounds,
  LaunchOptions,
  MenuItem,
  RequestHandler,
  Shell,
  ShellEvents,
  Size,
  WindowOptions,
} from "../Shell.ts";
import { findUserDataDir } from "../findUserDataDir.ts";
import { placeOnScreen } from "../placeOnScreen.ts";
import { runOnExit } from "../runOnExit.ts";
import { ChromiumProcess, isBlankPage, SYSTEM_LOCALE } from "./ChromiumProcess.ts";
import { ChromiumWindow } from "./ChromiumWindow.ts";
import type { TargetInfo } from "./DevToolsPipe.ts";
import { interceptRequests } from "./interceptRequests.ts";
import { isBrowserMissed } from "./isBrowserMissed.ts";
import { describePath, findUserFolder, listFolder } from "./listFolder.ts";
import { type Answer, PARCEL_HOST } from "./pageProtocol.ts";
import { ParcelPost } from "./ParcelPost.ts";
import { removeForeignLock } from "./profileLock.ts";
import { ProxyRelay } from "./ProxyRelay.ts";
import { removeDeletedCacheFiles } from "./removeDeletedCacheFiles.ts";
import { systemCredentials } from "./systemCredentials.ts";
import { openWithBrowser, openWithSystem, showInFileManager } from "./systemOpener.ts";
import { takeInstanceLock } from "./takeInstanceLock.ts";

/** After this long a Chromium that was asked to close is no longer waited for. */
const QUIT_TIMEOUT_MS = 15_000;

/** It stands over one of our windows, but counts as a page of its own. */
const PRINT_PREVIEW_URL = "chrome://print/";

const IS_KDE = /\bKDE\b/.test(process.env.XDG_CURRENT_DESKTOP ?? "");
/** KDE draws title bars above Wayland windows, too. */
const LEAST_TITLE_BAR_PX = 30;

interface ScreenInfo {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  isPrimary: boolean;
}

/** The shell over an installed Chromium, driven through its DevTools pipe. */
export class ChromiumShell implements Shell {
  readonly events = new Emitter<ShellEvents>();
  readonly userDataDir = findUserDataDir();
  readonly credentials = systemCredentials;
  readonly runOnExit = runOnExit;
  /** Only without a screen is there none. */
  readonly alwaysFrames = !/(^| )--headless\b/.test(process.env.ORVELLA_CHROMIUM_ARGS ?? "");
  private readonly handlers = new Map<string, RequestHandler>();
  private readonly windows = new Map<string, ChromiumWindow>();
  private readonly devTools = new Set<string>();
  /** They are being closed. */
  private readonly foreignPages = new Set<string>();
  private readonly proxy = new ProxyRelay();
  private readonly parcels = new ParcelPost();
  private menus: MenuItem[] = [];
  private readonly profileDir = join(this.userDataDir, "chromium");
  private running: ChromiumProcess | undefined;
  private startChromium: ((withWindow: boolean) => Promise<void>) | undefined;
  /** Its last window has gone. Only on a Mac does Chromium outlive that. */
  private isChromiumEnding = false;
  private restart: Promise<void> | undefined;
  /** Every window opens at this size, before it gets its own. 0: as Chromium chooses. */
  private firstSize: Size = { width: 0, height: 0 };
  private quitting = false;

  /** @param pageScript The file of the script that each page gets. */
  constructor(
    private readonly program: string,
    private readonly pageScript: string,
  ) {
    // For the file dialog that the page script draws.
    this.handle("shell.listFolder", (_sender, [path]) => listFolder(String(path)));
    this.handle("shell.describePath", (_sender, [folder, typed]) => describePath(String(folder), String(typed)));
  }

  private get chromium(): ChromiumProcess {
    if (!this.running) throw new Error("the shell has not been launched");
    return this.running;
  }

  getLocale(): string {
    return SYSTEM_LOCALE;
  }

  handle(channel: string, handler: RequestHandler): void {
    if (this.handlers.has(channel)) throw new Error(`"${channel}" has a handler already`);
    this.handlers.set(channel, handler);
  }

  handleSync(channel: string, handler: RequestHandler): void {
    this.handle(channel, handler);
  }

  requestSingleInstanceLock(): Promise<boolean> {
    return takeInstanceLock(this.userDataDir, () => this.events.emit("secondStart"));
  }

  async launch(options: LaunchOptions): Promise<void> {
    const { hostPorts, proxyCredentials } = options;
    const parcelPort = await this.parcels.listen((secret) => {
      const window = [...this.windows.values()].find((each) => each.secret === secret);
      return window && (({ text, bytes }) => void window.receive(secret + text, bytes));
    });
    const hostRules = Object.entries({ ...hostPorts, [PARCEL_HOST]: parcelPort }).map(
      ([host, port]) => `MAP ${host} 127.0.0.1:${port}`,
    );
    // A Wayland window soon loses the size that it is given right after it has opened. And what Chromium would choose is too
    // tall for X11 desktops, which then give the window a height of their own, and for KDE's title bar to be in reach.
    const isX11 = process.platform === "linux" && !process.env.WAYLAND_DISPLAY;
    this.firstSize = {
      ...(IS_KDE ? { width: 1024, height: 640 } : { width: 0, height: 0 }),
      // Only until the window gets its own size. Where this doesn't fit, KDE has to maximize it.
      ...(isX11 && { width: 800, height: 450 }),
      ...(process.env.WAYLAND_DISPLAY && options.firstSize),
    };
    const { width, height } = this.firstSize;
    const switches = [
      ...(width && height ? [`--window-size=${width},${height}`] : []),
      `--host-resolver-rules=${hostRules.join(",")}`,
      `--proxy-server=127.0.0.1:${await this.proxy.listen(proxyCredentials)}`,
    ];
    this.startChromium = (withWindow) =>
      this.adopt(new ChromiumProcess(this.program, this.profileDir, switches, withWindow), options);
    await removeForeignLock(this.profileDir);
    await this.startChromium(true);
  }

  async getWorkArea(): Promise<Size> {
    return (await this.getWorkAreas())[0] ?? { width: 0, height: 0 };
  }

  async createWindow(options: WindowOptions): Promise<ChromiumWindow> {
    if (this.isChromiumEnding) this.restart = this.restartChromium();
    await this.restart;
    const { pipe } = this.chromium;
    const { browser } = pipe;
    const isFramed = this.alwaysFrames && process.platform === "linux" && !process.env.WAYLAND_DISPLAY;
    const areas = await this.getWorkAreas();
    const { firstSize } = this;
    const isTooLarge =
      IS_KDE &&
      !options.offscreen &&
      areas.length > 0 &&
      areas.every(({ width, height }) => firstSize.width > width || firstSize.height > height - LEAST_TITLE_BAR_PX);
    const { width, height } = options.bounds;
    const bounds = isTooLarge ? { width, height } : options.bounds;
    const { x: left, y: top, ...size } = placeOnScreen(bounds, areas, isFramed);
    const targetId = await (options.offscreen
      ? this.chromium.openUnseenWindow()
      : this.chromium.openWindow(options.backgroundColor));
    const { windowId } = await browser.call<{ windowId: number }>("Browser.getWindowForTarget", { targetId });
    if (!options.offscreen) {
      await browser.call("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
      await browser.call("Browser.setWindowBounds", { windowId, bounds: { left, top, ...size } });
      // Else its title bar would stay out of reach. Later would be too late for the place to which it is restored.
      if (isTooLarge) await browser.call("Browser.setWindowBounds", { windowId, bounds: { windowState: "maximized" } });
    }
    const host = {
      browser,
      handlers: this.handlers,
      parcels: this.parcels,
      pageScript: this.pageScript,
      getMenus: () => this.menus,
      getDevTools: () => [...this.devTools],
    };
    const window = new ChromiumWindow(host, await pipe.attach(targetId), { targetId, windowId }, options);
    this.windows.set(targetId, window);
    await window.prepare();
    // Said before anybody listens, this isn't remembered as the person's wish.
    if (isTooLarge) window.maximize();
    return window;
  }

  setApplicationMenu(menus: MenuItem[]): void {
    this.menus = menus;
    for (const window of this.windows.values()) window.publishAccelerators();
  }

  createTray(): void {
    // Chromium has no tray. A hidden window stays in the task bar, which brings it back just as well.
  }

  async setProxy(rules: string): Promise<void> {
    this.proxy.setRules(rules);
  }

  openExternal(url: string): void {
    openWithSystem(new URL(url).href);
  }

  openPath(path: string): void {
    openWithSystem(resolve(path));
  }

  showItemInFolder(path: string): void {
    showInFileManager(path);
  }

  getDownloadsDir(): string {
    return findUserFolder("Downloads") ?? homedir();
  }

  /** Chromium shows only those of a page. */
  showNotification(title: string, body: string): void {
    const [window] = this.windows.values();
    this.chromium.pipe.browser
      .call("Browser.setPermission", { origin: PAGE_ORIGIN, permission: { name: "notifications" }, setting: "granted" })
      .then(() => window?.evaluate(`void new Notification(${JSON.stringify(title)}, ${JSON.stringify({ body })})`))
      .catch((err: unknown) => Logger.error("failed to show a notification", { err }));
  }

  /** Lets Chromium close its pages and write its databases; its end ends this process. */
  quit(): void {
    if (this.quitting) return;
    this.quitting = true;
    this.events.emit("beforeQuit");
    if (!this.running?.child.pid || this.running.child.exitCode !== null) return this.exit();
    for (const window of this.windows.values()) window.close();
    if (this.windows.size === 0) this.running.pipe.browser.post("Browser.close");
    setTimeout(() => this.exit(), QUIT_TIMEOUT_MS);
  }

  isQuitting(): boolean {
    return this.quitting;
  }

  exit(relaunchArgs?: string[]): void {
    for (const window of this.windows.values()) window.dispose();
    if (relaunchArgs) spawn(process.execPath, relaunchArgs, { stdio: "inherit", detached: true }).unref();
    process.exit();
  }

  private async adopt(chromium: ChromiumProcess, options: LaunchOptions): Promise<void> {
    this.running = chromium;
    const { browser } = chromium.pipe;
    browser.events.on("Target.targetCreated", ({ targetInfo }) => {
      this.noticeTarget(targetInfo);
      this.passOnLink(targetInfo);
    });
    browser.events.on("Target.targetInfoChanged", ({ targetInfo }) => this.noticeTarget(targetInfo));
    browser.events.on("Target.targetDestroyed", ({ targetId }) => this.forgetTarget(targetId));
    await chromium.whenReady();
    chromium.child.once("exit", this.exitWithChromium);
    const isForeignPage = (targetId: string) => this.foreignPages.has(targetId);
    await interceptRequests(browser, options, (payload) => this.answerSync(payload), isForeignPage);
    const [name, value] = options.pageCookie.split("=");
    const cookie = { name, value, url: PAGE_ORIGIN, httpOnly: true, sameSite: "Strict" };
    await browser.call("Storage.setCookies", { cookies: [cookie] });
    // Else "Paste as text" would ask for leave, as on a foreign site.
    await browser.call("Browser.setPermission", {
      origin: PAGE_ORIGIN,
      permission: { name: "clipboard-read" },
      setting: "granted",
    });
  }

  private readonly exitWithChromium = (code: number | null): void => {
    if (code !== 0 && !this.quitting) process.exitCode = 1;
    removeDeletedCacheFiles(this.profileDir);
    this.exit();
  };

  /** For a window that is asked for right after the last one has gone. */
  private async restartChromium(): Promise<void> {
    this.isChromiumEnding = false;
    const { child, pipe } = this.chromium;
    child.off("exit", this.exitWithChromium);
    // Without a display it waits to be told.
    pipe.browser.post("Browser.close");
    await once(child, "exit");
    if (this.quitting) this.exitWithChromium(0);
    else await this.startChromium?.(false);
  }

  /** The primary screen's comes first. */
  private async getWorkAreas(): Promise<Required<Bounds>[]> {
    const { screenInfos } = await this.chromium.pipe.browser
      .call<{ screenInfos: ScreenInfo[] }>("Emulation.getScreenInfos")
      // An older Chromium does not tell; the window then gets its least default size.
      .catch(() => ({ screenInfos: [] }));
    return screenInfos
      .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
      .map((info) => ({ x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight }));
  }

  private async answerSync(payload: string): Promise<Answer> {
    const answers = await Promise.all([...this.windows.values()].map((window) => window.receive(payload)));
    return answers.find((answer) => answer !== undefined) ?? { failure: "not a page of this application" };
  }

  /**
   * Pages are only those that we have opened. Whatever else opens one (a key, a dropped file, a frame, a menu of the
   * browser) would show it in a browser's window, with our profile and past the lock, so it is closed at once.
   */
  private noticeTarget({ targetId, type, url, openerId }: TargetInfo): void {
    if (url.startsWith("devtools://")) {
      if (this.devTools.has(targetId)) return;
      this.devTools.add(targetId);
      for (const window of this.windows.values()) window.events.emit("devToolsOpened");
    } else if (type === "page" && !this.windows.has(targetId) && url !== PRINT_PREVIEW_URL) {
      // A window that we are opening shows a blank page, and no page has opened it.
      if (openerId === undefined && (url === "" || isBlankPage(url))) return;
      this.foreignPages.add(targetId);
      this.chromium.pipe.browser.post("Target.closeTarget", { targetId });
    }
  }

  /**
   * With Ctrl, Shift or the middle button, a link in a PDF or a foreign frame doesn't ask the page for a window but the
   * browser. `noticeTarget` closes that, and the link opens as any other.
   */
  private passOnLink({ type, url, openerId }: TargetInfo): void {
    if (type !== "page" || openerId !== undefined || isBlankPage(url) || url.startsWith(`${PAGE_ORIGIN}/`)) return;
    if (process.platform === "darwin") return this.answerMac(url);
    const [window] = this.windows.values();
    window?.events.emit("openRequested", url);
  }

  /**
   * macOS takes any running instance of a browser for the person's own, ours too, and gives it the links that they click. None
   * may go back to the system: it would come here again, and so on without end. A click on the icon in the Dock asks for an
   * empty page.
   */
  private answerMac(url: string): void {
    if (/^(https?|file):/.test(url)) openWithBrowser(this.program, url);
    else if (url) void this.answerDock();
  }

  /** With all our windows in view, who clicks the icon of a browser that doesn't run yet wants that. */
  private async answerDock(): Promise<void> {
    const states = [...this.windows.values()].map((window) => window.getState());
    const isInView = states.length > 0 && !states.some(({ minimized }) => minimized);
    if (isInView && (await isBrowserMissed(this.program))) openWithBrowser(this.program);
    else this.events.emit("activate");
  }

  private forgetTarget(targetId: string): void {
    this.devTools.delete(targetId);
    this.foreignPages.delete(targetId);
    const window = this.windows.get(targetId);
    if (!window) return;
    this.windows.delete(targetId);
    window.dispose();
    for (const other of this.windows.values()) other.speakSystemLanguage();
    if (this.windows.size > 0) return;
    this.isChromiumEnding = process.platform !== "darwin";
    if (this.quitting) this.chromium.pipe.browser.post("Browser.close");
    else this.events.emit("allWindowsClosed");
  }
}
