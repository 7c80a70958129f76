import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import { findChromium } from "../../scripts/findChromium.mjs";
import { distDir } from "../../scripts/folders.mjs";
import { waitUntil } from "./waitUntil.ts";

interface DesktopOptions {
  /** The system's locale, such as "zh_CN". */
  locale?: string;
  /** Further switches for Chromium. */
  switches?: string[];
}

interface Target {
  url: string;
  webSocketDebuggerUrl: string;
}

/**
 * The built application as `npm start` runs it, without a display: main process, Chromium and a local server of its
 * own. To reach the test run's server and its controls, sign in there as at a private server.
 */
export class Desktop {
  /** The main window's page; a new one after each start. */
  page!: Page;
  context!: BrowserContext;
  /** What the main process and its server have printed. */
  output = "";
  private child!: ChildProcess;
  private browser!: Browser;

  constructor(
    readonly userDataDir: string,
    private readonly options: DesktopOptions,
  ) {}

  get isRunning(): boolean {
    return this.child.exitCode === null && this.child.signalCode === null;
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  get downloadsDir(): string {
    return join(this.userDataDir, "Downloads");
  }

  /** What the application has handed to the desktop's own programs, in order. */
  async openedOutside(): Promise<string[]> {
    return (await readFile(join(this.userDataDir, "bin", "opened"), "utf8").catch(() => "")).split("\n").slice(0, -1);
  }

  /** Starts one more main process on the same data. */
  spawnProgram(): ChildProcess {
    const { locale = "en_US", switches = [] } = this.options;
    const chromiumArgs = ["--headless", "--remote-debugging-port=0", "--screen-info={1920x1200}", ...switches];
    const env = {
      ...process.env,
      LC_ALL: `${locale}.UTF-8`,
      LANGUAGE: locale,
      ORVELLA_CHROMIUM: findChromium(),
      ORVELLA_CHROMIUM_ARGS: chromiumArgs.join(" "),
      ORVELLA_USER_DATA: this.userDataDir,
      XDG_DOWNLOAD_DIR: this.downloadsDir,
      PATH: [join(this.userDataDir, "bin"), process.env.PATH].join(delimiter),
      // Keeps the tests away from the key ring of whoever runs them.
      DBUS_SESSION_BUS_ADDRESS: "disabled:",
    };
    const child = spawn(process.execPath, [join(distDir, "main", "chromium.js")], { env });
    for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (this.output += String(text)));
    return child;
  }

  /** @param watchStart Gets the address of the page's DevTools socket before Playwright attaches, which slows a start. */
  async start(watchStart?: (socketUrl: string) => Promise<void>): Promise<void> {
    const portFile = join(this.userDataDir, "chromium", "DevToolsActivePort");
    await rm(portFile, { force: true });
    try {
      this.child = this.spawnProgram();
      const port = await waitUntil(async () => /^(\d+)\n/.exec(await readFile(portFile, "utf8"))?.[1]);
      const targets = async () => (await (await fetch(`http://127.0.0.1:${port}/json`)).json()) as Target[];
      const target = await waitUntil(async () => (await targets()).find(({ url }) => url.includes("/index.html")));
      await watchStart?.(target.webSocketDebuggerUrl);
      this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch (cause) {
      throw new Error(`The application did not start:\n${this.output}`, { cause });
    }
    this.context = await waitUntil(() => this.browser.contexts()[0]);
    this.context.setDefaultTimeout(60_000);
    this.page = await waitUntil(() => this.context.pages().find((page) => page.url().includes("/index.html")));
    await this.page.waitForLoadState();
  }

  /** Quits in good order, as the menu does. */
  quit(): Promise<void> {
    return this.end("SIGTERM");
  }

  /** As the close button of the system's frame does, which nothing can hold up. */
  async closeByFrame(): Promise<void> {
    const ended = once(this.child, "close");
    await this.page.close();
    await ended;
  }

  /** Pulls the plug: nothing gets the chance to write. */
  async kill(): Promise<void> {
    const { processInfo } = await (await this.browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
    // Chromium leads a process group of its own.
    for (const { type, id } of processInfo) if (type === "browser") process.kill(-id, "SIGKILL");
    await this.end("SIGKILL");
  }

  async restart(): Promise<void> {
    await this.quit();
    await this.start();
  }

  /** Ends the application and deletes its data. */
  async dispose(): Promise<void> {
    await this.quit();
    await rm(this.userDataDir, { recursive: true, force: true, maxRetries: 10 });
  }

  private async end(signal: NodeJS.Signals): Promise<void> {
    if (!this.isRunning) return;
    // "close" also waits for the server, which shares the error output.
    const ended = once(this.child, "close");
    this.child.kill(signal);
    await ended;
  }
}

/** As F5 does. To a page of the application, a reload by DevTools looks like its window's close button. */
export async function reloadPage(page: Page): Promise<void> {
  const reloaded = page.waitForEvent("load");
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await reloaded;
}

/** A first start on empty data. The caller disposes of it, usually with `onTestFinished`. */
export async function launchDesktop(options: DesktopOptions = {}): Promise<Desktop> {
  const desktop = new Desktop(await mkdtemp(join(tmpdir(), "orvella-desktop-")), options);
  await mkdir(desktop.downloadsDir);
  // No test opens a file manager or a browser on the screen of whoever runs it.
  const binDir = join(desktop.userDataDir, "bin");
  await mkdir(binDir);
  for (const name of ["xdg-open", "open"]) {
    await writeFile(join(binDir, name), `#!/bin/sh\necho "$@" >> "${binDir}/opened"\n`, { mode: 0o700 });
  }
  await desktop.start();
  return desktop;
}
