// One note, open on two devices of one person.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, inject, test } from "vitest";
import { markdownToHtml } from "../base/index.ts";
import { signIn as signInDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, editAtEnd, noteLines, noteRow, openNote, writeNewNote } from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");
let here: BrowserClient;
let there: BrowserClient;

const notes = [
  { title: "Shopping.md", type: "lite/markdown", html: markdownToHtml("# Shopping\n\nBread\n\nMilk") },
  { title: "Letter", type: "", html: "<p>Bread</p><p>Milk</p>" },
  { title: "Plan", type: "outline", html: "<div>Bread</div><div>Milk</div>" },
];

const pageOf = (page: Page) => activePane(page).frameLocator("iframe").locator("body");

async function edit(page: Page, title: string): Promise<void> {
  await noteRow(page, title).click();
  if (title.endsWith(".md")) return editAtEnd(page);
  await activePane(page).getByRole("button", { name: /^Edit/ }).click();
  await pageOf(page).and(page.locator("[contenteditable=true]:focus")).waitFor();
  await page.keyboard.press("Control+End");
}

/** The last two lines. */
async function read(page: Page, title: string): Promise<string[]> {
  const lines = title.endsWith(".md") ? await noteLines(page) : (await pageOf(page).innerText()).split(/\n+/);
  return lines.filter(Boolean).slice(-2);
}

beforeAll(async () => {
  const account = await createAccount();
  const device = await signInDevice({ ...account, serverUrl });
  const place = { kbGuid: device.kbGuid, category: "/My Notes/" };
  for (const note of notes) await device.kb.docApi.createDoc({ ...place, ...note });
  const ignore = () => Promise.resolve();
  await device.container.get("doc.service").uploadDocuments(device.kbGuid, ignore, ignore, async () => false);
  [here, there] = await Promise.all([openBrowserClient(serverUrl), openBrowserClient(serverUrl)]);
  for (const { page } of [here, there]) {
    await signIn(page, account);
    await syncNow(page);
  }
});

afterAll(() => Promise.all([here.dispose(), there.dispose()]));

test.each(notes)("what the other device has written in $title comes in while one writes on", async ({ title }) => {
  await edit(here.page, title);
  await edit(there.page, title);
  await there.page.keyboard.press("ArrowUp");
  await there.page.keyboard.press("End");
  await there.page.keyboard.type(" rolls");
  await syncNow(there.page);

  await here.page.keyboard.type(", cold");
  await expectSoon(() => read(here.page, title), ["Bread rolls", "Milk, cold"]);
  await here.page.keyboard.type("!");
  await expectSoon(async () => {
    for (const { page } of [here, there]) await syncNow(page);
    return read(there.page, title);
  }, ["Bread rolls", "Milk, cold!"]);
  await there.page.keyboard.press("Control+z");
  await expectSoon(() => read(there.page, title), ["Bread", "Milk, cold!"]);
});

test("an encrypted text that was left open here can be read and written there, and goes on from that", async () => {
  const field = (page: Page) => activePane(page).locator("textarea:focus");
  await writeNewNote(here.page, "Keys", "/encrypt");
  await here.page.locator(".quick-insert-item", { hasText: "/encrypt" }).click();
  await field(here.page).pressSequentially("Door 1");
  await here.page.getByRole("button", { name: "Set Password", exact: true }).click();
  await here.page.locator("input:focus").pressSequentially("pw\n\n");
  await field(here.page).waitFor();
  for (const { page } of [here, there]) await syncNow(page);

  await noteRow(there.page, "Keys").click();
  await editAtEnd(there.page);
  await activePane(there.page).locator(".editor-encrypt-text-locked").click();
  await there.page.locator("input:focus").pressSequentially("pw\n");
  await field(there.page).pressSequentially("\nBank 2");
  await expectSoon(() => field(here.page).inputValue(), "Door 1\nBank 2");
  await field(here.page).press("Control+End");
  await here.page.keyboard.type("\nCar 3");
  await expectSoon(() => field(there.page).inputValue(), "Door 1\nBank 2\nCar 3");
});

test("the list has what was written there, too, while one wrote here without a network", async () => {
  await writeNewNote(here.page, "Trip", "Tent");
  await expectSoon(async () => {
    for (const { page } of [here, there]) await syncNow(page);
    return noteRow(there.page, "Trip").count();
  }, 1);
  await openNote(there.page, "Trip");
  await editAtEnd(there.page);
  const summary = () => noteRow(here.page, "Trip").locator(".orvella-note-item-abstract").innerText();

  await here.context.setOffline(true);
  await here.page.keyboard.type(", stove");
  await expectSoon(summary, "Tent, stove");
  await there.page.keyboard.type("\nMap");
  // Its record is at the server by then, so that no later one brings the summary.
  await there.page.waitForTimeout(5000);
  await here.context.setOffline(false);
  await expectSoon(summary, "Tent, stove Map");
});
