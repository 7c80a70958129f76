import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { merge } from "es-toolkit";
import { Owner } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import { DevToolsPipe, type TargetInfo } from "./DevToolsPipe.ts";
import { BLANK_PAGE_URL } from "./pageProtocol.ts";
import { adviseOnStart } from "./profileLock.ts";

const UNUSED_FEATURES = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  "AutofillServerCommunication",
  "LocalNetworkAccessChecks",
  // Each would keep a process ready, for an address bar and for a next tab that never come.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "PreloadTopChromeWebUI",
  "SpareRendererForSitePerProcess",
  // It would keep the blank page that a window is opened with.
  "BackForwardCache",
  // With it, a module script is compiled anew at every start although its compiled code is kept.
  "BackgroundResourceFetch",
  // With it, the window turns white between the blank page and ours.
  "RenderDocument",
];

/** The pages speak it also where Chromium is installed without its own translations. */
export const SYSTEM_LOCALE = Intl.DateTimeFormat().resolvedOptions().locale;

const NOWHERE_URL = "http://127.0.0.1:1/";

/** An application's window, not a browser: no first-run pages, no services of the browser's maker. */
const QUIET_SWITCHES = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-quic",
  // An export window is minimized, yet somebody waits for it.
  "--disable-renderer-backgrounding",
  "--disable-breakpad",
  "--hide-crash-restore-bubble",
  // Its local storage is written a second after a change, not five, or half a minute where pages write often. What still
  // waits when Chromium ends may be lost.
  "--enable-aggressive-domstorage-flushing",
  // No password is kept there, and a locked key ring would ask for its own at every start.
  "--password-store=basic",
  // Else the dock takes our windows for the browser's.
  "--class=Orvella",
  // It would ask for its maker's accounts and updates all the same. Nothing listens there.
  `--gaia-url=${NOWHERE_URL}`,
  `--component-updater=url-source=${NOWHERE_URL}`,
  `--disable-features=${UNUSED_FEATURES.join(",")}`,
  // One process less to start and to keep. But each frame without an origin has its own: a foreign file that never comes
  // to an end must not hold up the drawings and previews in the others. And a time field goes by its own language, not by
  // Chromium's.
  "--enable-features=NetworkServiceInProcess2,IsolateSandboxedIframes:grouping/per-document,LangAttributeAwareFormControlUI",
];

const ALLOWED = { [`${PAGE_ORIGIN}:80,*`]: { setting: 1 } };
/** All but the scripts of a PDF, whose address is that of a blob: they could show messages without end. */
const ALLOWED_ON_SITES = { "http://*,*": { setting: 1 }, "https://*,*": { setting: 1 } };

const PREFERENCES = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  profile: {
    default_content_setting_values: { javascript: 2 },
    content_settings: { exceptions: { clipboard: ALLOWED, durable_storage: ALLOWED, javascript: ALLOWED_ON_SITES } },
    // Else it would ask its maker about each password that is typed.
    password_manager_leak_detection: false,
  },
};

/** Puts our preferences among those that the profile has. To be done while no Chromium runs on it. */
function writePreferences(profileDir: string): void {
  const file = join(profileDir, "Default", "Preferences");
  let stored: string | undefined;
  let wanted: string;
  try {
    stored = readFileSync(file, "utf8");
    wanted = JSON.stringify(merge(JSON.parse(stored) as object, PREFERENCES));
  } catch {
    // There are none yet, or Chromium could not read them either.
    rmSync(file, { recursive: true, force: true });
    wanted = JSON.stringify(PREFERENCES);
  }
  if (wanted === stored) return;
  mkdirSync(join(profileDir, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(file, wanted);
}

/** Its first start from a hard disk can take more than half a minute. */
const WINDOW_TIMEOUT_MS = 120_000;
/**
 * It loads before we can intercept anything. At the pages' own origin it would wake the sync worker, whose requests
 * would then pass us by. Another port makes another origin that still shares their process.
 */
const FIRST_BLANK_PAGE_URL = `${PAGE_ORIGIN}:81/blank.html`;

/**
 * The fragment tells the window from all others. A page of our own origin leaves its process to the next one, which
 * saves starting another.
 */
function blankPageUrl(backgroundColor?: string): string {
  const markup = `<title>Orvella</title><html style="background:${backgroundColor}">`;
  return `${backgroundColor ? `data:text/html,${encodeURIComponent(markup)}` : BLANK_PAGE_URL}#${randomUUID()}`;
}

/** Whether it is what a window shows before its first page. */
export function isBlankPage(url: string): boolean {
  return /^(data|about):/.test(url) || url.startsWith(BLANK_PAGE_URL) || url.startsWith(FIRST_BLANK_PAGE_URL);
}

/** The running Chromium, with a profile of our own. */
export class ChromiumProcess {
  readonly pipe: DevToolsPipe;
  readonly child: ChildProcess;
  private readonly commonSwitches: string[];
  private firstWindow: Promise<string> | undefined;

  /**
   * `ORVELLA_CHROMIUM_ARGS` adds switches, separated by blanks.
   * @param withWindow Opens the window for the first `openWindow` at once, which is much quicker than asking for it.
   */
  constructor(
    private readonly program: string,
    private readonly profileDir: string,
    switches: string[],
    withWindow: boolean,
  ) {
    writePreferences(profileDir);
    this.commonSwitches = [
      `--user-data-dir=${profileDir}`,
      // On Windows, one that an administrator's terminal starts would end and start itself anew, without our pipe. So
      // would Edge in a compatibility mode.
      "--do-not-de-elevate",
      "--edge-skip-compat-layer-relaunch",
      // Else a bar across the window warns of our switches.
      "--test-type",
      // Chromium does not start as root with its sandbox.
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...(process.env.ORVELLA_CHROMIUM_ARGS?.split(" ").filter(Boolean) ?? []),
    ];
    const firstUrl = `${FIRST_BLANK_PAGE_URL}#${randomUUID()}`;
    const args = [
      "--remote-debugging-pipe",
      withWindow ? `--app=${firstUrl}` : "--no-startup-window",
      `--accept-lang=${SYSTEM_LOCALE}`,
      ...QUIET_SWITCHES,
      ...switches,
      ...this.commonSwitches,
    ];
    // In a process group of its own, so that Ctrl+C in the terminal reaches only us and the quit is orderly.
    const detached = process.platform !== "win32";
    this.child = spawn(program, args, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"], detached });
    this.pipe = new DevToolsPipe(this.child.stdio[3] as Writable, this.child.stdio[4] as Readable);
    if (!withWindow) return;
    this.firstWindow = this.waitForWindow(firstUrl);
    // Where Chromium does not start, `whenReady` says so and nobody asks for the window.
    this.firstWindow.catch(() => {});
  }

  /** Fails when the program cannot be started. */
  async whenReady(): Promise<void> {
    try {
      await once(this.child, "spawn");
      await this.pipe.browser.call("Target.setDiscoverTargets", { discover: true });
    } catch (cause) {
      throw new Error(`${this.program} did not start. ${adviseOnStart(this.profileDir)}`, { cause });
    }
  }

  /** As `openWindow`, but minimized from the start. A target without any window can be neither printed nor captured. */
  async openUnseenWindow(): Promise<string> {
    const params = { url: "about:blank", newWindow: true, background: true, windowState: "minimized" };
    return (await this.pipe.browser.call<TargetInfo>("Target.createTarget", params)).targetId;
  }

  /** Gives the page's target of a blank window: first the one that Chromium started with, then new ones. */
  async openWindow(backgroundColor?: string): Promise<string> {
    const { firstWindow } = this;
    this.firstWindow = undefined;
    if (firstWindow) return firstWindow;
    const url = blankPageUrl(backgroundColor);
    if (this.commonSwitches.includes("--headless")) {
      return (await this.pipe.browser.call<TargetInfo>("Target.createTarget", { url, newWindow: true })).targetId;
    }
    // The protocol only makes windows with tabs and an address bar. A second start of the program on the same
    // profile hands its wish for an application window to the running one, and ends.
    return this.waitForWindow(url, spawn(this.program, [...this.commonSwitches, `--app=${url}`], { stdio: "ignore" }));
  }

  private async waitForWindow(blankUrl: string, opener = this.child): Promise<string> {
    const { events } = this.pipe.browser;
    const mark = new URL(blankUrl).hash;
    const waiting = new Owner();
    try {
      return await new Promise((resolve, reject) => {
        const check = ({ targetInfo }: { targetInfo: TargetInfo }) => {
          if (targetInfo.url.endsWith(mark)) resolve(targetInfo.targetId);
        };
        waiting.own(events.on("Target.targetCreated", check));
        waiting.own(events.on("Target.targetInfoChanged", check));
        const timer = setTimeout(() => reject(new Error("Chromium opened no window")), WINDOW_TIMEOUT_MS);
        waiting.own(() => clearTimeout(timer));
        opener.on("error", reject);
      });
    } finally {
      waiting.dispose();
    }
  }
}
