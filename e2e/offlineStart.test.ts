// The browser deployment's offline cache, behind a stand-in for the web host on which a test can deploy a new build.
import { createHash } from "node:crypto";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, request } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, inject, onTestFinished, test, vi } from "vitest";
import { findFirefox } from "../scripts/findFirefox.mjs";
import { distDir } from "../scripts/folders.mjs";
import { signIn as signInDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchFirefox } from "./testing/launchFirefox.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, noteRow, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import {
  createAccount,
  type Credentials,
  newCredentials,
  signIn,
  signUp,
  waitForMainLayout,
} from "./testing/signIn.ts";

/** A piece that pages load on demand, here with the name of its build at the end: the script of HTML notes. */
const PIECE = "/orvDocument/notePage.js";

async function startHost() {
  const list = JSON.parse(await readFile(join(distDir, "pages", "files.json"), "utf8")) as { files: object };
  const script = await readFile(join(distDir, "orvres", PIECE), "utf8");
  const host = { url: "", build: "first", isUp: true, asked: [] as string[] };
  const server = createServer((incoming, response) => {
    const { url = "", method, headers } = incoming;
    // As a proxy does that can't reach its server.
    if (!host.isUp) return void response.writeHead(502, { "content-type": "text/html" }).end("<h1>Bad Gateway</h1>");
    host.asked.push(url);
    const piece = `${script}\nwindow.name = "${host.build}";`;
    const files = { ...list.files, [PIECE]: createHash("sha256").update(piece).digest("hex") };
    if (url === "/files.json") return void response.end(JSON.stringify({ version: "1.0", build: host.build, files }));
    if (url === PIECE) return void response.writeHead(200, { "content-type": "text/javascript" }).end(piece);
    const passed = request(inject("serverUrl") + url, { method, headers }, (answer) => {
      // As many proxies add it to every file, also to the page in which notes draw.
      answer.pipe(response.writeHead(answer.statusCode ?? 500, { ...answer.headers, "x-frame-options": "DENY" }));
    });
    incoming.pipe(passed.on("error", () => response.destroy()));
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close());
  host.url = `http://localhost:${(server.address() as AddressInfo).port}`;
  return host;
}

async function createHtmlNote(account: Credentials, title: string): Promise<void> {
  const device = await signInDevice({ ...account, serverUrl: inject("serverUrl") });
  const { kbGuid, container } = device;
  await device.kb.docApi.createDoc({ kbGuid, category: "/My Notes/", title, html: `<p>${title}</p>` });
  const ignore = () => Promise.resolve();
  await container.get("doc.service").uploadDocuments(kbGuid, ignore, ignore, async () => false);
}

const loadPiece = (page: Page) =>
  page.evaluate(async (path) => /"(\w+)";$/.exec(await (await fetch(path)).text())?.[1], PIECE);

/** Copying hundreds of files takes as long as the machine needs, so only a copy that stands still runs out of time. */
async function waitUntilCachedWhole(page: Page, cacheName: string): Promise<void> {
  const read = () =>
    page.evaluate(async (name) => {
      const keys = (await caches.has(name)) ? await (await caches.open(name)).keys() : [];
      return { count: keys.length, isWhole: keys.some(({ url }) => url.endsWith("/~complete")) };
    }, cacheName);
  let state = await read();
  while (!state.isWhole) {
    const before = state.count;
    await vi.waitFor(async () => expect((state = await read()).count).toBeGreaterThan(before), {
      timeout: 60_000,
      interval: 500,
    });
  }
}

test.skipIf(!findFirefox())("an HTML note opens without a network in Firefox, too", async (context) => {
  const host = await startHost();
  const { page } = await opened(context, openBrowserClient(host.url, {}, launchFirefox));
  const account = newCredentials();
  await signUp(page, account);
  await createHtmlNote(account, "Letter");
  await syncNow(page);
  await noteRow(page, "Letter").click();
  const letter = activePane(page).locator("iframe.ready");
  await letter.waitFor();
  await waitUntilCachedWhole(page, "xapp_1_0_first");

  host.isUp = false;
  await page.reload();
  await noteRow(page, "Letter").click();
  await letter.waitFor();
});

test("a page starts and draws without a network, and keeps the files of its own build over an update", async (context) => {
  const host = await startHost();
  const { page, context: browser } = await opened(context, openBrowserClient(host.url));
  const account = await createAccount();
  await createHtmlNote(account, "Letter");
  await signIn(page, account);
  const letter = activePane(page).locator("iframe.ready");
  await noteRow(page, "Letter").click();
  await letter.waitFor();
  await waitUntilCachedWhole(page, "xapp_1_0_first");

  host.isUp = false;
  await page.reload();
  await waitForMainLayout(page);
  await noteRow(page, "Letter").click();
  await letter.waitFor();
  await writeNewNote(page, "Plan", "```mermaid", "graph LR;Here-->There");
  await page.keyboard.press("Escape");
  await activePane(page).locator("[data-code] svg", { hasText: "There" }).waitFor();
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Preference" }).waitFor();

  await page.keyboard.press("Escape");

  Object.assign(host, { isUp: true, build: "second", asked: [] });
  await noteRow(page, "Letter").click();
  await letter.waitFor();
  expect(
    await letter
      .contentFrame()
      .locator("body")
      .evaluate(() => window.name),
  ).toBe("first");
  const newPage = await browser.newPage();
  // A page that doesn't hear of the new build within two seconds starts with the cached one.
  await expectSoon(() => newPage.goto(host.url).then(() => loadPiece(newPage)), "second");
  expect(await loadPiece(page)).toBe("first");
  await waitUntilCachedWhole(page, "xapp_1_0_second");
  expect(await loadPiece(page)).toBe("first");
  expect(host.asked.filter((path) => path.endsWith(".js") && path !== "/sw.js")).toEqual([PIECE]);

  host.isUp = false;
  await page.reload();
  expect(await loadPiece(page)).toBe("second");
  const builds = () => page.evaluate(async () => (await caches.keys()).filter((name) => name.startsWith("xapp")));
  await expectSoon(builds, ["xapp_1_0_second"]);
});
