// Tabs, and what a note's page shows to whom.
import type { Page } from "playwright-core";
import { describe, expect, inject, type TestContext, test } from "vitest";
import { signIn as signInDevice, type TestDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop } from "./testing/launchDesktop.ts";
import { switchKb, syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, editAtEnd, noteLines, noteRow, openNote, waitForCaret, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, type Credentials, postToServer, signIn, waitForMainLayout } from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");

/** Six collaborative notes. Each team adds to every sync, so only the test of the roles asks for them. */
function seed(options: { notes?: number; coEdited?: number; teams?: boolean } = {}) {
  return postToServer<Credentials & { kbGuid: string }>("/test/seed", { notes: 6, teams: false, ...options });
}

async function openBrowser(context: TestContext, account: Credentials) {
  const client = await opened(context, openBrowserClient(serverUrl));
  await signIn(client.page, account);
  await syncNow(client.page);
  return { ...client, list: new NoteListPane(client.page) };
}

async function titlesOf(list: NoteListPane): Promise<[string, string, string]> {
  await expectSoon(async () => (await list.titles()).length > 2, true);
  const [first = "", second = "", third = ""] = await list.titles();
  return [first, second, third];
}

async function upload(device: TestDevice): Promise<void> {
  const ignore = () => Promise.resolve();
  await device.container.get("doc.service").uploadDocuments(device.kbGuid, ignore, ignore, async () => false);
}

/** Closes from the shell's side, as quitting does, while the page is held up for longer than the browser waits. */
function closeWhileBusy(page: Page): Promise<void> {
  return page.evaluate(() => {
    window.orvApp.windowManager.closeWindow();
    setTimeout(() => {
      for (const end = Date.now() + 1500; Date.now() < end;);
    });
  });
}

function tabNames(page: Page): Promise<string[]> {
  return page.locator(".orvella-tab-bar").getByRole("tab").allTextContents();
}

async function tabCommand(page: Page, name: string, entry: string): Promise<void> {
  await page.getByRole("tab", { name }).click({ button: "right" });
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

describe("tabs", () => {
  test("are replaced, added, pinned and closed; a pinned one is back after a restart", async (context) => {
    const { page, list } = await openBrowser(context, await seed());
    const [first, second, third] = await titlesOf(list);
    await openNote(page, first);
    await openNote(page, second);
    await expectSoon(() => page.title(), `${second} - Orvella`);
    await editAtEnd(page);
    await page.keyboard.type("One,");

    // Also from the list, the palette leads into the note.
    await page.keyboard.press("Control+Shift+2");
    await page.keyboard.press("Control+p");
    await page.locator("[role=combobox]:focus").waitFor();
    await page.keyboard.type(third);
    await page.getByRole("option", { name: third, exact: true }).waitFor();
    await page.keyboard.press("Control+Enter");
    await activePane(page).locator(".Pane2").getByText(third, { exact: true }).waitFor();
    await page.keyboard.press("Enter");
    await expectSoon(() => tabNames(page), [second, third]);
    await activePane(page).locator(".desktop-editor:focus").waitFor();
    await page.keyboard.type("into no note");

    await page.getByRole("tab", { name: second }).click();
    await waitForCaret(page);
    await page.keyboard.type(" two.");
    expect((await noteLines(page)).at(-1)).toMatch(/One, two\.$/);

    // The keyboard's way back: the key that chooses the tab is not typed into its note.
    const written = await noteLines(page);
    await page.getByRole("tab", { name: third }).click();
    // Who reads there goes on by keys, too.
    await activePane(page).locator(".desktop-editor:focus").waitFor();
    await page.getByRole("tab", { name: second }).press(" ");
    await waitForCaret(page);
    expect(await noteLines(page)).toEqual(written);

    // The palette gives the caret back although its line has been drawn anew meanwhile, as for the colours of code.
    await page.keyboard.press("Control+p");
    await page.locator("[role=combobox]:focus").waitFor();
    await activePane(page)
      .getByText("One, two.")
      .evaluate((line) => line.replaceChildren(...Array.from(line.childNodes, (node) => node.cloneNode(true))));
    await page.keyboard.press("Escape");
    await waitForCaret(page);
    await page.keyboard.type(" Three.");
    expect((await noteLines(page)).at(-1)).toMatch(/One, two\. Three\.$/);

    // The middle button opens no row that it was only let go on.
    await noteRow(page, second).hover();
    await page.mouse.down({ button: "middle" });
    await noteRow(page, first).hover();
    await page.mouse.up({ button: "middle" });
    expect(await tabNames(page)).toEqual([second, third]);

    // Neither the middle button nor the edge of a pane takes it to the title.
    await noteRow(page, first).click({ button: "middle" });
    await expectSoon(() => page.title(), `${first} - Orvella`);
    await page.keyboard.press("Control+w");
    await page.getByRole("tab", { name: second }).click();
    await waitForCaret(page);
    await page.keyboard.type(" Four.");
    await page.locator(".Resizer").first().dragTo(list.root);
    await page.keyboard.type(" Five.");
    expect((await noteLines(page)).at(-1)).toMatch(/Three\. Four\. Five\.$/);

    await page.keyboard.press("Control+w");
    await activePane(page).locator(".Pane2 .editor-main").waitFor({ state: "detached" });

    await tabCommand(page, second, "Pin");
    await tabCommand(page, third, "Close other tabs");
    expect(await tabNames(page)).toEqual([second, third]);
    await page.reload();
    await waitForMainLayout(page);
    await expectSoon(() => page.title(), `${second} - Orvella`);
    await list.show("All Notes");
    await openNote(page, first);
    expect(await tabNames(page)).toEqual([second, first]);

    // Closing a tab brings the caret back into the note that was being written.
    await page.getByRole("tab", { name: second }).click();
    await editAtEnd(page);
    await page.getByRole("tab", { name: first }).click();
    await page.keyboard.press("Control+w");
    await waitForCaret(page);
  });

  test("neither a save nor a sync leaves the folder that is being browsed", async (context) => {
    const { page, list } = await openBrowser(context, await seed());
    await writeNewNote(page, "Open");
    await list.show("Reading");
    await noteRow(page, "Open").waitFor({ state: "detached" });
    await noteRow(page, "Notes on keeping a notebook").waitFor();
    const browsed = await list.titles();

    // Saves the open note, which refreshes its tab.
    await activePane(page).locator(".title-block").click();
    await page.keyboard.press("End");
    await page.keyboard.type(" still");
    await expectSoon(() => page.title(), "Open still - Orvella");
    await syncNow(page);
    expect(await page.locator(".tree-item-selected").textContent()).toContain("Reading");
    expect(await list.titles()).toEqual(browsed);
  });

  test("a note in a window of its own keeps step with its tab, and its last keys when that closes", async (context) => {
    const account = await createAccount();
    const device = await signInDevice({ ...account, serverUrl });
    const lite = {
      category: "/My Notes/",
      title: "Lite.md",
      type: "lite/markdown",
      html: "<pre># Lite\n\nFirst</pre>",
    };
    await device.kb.docApi.createDoc({ kbGuid: device.kbGuid, ...lite });
    await upload(device);
    const desktop = await opened(context, launchDesktop());
    await signIn(desktop.page, account, serverUrl);
    await syncNow(desktop.page);
    const openWindow = async (title: string) => {
      const opening = desktop.context.waitForEvent("page");
      await new NoteListPane(desktop.page).command(title, "Open in New Window");
      return opening;
    };

    await writeNewNote(desktop.page, "Twice", "Here");
    const window = await openWindow("Twice");
    await expectSoon(() => noteLines(window), ["Twice", "Here"]);
    await expectSoon(() => window.title(), "Twice - Orvella");

    await editAtEnd(window);
    await window.keyboard.type("and there");
    await expectSoon(async () => (await noteLines(desktop.page)).join(""), "TwiceHereand there");
    await window.keyboard.type(", to the last key");
    await Promise.all([window.waitForEvent("close"), window.keyboard.press("Control+w").catch(() => {})]);
    await expectSoon(async () => (await noteLines(desktop.page)).join(""), "TwiceHereand there, to the last key");

    const busyWindow = await openWindow("Lite.md");
    await expectSoon(() => noteLines(busyWindow), ["Lite", "First"]);
    await editAtEnd(busyWindow);
    await busyWindow.keyboard.type(" and last");
    await Promise.all([busyWindow.waitForEvent("close"), closeWhileBusy(busyWindow)]);
    await noteRow(desktop.page, "Lite.md").click();
    await expectSoon(() => noteLines(desktop.page), ["Lite", "First and last"]);
  });
});

describe("a note's page", () => {
  test("goes by the rights in the note's own knowledge base, whichever is current", async (context) => {
    const { page, list } = await openBrowser(context, await seed({ notes: 3, teams: true }));
    const [mine] = await titlesOf(list);
    await openNote(page, mine);

    for (const [kb, refusal] of [
      ["Announcements", "You are currently a reader and cannot edit notes"],
      ["Community garden", "You currently have author permission and cannot edit other people's notes"],
    ] as const) {
      await switchKb(page, kb);
      await activePane(page).getByRole("button", { name: "Edit (Ctrl+E)" }).waitFor();
      await noteRow(page, mine).waitFor({ state: "detached" });
      const [theirs] = await titlesOf(list);
      await list.command(theirs, "Open in New Tab");
      await expectSoon(async () => (await noteLines(page))[0], theirs);
      const before = await noteLines(page);

      await switchKb(page, "Personal Notes");
      await noteRow(page, mine).waitFor();
      expect(await activePane(page).getByRole("button", { name: "No Edit Permission" }).isDisabled()).toBe(true);
      await activePane(page).locator(".editor-block").nth(1).dblclick();
      await page.getByText(refusal).waitFor();
      await page.keyboard.press("Control+e");
      await page.keyboard.type("mine now");
      expect(await noteLines(page)).toEqual(before);
      await page.keyboard.press("Control+w");
    }

    await switchKb(page, "Community garden");
    await writeNewNote(page, "Beans", "An author writes their own.");
    await noteRow(page, "Beans").getByText("An author writes their own.").waitFor();
  });

  test("asks for a protected note's password, and locks the note again when it goes", async (context) => {
    const account = await createAccount();
    const device = await signInDevice({ ...account, serverUrl });
    await device.kb.certApi.initCert("open sesame", "the cave", "");
    const fields = { kbGuid: device.kbGuid, category: "/My Notes/", title: "Diary", html: "<p>Dear diary</p>" };
    const { docGuid } = await device.kb.docApi.createProtectedDoc(fields, "open sesame");
    await upload(device);

    const { page } = await openBrowser(context, account);
    const readPage = () =>
      page.evaluate(async (path) => (await fetch(path)).text(), `/ks/note/view/${device.kbGuid}/${docGuid}/index.html`);
    const secret = activePane(page).frameLocator("iframe").getByText("Dear diary");
    await noteRow(page, "Diary").click();
    await page.getByText("Password hint: the cave").waitFor();
    await page.keyboard.type("open barley\n");
    await page.getByText("Invalid password").waitFor();
    await page.getByLabel("Encryption password for [Personal Notes]").fill("open sesame");
    await page.keyboard.press("Enter");
    await secret.waitFor();
    expect(await readPage()).toContain("Dear diary");

    await page.keyboard.press("Control+w");
    await expectSoon(async () => (await readPage()).includes("Dear diary"), false);
    await noteRow(page, "Diary").click();
    await secret.waitFor();
  });

  test("shows deleted notes for reading, and restores one", async (context) => {
    const account = await seed({ notes: 3, coEdited: 1 });
    const { page, list } = await openBrowser(context, account);
    const [collaborative, legacy] = await titlesOf(list);
    for (const title of [collaborative, legacy]) {
      await noteRow(page, title).click();
      await activePane(page).waitFor();
      await list.command(title, "Delete");
      await activePane(page).waitFor({ state: "detached" });
    }
    await syncNow(page);
    await list.show("Trash");
    await expectSoon(async () => (await list.titles()).toSorted(), [collaborative, legacy].toSorted());

    await openNote(page, collaborative);
    await activePane(page).locator(".editor-block").nth(1).dblclick();
    expect(await activePane(page).locator("[contenteditable=true], button").count()).toBe(0);

    await noteRow(page, legacy).click();
    await activePane(page).frameLocator("iframe").locator("button[value=recover]").click();
    await expectSoon(() => list.titles(), [collaborative]);
  });

  test("says why a note cannot be loaded, and tries again by itself", async (context) => {
    const { kbGuid, ...account } = await seed({ notes: 3, coEdited: 1 });
    // Or the download for offline reading, which follows each sync, would bring the notes.
    for (const path of ["/ks/note/download/", `/ks/note/${kbGuid}/`]) {
      await postToServer("/test/fail", { userId: account.userId, path, code: 500, times: 1000 });
    }
    const { page, list, context: browser } = await openBrowser(context, account);
    const [collaborative, legacy] = await titlesOf(list);
    await browser.setOffline(true);

    for (const title of [legacy, collaborative]) {
      await noteRow(page, title).click();
      await page.getByRole("tabpanel", { name: title }).getByText("Unable to load note").waitFor();
    }
    await activePane(page).getByText("Show details").click();
    await activePane(page).getByText("no local doc, cannot fetch remote doc").first().waitFor();

    // Without a sync, which comes only every minute.
    await postToServer("/test/reset", { userId: account.userId });
    await browser.setOffline(false);
    await expectSoon(() => noteLines(page).then(([first]) => first), collaborative);
  });
});
