import type { MainContext } from "../start/MainContext.ts";
import { resolveHtmlPath } from "../start/paths.ts";
import { assert } from "../ipc/assert.ts";
import { AppMenuBuilder } from "../menu/AppMenuBuilder.ts";
import { initTray } from "../menu/initTray.ts";
import type { ShellWindow, WindowOptions } from "../shell/Shell.ts";
import { appLock } from "./appLock.ts";
import { noteFrame, openPageWindow, startLoading } from "./openPageWindow.ts";
import { removeOtherWorker } from "./removeOtherWorker.ts";
import { hasUnlockedNotes, lockNotesIn } from "./unlockedNotes.ts";
import { keepBounds, recallBounds, wasMaximized } from "./windowBounds.ts";

/** Lets the animation of minimizing end before the window vanishes. */
const HIDE_DELAY_MS = 300;

/**
 * The one main window. Closing only hides it, and whenever it comes back into view its page is asked to check the
 * app lock.
 */
export class MainWindow {
  private window: ShellWindow | undefined;
  private isOpening = false;
  /** The window was out of view, and the lock has not been checked since. */
  private pendingLockCheck = true;

  constructor(
    private readonly context: MainContext,
    private readonly onLoaded: () => void,
  ) {}

  getMainWindow(): ShellWindow | undefined {
    return this.window;
  }

  /** Opens the window and follows the application's events from then on. */
  async start(pagePort: number): Promise<void> {
    const { shell } = this.context;
    shell.events.on("secondStart", () => {
      console.log("second start");
      this.showMainWindow(pagePort);
    });
    shell.events.on("activate", () => this.showMainWindow(pagePort));
    shell.events.on("allWindowsClosed", () => {
      if (hasUnlockedNotes() && !this.context.shell.isQuitting()) void this.lockNotesUnseen();
      else this.handleAllWindowsClosed();
    });
    await this.createMainWindow(pagePort);
    initTray(this.context, () => this.showMainWindow(pagePort));
  }

  setAppLocked(locked: boolean): void {
    appLock.setLocked(locked);
    if (!this.window) return;
    this.window.closeDevTools();
    this.buildMenu();
  }

  buildMenu(): void {
    const { window } = this;
    assert(window, "no main window");
    new AppMenuBuilder(this.context, window, appLock.isLocked, () => this.bringBack(window)).buildMenu();
  }

  private handleAllWindowsClosed(): void {
    if (process.platform === "darwin" && !this.context.shell.isQuitting()) return;
    this.pendingLockCheck = true;
    this.context.shell.quit();
  }

  /** The end of its window is that of the last one again, unless the user has come back meanwhile. */
  private async lockNotesUnseen(): Promise<void> {
    const bounds = { x: 0, y: 0, width: 800, height: 600 };
    try {
      await lockNotesIn(
        await openPageWindow(this.context, { bounds, offscreen: true, frame: "own", bridge: { switches: [] } }),
      );
    } catch (error) {
      this.context.log.error("failed to lock the notes again: ", error);
      this.handleAllWindowsClosed();
    }
  }

  private async createMainWindow(pagePort: number): Promise<void> {
    this.isOpening = true;
    const window = await this.openWindow(pagePort).finally(() => (this.isOpening = false));
    this.window = window;
    if (wasMaximized(this.context)) window.maximize();
    keepBounds(this.context, window);

    let isFirstLoad = true;
    window.events.on("loaded", () => {
      // Put away while its page was loading, the window stays there.
      if (!window.getState().minimized) {
        window.show();
        window.focus();
      }
      if (isFirstLoad || appLock.isLocked) this.requestAppLockCheck();
      isFirstLoad = false;
      this.onLoaded();
    });
    window.events.on("devToolsOpened", () => {
      if (appLock.isLocked) window.closeDevTools();
    });
    window.events.on("closed", () => (this.window = undefined));
    window.events.on("restored", () => this.requestAppLockCheck());
    for (const accelerator of ["F5", "CmdOrCtrl+R"]) window.registerShortcut(accelerator, () => window.reload());
    this.buildMenu();
    await removeOtherWorker(this.context, window);
    startLoading(this.context, window, resolveHtmlPath("index.html"));
  }

  private async openWindow(pagePort: number): Promise<ShellWindow> {
    const options: WindowOptions = {
      bounds: await recallBounds(this.context, { width: 1024, height: 800 }),
      hidden: true,
      frame: noteFrame(),
      bridge: { switches: [`--localhost-port=${pagePort}`, "--main-window", "--dev=0"] },
    };
    return openPageWindow(this.context, options, () => this.hide());
  }

  /** @returns False in full screen, where the window closes for good. */
  private hide(): boolean {
    const { window } = this;
    if (!window || window.getState().fullScreen) return false;
    this.pendingLockCheck = true;
    if (process.platform === "darwin") {
      window.hide();
      return true;
    }
    window.minimize();
    setTimeout(() => {
      // Brought back in the meantime, the window stays.
      if (this.pendingLockCheck) window.hide();
    }, HIDE_DELAY_MS);
    return true;
  }

  /** Opens it anew if it was closed for good while another window kept the application running. */
  private showMainWindow(pagePort: number): void {
    if (this.window) this.bringBack(this.window);
    else if (!this.isOpening && !this.context.shell.isQuitting()) {
      const { log } = this.context;
      this.createMainWindow(pagePort).catch((error: unknown) => log.error("failed to open the main window: ", error));
    }
  }

  private bringBack(window: ShellWindow): void {
    if (window.getState().minimized) window.restore();
    window.show();
    window.focus();
    if (this.pendingLockCheck) this.requestAppLockCheck();
  }

  private requestAppLockCheck(): void {
    this.pendingLockCheck = false;
    this.window?.sendEvent("shouldCheckAppLock", []);
  }
}
