import { copyFile, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { build } from "vite";
import { launchOptionsForTests } from "../../scripts/launchOptionsForTests.ts";
import { distDir } from "../../scripts/folders.mjs";
import { testControl } from "../../sdk/testing/testControl.ts";
import { type RunningServer, type Seeded, startServer } from "../../server/index.ts";

const PAGE = '<!doctype html><script src="/bridge.js"></script><script type="module" src="/page.js"></script>';

/** A server of its own that serves the built sync worker and `dataLayerPage.ts` in place of the application. */
export class DataLayerSite {
  private readonly browsers: BrowserContext[] = [];

  private constructor(
    readonly folder: string,
    private readonly server: RunningServer,
  ) {}

  static async start(): Promise<DataLayerSite> {
    const folder = await mkdtemp(join(tmpdir(), "orvella-site-"));
    const pages = join(folder, "pages");
    const rolldownOptions = {
      input: join(import.meta.dirname, "dataLayerPage.ts"),
      output: { entryFileNames: "page.js" },
    };
    await build({ configFile: false, logLevel: "error", build: { outDir: pages, assetsDir: "", rolldownOptions } });
    for (const name of ["sw.js", "bridge.js"]) await copyFile(join(distDir, "pages", name), join(pages, name));
    await symlink(join(distDir, "orvres"), join(folder, "orvres"), "junction");
    await writeFile(join(pages, "index.html"), PAGE);
    const server = await startServer({ port: 0, dataDir: join(folder, "data"), testControls: true, webRoot: folder });
    return new DataLayerSite(folder, server);
  }

  get url(): string {
    return this.server.url;
  }

  control<Result = unknown>(name: string, body: object): Promise<Result> {
    return testControl(this.url, name, body);
  }

  /** A new account with so many notes, folders and tags. */
  seed(amounts: { notes: number; folders?: number; tags?: number }): Promise<Seeded> {
    return this.control("seed", {
      userId: `${crypto.randomUUID()}@example.com`,
      teams: false,
      coEdited: 0,
      ...amounts,
    });
  }

  newProfile(): Promise<string> {
    return mkdtemp(join(this.folder, "profile-"));
  }

  /** A browser with its databases on disk, as a user's are, and a signed-in page that the worker controls. */
  async signIn({ userId, password }: Seeded, url = this.url): Promise<Page> {
    const browser = await chromium.launchPersistentContext(await this.newProfile(), launchOptionsForTests());
    this.browsers.push(browser);
    const page = await browser.newPage();
    await page.goto(url);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await page.evaluate((login) => client.signIn(login.userId, login.password), { userId, password });
    return page;
  }

  async closeBrowsers(): Promise<void> {
    await Promise.all(this.browsers.splice(0).map((browser) => browser.close()));
  }

  async dispose(): Promise<void> {
    await this.closeBrowsers();
    await this.server.close();
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10 });
  }
}
