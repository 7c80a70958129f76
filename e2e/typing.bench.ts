// A typed key in the application, with 10,000 notes and 20 tabs, beside one in the same note in the playground.
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { median } from "es-toolkit";
import type { Page } from "playwright-core";
import { build, preview } from "vite";
import { inject, onTestFinished, test } from "vitest";
import { delay } from "../base/index.ts";
import type { EditorAuth } from "../brindle/index.ts";
import { createTeam } from "../brindle/testing/serverAccounts.ts";
import type { DocData } from "../commons/index.ts";
import { syncNow } from "./testing/leftPane.ts";
import { readMetric, watchMetrics } from "./testing/metrics.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, editAtEnd } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";

const TABS = 20;
const TYPED = "the quick brown fox jumps over the lazy dog and runs away again ";
const ROUNDS = 5;
/** Longer than the delayed work after a key, so that all of it is counted. */
const KEY_PERIOD_MS = 150;
const VIEWPORT = { width: 1440, height: 900 };
const serverUrl = inject("serverUrl");

/** Built as the application is; its development server would make it slower. */
async function servePlayground(): Promise<string> {
  const outDir = await mkdtemp(join(tmpdir(), "orvella-playground-"));
  const root = join(import.meta.dirname, "../brindle/playground");
  const config = { root, configFile: false, logLevel: "error", build: { outDir } } as const;
  await build(config);
  const proxy = { "^/editor/": { target: serverUrl, ws: true } };
  const server = await preview({ ...config, preview: { port: 0, proxy } });
  onTestFinished(() => server.close().then(() => rm(outDir, { recursive: true })));
  return server.resolvedUrls?.local[0] ?? "";
}

/** Replaces the playground's sample. With `auth` the note is stored and sent to the server, as in the application. */
async function showInPlayground(page: Page, data: DocData, auth?: EditorAuth): Promise<void> {
  await page.locator(".root-container:focus").evaluate(
    async (root: HTMLElement, note) => {
      const { Brindle } = window;
      const { editorElement, options, auth: sampleAuth } = Brindle.getEditor(root);
      const data = JSON.parse(note.json) as DocData;
      if (note.auth) await Brindle.newOfflineDoc(note.auth.appId, note.auth.docId, data);
      const source = note.auth
        ? { initLocalData: undefined, serverUrl: `ws://${location.host}/editor` }
        : { initLocalData: data };
      (await Brindle.createEditorPromise(editorElement, { ...options, ...source }, note.auth ?? sampleAuth)).focus(-1);
    },
    { json: JSON.stringify(data), auth },
  );
}

/** Medians in ms: from a key until its frame is painted, and the processor time until the next key. */
async function costPerKey(page: Page, startMs: number): Promise<{ painted: number; cpu: number }> {
  const session = await watchMetrics(page);
  const painted = await page.evaluateHandle(() => {
    const times: number[] = [];
    const onKey = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)));
    window.addEventListener("keydown", onKey, { capture: true });
    return times;
  });
  const totals: number[] = [];
  for (const key of TYPED.repeat(ROUNDS)) {
    await delay(startMs + totals.length * KEY_PERIOD_MS - performance.now());
    totals.push((await readMetric(session, "TaskDuration")) * 1000);
    await page.keyboard.press(key);
  }
  const cpu = totals.slice(1).map((total, index) => total - (totals[index] ?? 0));
  return { painted: median(await painted.jsonValue()), cpu: median(cpu) };
}

test("a typed key", async (context) => {
  const playgroundUrl = await servePlayground();
  const seed = { notes: 10_000, coEdited: 2 * TABS, teams: false };
  const credentials = await postToServer<Credentials>("/test/seed", seed);
  const { page: app } = await opened(
    context,
    openBrowserClient(serverUrl, { viewport: { ...VIEWPORT, height: 2400 } }),
  );
  app.setDefaultTimeout(120_000);
  await signIn(app, credentials);
  await syncNow(app);
  const list = new NoteListPane(app);
  for (const title of (await list.titles()).slice(0, TABS)) await list.command(title, "Open in New Tab");
  await app.setViewportSize(VIEWPORT);
  await editAtEnd(app);
  const json = await activePane(app)
    .locator(".root-container")
    .evaluate((root: HTMLElement) => JSON.stringify(window.Brindle.getEditor(root).data()));

  const openPlayground = async (auth?: EditorAuth) => {
    const { page } = await opened(context, openBrowserClient(playgroundUrl, { viewport: VIEWPORT }));
    await showInPlayground(page, JSON.parse(json) as DocData, auth);
    return page;
  };
  const team = await createTeam(serverUrl, { ann: "w" });
  const pages = [app, await openPlayground(await team.authFor("ann", crypto.randomUUID())), await openPlayground()];
  for (const page of pages) {
    // The browser looks for what is under the pointer after every frame.
    await page.mouse.move(900, 880);
    await page.keyboard.type(TYPED.repeat(2), { delay: 10 });
  }
  // The record of the note is written and synchronised some seconds after a pause.
  await delay(12_000);

  // The pages take turns key by key, so that whatever else the machine does meets them alike.
  const startMs = performance.now() + 1000;
  const [inApp, ...others] = await Promise.all(
    pages.map((page, index) => costPerKey(page, startMs + (index * KEY_PERIOD_MS) / pages.length)),
  );
  for (const measure of ["painted", "cpu"] as const) {
    const ours = inApp?.[measure] ?? Number.NaN;
    const [connected, local] = others.map(
      (cost) => `${cost[measure].toFixed(2)} ms (${(ours / cost[measure]).toFixed(2)})`,
    );
    const figures = `${ours.toFixed(2)} ms with ${TABS} tabs; playground ${connected}, with nothing stored or sent ${local}`;
    console.log(`${measure === "cpu" ? "processor time per key" : "from a key to its frame"}: ${figures}`);
  }
});
