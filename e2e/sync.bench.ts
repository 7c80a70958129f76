import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { delay } from "../base/index.ts";
import { findChromium } from "../scripts/findChromium.mjs";
import { DataLayerSite } from "./testing/DataLayerSite.ts";

let site: DataLayerSite;
beforeAll(async () => void (site = await DataLayerSite.start()));
afterEach(() => site.closeBrowsers());
afterAll(() => site.dispose());

/** Prints the median time of the action, which runs in the page, and the longest task that the page had meanwhile. */
async function measure(page: Page, what: string, action: () => Promise<unknown>, runs = 5): Promise<void> {
  const tasks = await page.evaluateHandle(() => {
    const durations: number[] = [];
    new PerformanceObserver((list) => durations.push(...list.getEntries().map(({ duration }) => duration))).observe({
      type: "longtask",
    });
    return durations;
  });
  const times: number[] = [];
  for (let run = 0; run < runs; run++) {
    const start = performance.now();
    await page.evaluate(action);
    times.push(Math.round(performance.now() - start));
  }
  const longest = Math.max(0, ...(await tasks.jsonValue()));
  console.log(`${what}: ${times.sort((a, b) => a - b)[runs >> 1]} ms, longest task ${longest || "under 50"} ms`);
}

/** Of the largest renderer process of the site's browsers: it holds the page and the worker. */
function rendererMegabytes(): number {
  const processes = execFileSync("ps", ["-eww", "-o", "rss=,args="], { encoding: "utf8" }).split("\n");
  const renderers = processes.filter((line) => line.includes("--type=renderer") && line.includes(site.folder));
  return Math.round(Math.max(...renderers.map((line) => Number.parseInt(line, 10))) / 1024);
}

test.each([
  { notes: 10_000, folders: 2000, tags: 5000 },
  { notes: 2500, folders: 500, tags: 1250 },
])("$notes notes, $folders folders and $tags tags", async (amounts) => {
  const page = await site.signIn(await site.seed(amounts));
  const before = rendererMegabytes();
  await measure(page, "first sync", () => client.sync(), 1);
  console.log(`memory of page and worker: ${before} MB before, ${rendererMegabytes()} MB after`);
  await expect
    .poll(() => page.evaluate(async () => (await client.user.kbApi.getPersonalKb())?.noteCount))
    .toBe(amounts.notes);

  await measure(page, "note list", async () => (await client.kb.docApi.getCategoryDocs()).length);
  await measure(page, "folder tree", async () => (await client.kb.folderApi.getTreeFolders()).length);
  await measure(page, "tag tree", async () => (await client.kb.tagApi.getTreeTags()).length);
  await measure(page, "counts of folders and tags after an edit", () => {
    client.kb.docApi.startSyncKb(undefined, 600_000);
    return client.nextNotice("updateKb");
  });
  await measure(page, "sync with nothing new", () => client.sync());
});

test("a change on one client until it stands on the other", async () => {
  const login = await site.seed({ notes: 1000 });
  const [desk, laptop] = await Promise.all([site.signIn(login), site.signIn(login)]);
  await Promise.all([desk, laptop].map((page) => page.evaluate(() => client.sync())));
  await measure(desk, "until it is on the server, with the 3,000 ms that gather edits", async () => {
    await client.kb.docApi.createDoc({
      kbGuid: client.kb.kb.kbGuid,
      title: "New",
      category: "/My Notes/",
      html: "<p>Hi</p>",
    });
    await client.nextNotice("syncOneKbEnd");
  });
  await measure(laptop, "the other's next sync, which comes unasked within 60 s", () => client.sync(), 1);
  expect(await laptop.evaluate(async () => (await client.kb.docApi.getDocByTitle("New")).length)).toBe(5);
});

test("the worker lives through idle minutes in a browser without a debugger, which would keep it alive", async () => {
  const { userId, password } = await site.seed({ notes: 10 });
  const address = `${site.url}/#${new URLSearchParams({ userId, password }).toString()}`;
  const switches = ["--headless", "--no-sandbox", `--user-data-dir=${await site.newProfile()}`];
  const browser = spawn(findChromium() ?? "chromium", [...switches, address], { stdio: "ignore" });
  onTestFinished(async () => {
    if (browser.kill()) await once(browser, "exit");
  });
  const count = async (...paths: string[]) => {
    const requests = await site.control<{ path: string }[]>("requests", { userId });
    return paths.map((path) => requests.filter((request) => request.path.startsWith(path)).length);
  };

  await delay(30_000);
  await count();
  await delay(180_000);
  // A worker that had been stopped would sign in by token when it wakes up.
  const [syncs, signIns] = await count("/as/user/bizs", "/as/user/login/token");
  console.log(`in 180 s: ${syncs} periodic syncs, ${signIns} restarts of the worker`);
  expect(syncs).toBeGreaterThan(0);
});
