import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type BrowserContext, type Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import type { Editor, EditorAuth, EditorOptions } from "../../brindle/index.ts";
import { launchOptionsForTests } from "../../scripts/launchOptionsForTests.ts";
import { distDir } from "../../scripts/folders.mjs";

declare global {
  interface Window {
    /** The editor that `EditorBrowser.open` made. */
    testEditor: Editor;
  }
}

const HOST_PAGE =
  '<!doctype html><div id="host" style="height: 700px; overflow-y: auto"></div><script src="host.js"></script>';

/** A browser with a profile on disk and a bare page around the built editor. It ends with the test. */
export class EditorBrowser {
  page!: Page;
  private context: BrowserContext | undefined;

  private constructor(
    private readonly profileDir: string,
    private readonly serverUrl: string,
  ) {}

  static async start(serverUrl: string): Promise<EditorBrowser> {
    const browser = new EditorBrowser(await mkdtemp(join(tmpdir(), "orvella-profile-")), serverUrl);
    onTestFinished(async () => {
      await browser.context?.close();
      await rm(browser.profileDir, { recursive: true, force: true, maxRetries: 5 });
    });
    await browser.newPage();
    return browser;
  }

  /** The page has the server's origin but loads without it. */
  async newPage(): Promise<Page> {
    if (!this.context) {
      // A page that we hand to the browser ourselves does not count as one from this machine.
      const permissions = ["local-network-access"];
      this.context = await chromium.launchPersistentContext(this.profileDir, {
        ...launchOptionsForTests(),
        permissions,
      });
    }
    const page = (this.page = await this.context.newPage());
    await page.route("**/host.html", (route) => route.fulfill({ body: HOST_PAGE, contentType: "text/html" }));
    await page.route("**/host.js", (route) =>
      route.fulfill({
        path: join(distDir, "orvres", "brindle", "brindle.js"),
        contentType: "text/javascript; charset=utf-8",
      }),
    );
    await page.goto(`${this.serverUrl}/host.html`);
    await page.unrouteAll();
    return page;
  }

  /** Puts the caret at the end of a block. @returns how long the note took to open, in ms. */
  open(auth: EditorAuth, blockIndex: number, options: EditorOptions = {}): Promise<number> {
    return this.page.evaluate(
      async (given) => {
        const start = performance.now();
        const host = document.querySelector<HTMLElement>("#host") ?? document.body;
        const editor = await window.Brindle.createEditorPromise(
          host,
          { serverUrl: `ws://${location.host}/editor`, ...given.options },
          given.auth,
        );
        const tookMs = performance.now() - start;
        window.testEditor = editor;
        const block = editor.getBlockByIndex(editor.rootContainer(), given.blockIndex);
        editor.rootContainer().focus();
        editor.selectBlock(block, -1);
        block.scrollIntoView({ block: "center" });
        return tookMs;
      },
      { auth, blockIndex, options: options as object },
    );
  }

  /** What the page shows, a text per block. */
  texts(): Promise<string[]> {
    return this.page.evaluate(() =>
      window.testEditor.getAllBlocks().map((block) => window.Brindle.blockUtils.getBlockPlainText(block)),
    );
  }

  /** Without warning, as a crash or a power cut would. `newPage` then starts what is needed again. */
  async kill(what: "tab" | "browser"): Promise<void> {
    const browser = this.context?.browser();
    if (!browser) throw new Error("The browser is not running");
    const session = await browser.newBrowserCDPSession();
    const listVictims = async () =>
      (await session.send("SystemInfo.getProcessInfo")).processInfo.filter(
        ({ type }) => what === "browser" || type === "renderer",
      );
    const victims = await listVictims();
    const ended = new Promise((resolve) =>
      what === "tab" ? this.page.once("crash", resolve) : browser.once("disconnected", resolve),
    );
    // The browser's own process first, so that it cannot tidy up after the others.
    for (const { id } of victims.toSorted((a, b) => Number(b.type === "browser") - Number(a.type === "browser"))) {
      try {
        process.kill(id, "SIGKILL");
      } catch {
        // It has gone with its parent.
      }
    }
    await ended;
    if (what === "browser") {
      this.context = undefined;
      return;
    }
    // A new tab that got the spare renderer before the browser knows of its death would never answer.
    await expect
      .poll(async () => (await listVictims()).filter(({ id }) => victims.some((victim) => victim.id === id)))
      .toEqual([]);
    await this.page.close();
  }
}
