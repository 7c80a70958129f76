import { join } from "node:path";
import type { MainContext } from "../start/MainContext.ts";
import type { Shell, ShellWindow } from "../shell/Shell.ts";
import type { Release } from "./Release.ts";
import { quitWhenSaved } from "../windows/endPages.ts";
import { isNewer, UpdateFeed } from "./UpdateFeed.ts";

const CHECK_INTERVAL_MS = 3_600_000;

const RUNNING_VERSION = String(import.meta.env.VITE_APP_VERSION);
/** A build setting. A build without it belongs to no line of releases, and asks nobody. */
const DEFAULT_FEED_URL = String(import.meta.env.VITE_UPDATE_URL ?? "");

interface UpdateContext extends Pick<MainContext, "log" | "translator"> {
  shell: Pick<Shell, "userDataDir" | "showNotification" | "runOnExit" | "quit">;
}

/** Keeps the application up to date: looks for a release every hour, downloads it, and installs it at the exit. */
export class UpdateChecker {
  private readonly feed: UpdateFeed | undefined;
  private checkUpdateInterval: NodeJS.Timeout | undefined;
  private notification: { title: string; body: string } | undefined;
  private download: Promise<void> | undefined;
  private installerPath: string | undefined;

  constructor(
    private readonly context: UpdateContext,
    private readonly getMainWindow: () => Pick<ShellWindow, "sendEvent"> | undefined,
    private readonly version = RUNNING_VERSION,
  ) {
    const url = process.env.ORV_UPDATE_URL || DEFAULT_FEED_URL;
    this.feed = url ? new UpdateFeed(url, join(context.shell.userDataDir, "updates")) : undefined;
  }

  /** Only the first call counts. */
  start(): void {
    if (this.notification || !this.feed) return;
    const { translator, log } = this.context;
    this.notification = {
      title: translator.text("update.newUpdateAvailable"),
      body: translator.text("update.newUpdateAvailableWithVersion").replace("{appName}", translator.text("app.name")),
    };
    const check = () => void this.checkUpdate().catch((error: unknown) => log.error("update check failed: ", error));
    this.checkUpdateInterval = setInterval(check, CHECK_INTERVAL_MS).unref();
    check();
  }

  /** Gives the release that is to be installed, else the running one. The download goes on in the background. */
  async checkUpdate(): Promise<{ version: string }> {
    const { feed, version } = this;
    const release = await feed?.readLatest();
    if (!feed || !release || release.version === version) return { version };
    if (!isNewer(release.version, version) && !process.env.ALLOW_DOWNGRADE) return { version };

    this.download ??= feed.download(release).then(
      (path) => this.handleUpdateAvailable(release, path),
      (error: unknown) => {
        this.download = undefined;
        this.context.log.error("update download failed: ", error);
      },
    );
    return release;
  }

  quitAndInstall(): void {
    const { installerPath } = this;
    if (!installerPath) throw new Error("no update has been downloaded");
    // The page gets its answer first.
    setImmediate(() => void this.relaunch(installerPath));
  }

  private async relaunch(installerPath: string): Promise<void> {
    const { shell } = this.context;
    shell.runOnExit(installerPath, ["--relaunch"]);
    // Called off, the update waits for the next time that somebody quits, and starts nothing then.
    if (!(await quitWhenSaved(this.context))) shell.runOnExit(installerPath, ["--silent"]);
  }

  private handleUpdateAvailable(release: Release, installerPath: string): void {
    const { shell, log } = this.context;
    const info = JSON.stringify(release);
    log.info(`update available: ${info}`);
    clearInterval(this.checkUpdateInterval);
    this.checkUpdateInterval = undefined;
    this.installerPath = installerPath;
    shell.runOnExit(installerPath, ["--silent"]);
    if (this.notification)
      shell.showNotification(this.notification.title, this.notification.body.replace("{version}", release.version));
    this.getMainWindow()?.sendEvent("updateAvailable", [info]);
  }
}
