// Opening, switching and searching in the whole application, with 10,000 notes in the account.
import { median } from "es-toolkit";
import type { CDPSession, Locator } from "playwright-core";
import { inject, test } from "vitest";
import { delay } from "../base/index.ts";
import { syncNow } from "./testing/leftPane.ts";
import { readMetric, watchMetrics } from "./testing/metrics.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { editAtEnd, openNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";

const TABS = 20;
const OPENINGS = 200;
const TYPED = "the quick brown fox jumps over the lazy dog and runs away again";
const serverUrl = inject("serverUrl");

/** Processor time of the page's thread in ms, which other work on the machine hardly disturbs. */
async function cpuOf(session: CDPSession, work: () => Promise<unknown>): Promise<number> {
  const before = await readMetric(session, "TaskDuration");
  await work();
  return ((await readMetric(session, "TaskDuration")) - before) * 1000;
}

/** From a click on the element until the frame that shows the note of that title is painted, in ms. */
function clickUntilPainted(target: Locator, title: string): Promise<number> {
  return target.evaluate(async (element: HTMLElement, expected) => {
    const start = performance.now();
    for (const type of ["mousedown", "mouseup", "click"])
      element.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    const shown = () => document.querySelector("[role=tabpanel].active .title-block")?.textContent.includes(expected);
    do await new Promise(requestAnimationFrame);
    while (!shown());
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  }, title);
}

async function timeClicks(session: CDPSession, titles: string[], find: (title: string) => Locator): Promise<string> {
  const wall: number[] = [];
  const cpu: number[] = [];
  for (const title of titles) {
    await find(title).scrollIntoViewIfNeeded();
    cpu.push(await cpuOf(session, async () => wall.push(await clickUntilPainted(find(title), title))));
    await delay(400);
  }
  return `${median(wall).toFixed(0)} ms (processor ${median(cpu).toFixed(0)} ms)`;
}

async function readHeapMb(session: CDPSession): Promise<number> {
  // Reports and closing connections wait for some seconds.
  await delay(6000);
  for (let round = 0; round < 3; round++) await session.send("HeapProfiler.collectGarbage");
  return (await readMetric(session, "JSHeapUsedSize")) / 1e6;
}

test("notes in tabs", async (context) => {
  const seed = { notes: 10_000, coEdited: 2 * TABS, teams: false };
  const credentials = await postToServer<Credentials>("/test/seed", seed);
  const { page } = await opened(context, openBrowserClient(serverUrl, { viewport: { width: 1440, height: 2400 } }));
  page.setDefaultTimeout(120_000);
  await signIn(page, credentials);
  await syncNow(page);
  const list = new NoteListPane(page);
  const session = await watchMetrics(page);
  const titles = (await list.titles()).slice(0, TABS);
  for (const title of titles) await openNote(page, title);
  console.log(`click on a stored note until it is painted: ${await timeClicks(session, titles, (t) => list.row(t))}`);

  await page.keyboard.press("Control+w");
  const heapBefore = await readHeapMb(session);
  for (let round = 0; round < OPENINGS / TABS; round++) {
    for (const title of titles) await clickUntilPainted(list.row(title), title);
  }
  await page.keyboard.press("Control+w");
  const heapAfter = await readHeapMb(session);
  console.log(`script heap around ${OPENINGS} openings: ${heapBefore.toFixed(1)} MB, then ${heapAfter.toFixed(1)} MB`);

  for (const title of titles) await list.command(title, "Open in New Tab");
  const tab = (title: string) => page.getByRole("tab", { name: title, exact: true });
  await delay(2000);
  console.log(`switch among ${TABS} tabs: ${await timeClicks(session, titles, tab)}`);

  await page.setViewportSize({ width: 1440, height: 900 });
  await editAtEnd(page);
  await page.keyboard.type(TYPED);
  // The record of the note is written and synchronised some seconds after a pause.
  await delay(12_000);
  const drawn = await page.evaluateHandle(() => {
    const changes: MutationRecord[] = [];
    const observer = new MutationObserver((records) => changes.push(...records));
    for (const pane of document.querySelectorAll(".orvella-left-pane, .orvella-middle-pane, .orvella-tab-bar")) {
      observer.observe(pane, { subtree: true, childList: true, attributes: true, characterData: true });
    }
    return changes;
  });
  await page.keyboard.type(TYPED, { delay: 30 });
  console.log(`changes in trees, list and tab bar while typing: ${await drawn.evaluate(({ length }) => length)}`);

  const searches: number[] = [];
  for (const word of ["garden", "river", "bicycle", "release", "城市"]) {
    await list.searchField.fill(word);
    const start = performance.now();
    await page.keyboard.press("Enter");
    await page.waitForFunction(
      (hit) => document.querySelector(".orvella-note-item")?.innerHTML.toLowerCase().includes(`>${hit}`),
      word,
    );
    searches.push(performance.now() - start);
  }
  console.log(`search until its first hit is drawn: ${median(searches).toFixed(0)} ms`);
});
