import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { loadavg } from "node:os";
import { sumBy } from "es-toolkit";
import type { Page } from "playwright-core";
import { expect, inject, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { delay } from "../base/index.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

const NOTES = 10_000;
const ALL_NOTES = `${NOTES} notes`;
const RUNS = 5;

interface Seeded extends Credentials {
  kbGuid: string;
  userGuid: string;
}

function report(what: string, values: number[]): void {
  const sorted = values.map(Math.round).toSorted((a, b) => a - b);
  console.log(
    `${what}: median ${sorted[sorted.length >> 1]} of ${sorted.join(", ")} (load ${loadavg()[0]?.toFixed(1)})`,
  );
}

/** The page's clock when the first rows of All Notes have been painted, and when the list is complete. */
function paintedAt(page: Page): Promise<{ rows: number; complete: number }> {
  return page.evaluate(async (all) => {
    const painted = async (...countTexts: (string | undefined)[]) => {
      const shown = () =>
        countTexts.includes(document.querySelector(".orvella-note-list-count")?.textContent) &&
        document.querySelector(".orvella-note-item")?.checkVisibility({ visibilityProperty: true });
      do await new Promise(requestAnimationFrame);
      while (!shown());
      await new Promise((resolve) => setTimeout(resolve));
      return performance.now();
    };
    // The header gives no count while the list holds only its first rows.
    return { rows: await painted("", all), complete: await painted(all) };
  }, ALL_NOTES);
}

/** Runs in the page. By the page's clock, which began at `origin`. */
async function whenRowsArePainted(): Promise<{ origin: number; rows: number }> {
  do await new Promise(requestAnimationFrame);
  while (!document.querySelector(".orvella-note-item")?.checkVisibility({ visibilityProperty: true }));
  await new Promise((resolve) => setTimeout(resolve));
  return { origin: performance.timeOrigin, rows: performance.now() };
}

/** Nothing if the page was replaced meanwhile. */
async function evaluateOverSocket<Result>(socketUrl: string, run: () => Promise<Result>): Promise<Result | undefined> {
  const socket = new WebSocket(socketUrl);
  await once(socket, "open");
  const params = { expression: `(${String(run)})()`, awaitPromise: true, returnByValue: true };
  socket.send(JSON.stringify({ id: 1, method: "Runtime.evaluate", params }));
  const [answer] = await once(socket, "message");
  socket.close();
  return (JSON.parse(String(answer)) as { result?: { result: { value?: Result } } }).result?.result.value;
}

function withDescendants(pid: string): string[] {
  const children = readdirSync(`/proc/${pid}/task`).flatMap(
    (task) => readFileSync(`/proc/${pid}/task/${task}/children`, "utf8").match(/\d+/g) ?? [],
  );
  return [pid, ...children.flatMap(withDescendants)];
}

/** Of the main process, the server and all of Chromium, with shared pages counted once. Linux only. */
function megabytesOf({ pid }: Desktop, field: "Pss" | "Pss_File"): number {
  const line = new RegExp(`^${field}:\\s+(\\d+)`, "m");
  const kilobytes = (each: string) => Number(line.exec(readFileSync(`/proc/${each}/smaps_rollup`, "utf8"))?.[1]);
  return sumBy(withDescendants(String(pid)), kilobytes) / 1024;
}

async function measureStart(desktop: Desktop): Promise<void> {
  const [whole, inPage, memory, files]: [number[], number[], number[], number[]] = [[], [], [], []];
  for (let run = 0; run < 2 * RUNS - 1; run++) {
    await desktop.quit();
    const startedAt = Date.now();
    await desktop.start(async (socketUrl) => {
      const { origin, rows } = await waitUntil(() => evaluateOverSocket(socketUrl, whenRowsArePainted));
      inPage.push(rows);
      whole.push(origin + rows - startedAt);
      if (process.platform !== "linux") return;
      memory.push(megabytesOf(desktop, "Pss"));
      files.push(megabytesOf(desktop, "Pss_File"));
    });
  }
  report("start of the program until the rows are painted, ms", whole);
  report("of that since the page began to load, ms", inPage);
  report("memory of all processes then, MB", memory);
  report("of that the programs' own files, which the system can drop, MB", files);
}

/** A window syncs soon after its start, and the worker then reads all notes to count them. */
async function waitForIdleSync(list: NoteListPane): Promise<void> {
  const ended = list.page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        navigator.serviceWorker.addEventListener("message", ({ data }) => data.action === "syncEnd" && resolve());
      }),
  );
  await list.syncNow();
  await ended;
  await delay(2000);
}

async function measureAllNotes(list: NoteListPane): Promise<void> {
  const { page } = list;
  const [firstRows, allRows]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    await list.show("Journal");
    await list.root.getByText(ALL_NOTES).waitFor({ state: "detached" });
    const click = await page.evaluateHandle(() => {
      const seen = { at: 0 };
      addEventListener("click", (event) => (seen.at = event.timeStamp), { capture: true, once: true });
      return seen;
    });
    const [painted] = await Promise.all([paintedAt(page), list.show("All Notes")]);
    const { at } = await click.jsonValue();
    firstRows.push(painted.rows - at);
    allRows.push(painted.complete - at);
  }
  report("click on All Notes until its rows are painted, ms", firstRows);
  report("until the list is complete, ms", allRows);
}

async function measureScrolling({ root }: NoteListPane, stepPx: number): Promise<void> {
  const frames = await root.locator("[data-virtuoso-scroller]").evaluate(async (scroller, step) => {
    const durations: number[] = [];
    let last = await new Promise<number>(requestAnimationFrame);
    for (let frame = 0; frame < 200; frame++) {
      scroller.scrollTop += step;
      const now = await new Promise<number>(requestAnimationFrame);
      durations.push(now - last);
      last = now;
    }
    scroller.scrollTop = 0;
    return durations;
  }, stepPx);
  const slow = frames.filter((ms) => ms > 51).length;
  console.log(
    `scrolling ${stepPx} px a frame: longest of 200 frames ${Math.round(Math.max(...frames))} ms, ${slow} over 50 ms`,
  );
}

/** Sends the page 50 notices as the sync worker does, and counts what they cost. */
async function measureRefresh(page: Page, seeded: Seeded): Promise<void> {
  const cost = await page.evaluateHandle(() => {
    const counts = { notesRead: 0, changedElements: 0, longestTaskMs: 0 };
    IDBObjectStore.prototype.getAll = new Proxy(Reflect.get(IDBObjectStore.prototype, "getAll"), {
      apply(getAll, table: IDBObjectStore, args) {
        const request = Reflect.apply(getAll, table, args) as IDBRequest<unknown[]>;
        if (table.name === "docs")
          request.addEventListener("success", () => (counts.notesRead += request.result.length));
        return request;
      },
    });
    const everything = { subtree: true, childList: true, attributes: true, characterData: true };
    const list = document.querySelector(".focus-note-list");
    if (list) new MutationObserver((records) => (counts.changedElements += records.length)).observe(list, everything);
    new PerformanceObserver((tasks) => {
      counts.longestTaskMs = Math.max(counts.longestTaskMs, ...tasks.getEntries().map(({ duration }) => duration));
    }).observe({ type: "longtask" });
    return counts;
  });
  await page.evaluate(({ kbGuid: receiver, userGuid, userId }) => {
    const account = { userGuid, userId };
    const data = { action: "refreshDocList", sender: "worker", account, receiver, data: { kbGuid: receiver } };
    for (let sent = 0; sent < 50; sent++) navigator.serviceWorker.dispatchEvent(new MessageEvent("message", { data }));
  }, seeded);
  await expect.poll(async () => (await cost.jsonValue()).notesRead, { timeout: 60_000 }).toBeGreaterThanOrEqual(NOTES);
  await delay(2000);
  console.log("a burst of 50 refresh notices:", await cost.jsonValue());
}

test("the note list with 10,000 notes, 2,000 folders and 5,000 tags", async () => {
  const amounts = { notes: NOTES, folders: 2000, tags: 5000, teams: false };
  const account = await postToServer<Seeded>("/test/seed", amounts);
  const desktop = await launchDesktop();
  onTestFinished(() => desktop.dispose());
  await signIn(desktop.page, account, inject("serverUrl"));
  await new NoteListPane(desktop.page).waitForFirstSync(ALL_NOTES, 300_000);

  await measureStart(desktop);
  const list = new NoteListPane(desktop.page);
  await waitForIdleSync(list);
  await measureAllNotes(list);
  await measureScrolling(list, 100);
  await measureScrolling(list, 4000);
  await delay(500);
  await measureRefresh(desktop.page, account);
});
