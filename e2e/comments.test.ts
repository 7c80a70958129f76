// Comments and version history, of a collaborative note and of one that is not.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { signIn as signInDevice, type TestDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, noteRow, writeNewNote } from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

let client: BrowserClient;
let page: Page;
let device: TestDevice;

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });

async function write(text: string): Promise<void> {
  await page.locator(":is(.comment-item-editing, .writing) .root-container:focus").waitFor();
  await page.keyboard.type(text);
}

async function openHistory(): Promise<void> {
  await button("Info").click();
  await button("Check History Version").click();
}

beforeAll(async () => {
  const account = await createAccount();
  [client, device] = await Promise.all([
    openBrowserClient(inject("serverUrl")),
    signInDevice({ ...account, serverUrl: inject("serverUrl") }),
  ]);
  page = client.page;
  await signIn(page, account);
  await syncNow(page);
});

afterAll(() => client.dispose());

test("a collaborative note is commented on from the toolbar, the block menu and beside a block", async () => {
  await writeNewNote(page, "Train times");
  await writeNewNote(page, "Plan", "We leave on Friday", "Bring the tent", "Back by Sunday");
  const pane = activePane(page);
  const cards = () => pane.locator(".comment-item .root-container").allTextContents();
  await button("Show Comment").click();
  await page.getByText("Select the text,").waitFor();
  await page.keyboard.press("Escape");

  await pane.getByText("Back by Sunday").dblclick({ position: { x: 8, y: 8 } });
  await button("Comment").click();
  await write("Wh");
  await new NoteListPane(page).command("Train times", "Open in New Tab");
  await page.getByRole("tab", { name: "Plan" }).click();
  await write("e");
  // The palette leads back to it as well.
  await page.getByRole("tab", { name: "Train times" }).click();
  await page.keyboard.press("Control+p");
  await page.locator("[role=combobox]:focus").waitFor();
  await page.keyboard.type("Plan");
  await page.getByRole("option", { name: "Plan" }).waitFor();
  await page.keyboard.press("Enter");
  await write("n?");
  await page.keyboard.press("Control+Shift+3");
  await page.keyboard.type(" home");
  await pane.getByText("Back home by Sunday").waitFor();
  await button("OK").click();
  await pane.getByText("Bring the tent").hover();
  await pane.locator(".block-menu-button").hover();
  await page.locator(".tippy-box").getByText("Comment", { exact: true }).click();
  await write("Which?\n");
  await expectSoon(cards, ["Which?", "When?"]);

  await pane.locator(".comment-item").first().hover();
  await button("Reply").first().click();
  await write("The red one");
  await button("OK").click();
  await button("Hide Comment").click();
  await expectSoon(
    () => pane.locator(".comment-group-container > .comment-count:visible").allTextContents(),
    ["2", "1"],
  );

  await button(/^Save|^Read/).click();
  const line = pane.locator(".editor-block", { hasText: "We leave" });
  await line.hover({ position: { x: ((await line.boundingBox())?.width ?? 0) - 10, y: 8 } });
  await pane.locator(".block-comment-btn").click();
  await write("Early\n");
  await expect.poll(async () => (await cards())[0]).toBe("Early");

  await openHistory();
  await page.locator(".version-dialog .style-history-new", { hasText: "Friday" }).waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".version-dialog").waitFor({ state: "detached" });
});

test("another note has its comments in a dialog, and goes back to an earlier version", async () => {
  const docs = device.container.get("doc.service");
  const ignore = () => Promise.resolve();
  const upload = () => docs.uploadDocuments(device.kbGuid, ignore, ignore, async () => false);
  const html = (text: string) => `<html><body><p>Add ${text}</p></body></html>`;
  const { docGuid } = await device.kb.docApi.createDoc({
    title: "Soup",
    html: html("salt"),
    kbGuid: device.kbGuid,
    category: "/My Notes/",
  });
  await upload();
  await device.kb.docApi.saveHtml(docGuid, html("pepper"), "", []);
  await upload();
  await syncNow(page);
  await noteRow(page, "Soup").click();

  await button("Show Comment").click();
  await write("Too **hot** ");
  // Closing the dialog keeps what was typed.
  await page.keyboard.press("Escape");
  await page.locator(".writing").waitFor({ state: "detached" });
  await button("Show Comment").click();
  await write("now");
  // The field has a search of its own, which leaves the dialog open.
  await page.keyboard.press("Control+f");
  await page.locator(".editor-find-dialog-button-close").click();
  // The editor's own popups lie over the dialog.
  await page.locator(".writing .editor-block").dblclick({ position: { x: 8, y: 8 } });
  await button("Italic").click();
  await button("Send").click();
  await page.locator("article", { hasText: "Too hot now" }).locator(".style-bold", { hasText: "hot" }).waitFor();
  await page.getByRole("heading", { name: "Comment 1" }).waitFor();
  await button("Delete").click();
  await page.getByRole("heading", { name: "Comment 0" }).waitFor();
  await page.keyboard.press("Escape");

  await openHistory();
  const version = page.frameLocator(".MuiDialog-root iframe");
  await version.locator("del", { hasText: "salt" }).waitFor();
  await page.getByRole("dialog").getByRole("treeitem").nth(1).click();
  await button("Revert").click();
  await version.locator("del", { hasText: "pepper" }).waitFor();
  // The two earlier versions are one sitting.
  await page.getByRole("dialog").getByRole("treeitem", { expanded: false }).press("ArrowRight");
  await page.getByRole("dialog").getByRole("treeitem", { level: 2 }).click();
  await version.locator("del").waitFor({ state: "detached" });
  await version.getByText("Add salt").waitFor();
  await page.keyboard.press("Escape");
  await activePane(page).frameLocator("iframe").getByText("Add salt").waitFor();
});
