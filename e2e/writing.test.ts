// A note's way from the keys of one client to the screen of another, whatever happens in between.
import type { Page } from "playwright-core";
import { describe, expect, inject, type TestContext, test } from "vitest";
import { delay } from "../base/index.ts";
import { expectNoAxeFindings, setColorScheme } from "./testing/expectNoAxeFindings.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import type {} from "../brindle/index.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, editAtEnd, noteLines, noteRow, openNote, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, type Credentials, signIn, signOut, waitForMainLayout } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

const serverUrl = inject("serverUrl");

async function openBrowser(context: TestContext, account: Credentials): Promise<Page> {
  const { page } = await opened(context, openBrowserClient(serverUrl));
  await signIn(page, account);
  await syncNow(page);
  return page;
}

/** One person with a laptop, whose network can be cut, and a browser elsewhere. */
async function twoClients(context: TestContext) {
  const account = await createAccount();
  const cable = await opened(context, NetworkCable.to(serverUrl));
  const openLaptop = async () => {
    const desktop = await opened(context, launchDesktop());
    await signIn(desktop.page, account, cable.url);
    await syncNow(desktop.page);
    return desktop;
  };
  const [laptop, browser] = await Promise.all([openLaptop(), openBrowser(context, account)]);
  return { account, cable, laptop, browser };
}

/** From now on the disk takes nothing of a note, and the page is held up for longer than a browser waits for its end. */
function slowDown(page: Page): Promise<void> {
  return page.evaluate(() => {
    const opening = indexedDB.open("orv-editor-ot");
    opening.onsuccess = () => {
      const docs = opening.result.transaction("docs", "readwrite").objectStore("docs");
      const hold = () => void (docs.count().onsuccess = hold);
      hold();
      setInterval(() => {
        for (const end = Date.now() + 1500; Date.now() < end;);
      });
    };
  });
}

/** The page syncs until its list has the note, and opens it. */
async function expectToArrive(page: Page, lines: [title: string, ...text: string[]]): Promise<void> {
  await expectSoon(
    async () => (await syncNow(page), new NoteListPane(page).titles()),
    expect.arrayContaining([lines[0]]),
  );
  await openNote(page, lines[0]);
  await expectSoon(() => noteLines(page), lines);
}

function uploadMark(page: Page, title: string) {
  return noteRow(page, title).getByRole("img", { name: "Not uploaded yet" });
}

/** Syncs instead of waiting for the sync that follows a change by itself, which the first journey does. */
function expectUploaded(page: Page, title: string): Promise<void> {
  return expectSoon(async () => {
    await syncNow(page);
    return [await noteRow(page, title).count(), await uploadMark(page, title).count()];
  }, [1, 0]);
}

async function closeTab(page: Page): Promise<void> {
  await page.keyboard.press("Control+w");
  await activePane(page).waitFor({ state: "detached" });
}

async function startAgain(laptop: Desktop): Promise<void> {
  await laptop.start();
  await waitForMainLayout(laptop.page);
}

describe("writing a note", () => {
  test("reaches the list and a second client, where it is read first and then edited together", async (context) => {
    const { laptop, browser } = await twoClients(context);
    const { page } = laptop;
    await writeNewNote(page, "Lisbon", "We leave on Friday.");
    await noteRow(page, "Lisbon").getByText("We leave on Friday.").waitFor();
    await uploadMark(page, "Lisbon").waitFor({ state: "detached" });
    await expectSoon(() => page.title(), "Lisbon - Orvella");

    await expectToArrive(browser, ["Lisbon", "We leave on Friday."]);
    const line = activePane(browser).getByText("We leave");
    await line.click({ position: { x: 1, y: 8 } });
    await browser.keyboard.type("not yet");
    await browser.keyboard.press("Control+e");
    await browser.keyboard.type("Good: ");
    await page.keyboard.type(" At nine.");
    for (const each of [page, browser]) {
      await expectSoon(() => noteLines(each), ["Lisbon", "Good: We leave on Friday. At nine."]);
    }

    await browser.keyboard.press("Control+e");
    await activePane(browser).getByRole("button", { name: "Edit (Ctrl+E)" }).waitFor();
    // Who selects words while reading means to copy them.
    await line.selectText();
    await browser.keyboard.press("Control+e");
    await browser.keyboard.type("now ");
    await expectSoon(() => noteLines(browser), ["Lisbon", "Good: now We leave on Friday. At nine."]);
  });

  test("works without a mouse and by ear, in both themes and in the editor's dialogs", async (context) => {
    const page = await openBrowser(context, await createAccount());
    const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
    await writeNewNote(page, "Lisbon", "Another day", "");
    await page.keyboard.type("/todo\npack");
    await page.getByRole("checkbox", { name: "pack", checked: false }).waitFor();
    await page.keyboard.press("Alt+Enter");
    await page.getByRole("checkbox", { name: "pack", checked: true }).waitFor();

    // Tab only passes the note on its way to the buttons behind it.
    await page.keyboard.press("Control+Shift+2");
    const lines = await noteLines(page);
    const isIn = (selector: string) => page.evaluate((css) => document.activeElement?.matches(css), selector);
    const tabTo = async (selector: string) => {
      for (let steps = 0; steps < 20 && !(await isIn(selector)); steps++) await page.keyboard.press("Tab");
    };
    await tabTo(".root-container");
    await page.getByRole("textbox", { name: "Lisbon" }).and(page.locator(":focus")).waitFor();
    await page.keyboard.press("Shift+Tab");
    expect(await isIn(".desktop-editor")).toBe(false);
    await tabTo("[aria-label=Style]");
    expect([await isIn("[aria-label=Style]"), await noteLines(page)]).toEqual([true, lines]);
    // Past the last of them it leaves the page, which is no reason to go back into the note.
    for (let steps = 0; steps < 15; steps++) await page.keyboard.press("Tab");
    expect(await activePane(page).locator("[class*=editor-block-padding]").count()).toBe(0);

    // The palette styles what is selected, also when the way there leads through a field and the note.
    await activePane(page)
      .getByText("Another day")
      .dblclick({ position: { x: 8, y: 8 } });
    await page.getByPlaceholder("Search").focus();
    await tabTo("[aria-label=Style]");
    await page.keyboard.press("Enter");
    // Its buttons learn a moment later what is selected.
    await button(/^Italic/)
      .and(page.locator(":enabled"))
      .press("Enter");
    await activePane(page)
      .locator(".style-italic", { hasText: /^Another$/ })
      .waitFor();
    await page.keyboard.press("Escape");

    for (const scheme of ["light", "dark"] as const) {
      await setColorScheme(page, scheme);
      await expectNoAxeFindings(page, scheme);
      for (const [key, name] of [
        ["Control+k", /link/],
        ["Control+h", "Find"],
      ] as const) {
        await activePane(page).getByText("Another").dblclick();
        await page.keyboard.press(key);
        await page.getByRole("dialog", { name }).waitFor();
        await expectNoAxeFindings(page, `${key}, ${scheme}`);
        await page.keyboard.press("Escape");
      }
      await button("Info").press("Enter");
      await expectNoAxeFindings(page, `Info, ${scheme}`);
      await button("Check History Version").press("Enter");
      const history = page.getByRole("dialog", { name: "Version history" });
      await history.getByRole("option").first().waitFor();
      await expectNoAxeFindings(page, `history, ${scheme}`);
      for (let steps = 0; steps < 5; steps++) await page.keyboard.press("Tab");
      await history.and(page.locator(":focus-within")).waitFor();
      await page.keyboard.press("Escape");
      await history.waitFor({ state: "detached" });
    }

    await activePane(page).getByText("pack").click();
    const focusedNote = page.getByRole("document", { name: "Lisbon" }).and(page.locator(":focus"));
    await page.keyboard.press("Control+e");
    await focusedNote.waitFor();
    // The list goes with the focus in it.
    await page.keyboard.press("Control+Shift+2");
    await page.locator(".focus-note-list:focus").waitFor();
    await page.keyboard.press("Escape");
    await focusedNote.waitFor();
  });

  test("leaves ordinary lines as they are typed, slowly or in a rush", async (context) => {
    const page = await openBrowser(context, await createAccount());
    const lines = [
      "N/A",
      "km/h",
      "1/2",
      "I/O",
      "C++",
      "A+",
      "w/",
      "see https://x.org/",
      "bob@example.com",
      "and/or",
      "price $5 or $6",
      "2 * 3 * 4",
      "x ** y ** z",
      "1 + 2",
      "5 / 3",
      "2 +",
      "苹果、",
    ];
    await writeNewNote(page, "Rush", ...lines, "end");
    await expectSoon(() => noteLines(page), ["Rush", ...lines, "end"]);

    await writeNewNote(page, "Slow", "");
    for (const line of lines) {
      await page.keyboard.type(line);
      // Long enough for a list to open and load.
      await delay(400);
      await page.keyboard.press("Enter");
    }
    await page.keyboard.type("end");
    await expectSoon(() => noteLines(page), ["Slow", ...lines, "end"]);
  });

  test("obeys the application's menu, which zooms without touching the text", async (context) => {
    const { page } = await opened(context, launchDesktop());
    await signIn(page, await createAccount(), serverUrl);
    await writeNewNote(page, "Menu", "Word");
    await page.keyboard.press("Control+Shift+ArrowLeft");
    const choose = async (menu: string, entry: string) => {
      await page.keyboard.press("F10");
      await page.getByRole("menuitem", { name: menu }).click();
      await page.getByRole("menuitem", { name: entry }).click();
    };

    const scale = await page.evaluate(() => devicePixelRatio);
    await choose("View", "Zoom in");
    await waitUntil(() => page.evaluate((before) => devicePixelRatio > before, scale));
    expect(await activePane(page).locator(".style-sub").count()).toBe(0);
    await choose("View", "Reset zoom");

    await page.keyboard.press("Delete");
    await expectSoon(() => noteLines(page), ["Menu"]);
    await choose("Edit", "Undo");
    await expectSoon(() => noteLines(page), ["Menu", "Word"]);
    await choose("Edit", "Redo");
    await expectSoon(() => noteLines(page), ["Menu"]);
  });

  test("loses no key and keeps its editor while syncs end and bring changes", async (context) => {
    const account = await createAccount();
    const [page, other] = await Promise.all([openBrowser(context, account), openBrowser(context, account)]);
    await writeNewNote(page, "Draft", "<>");
    await page.keyboard.press("ArrowLeft");
    const editor = await activePane(page).locator(".root-container").elementHandle();

    let isSyncing = true;
    const syncs = (async () => {
      await writeNewNote(other, "News");
      await waitUntil(async () => (await syncNow(other), await syncNow(page), noteRow(page, "News").count()));
      await syncNow(page);
    })().finally(() => (isSyncing = false));
    let typed = "";
    for (let word = 0; word < 20 || isSyncing; word++) {
      typed += `w${word},`;
      await page.keyboard.type(`w${word},`, { delay: 15 });
    }
    await syncs;

    expect(await noteLines(page)).toEqual(["Draft", `<${typed}>`]);
    expect(await editor?.evaluate((root) => root === document.activeElement)).toBe(true);
    await expectToArrive(other, ["Draft", `<${typed}>`]);
  });

  test("without a network arrives after a restart, although its tab was closed", async (context) => {
    const { laptop, browser, cable } = await twoClients(context);
    await writeNewNote(laptop.page, "Known", "Written online.");
    await expectToArrive(browser, ["Known", "Written online."]);
    await closeTab(laptop.page);

    cable.cut();
    await openNote(laptop.page, "Known");
    await editAtEnd(laptop.page);
    await laptop.page.keyboard.type("And on the train.");
    await closeTab(laptop.page);
    await writeNewNote(laptop.page, "Unknown", "Begun in a tunnel.");
    await uploadMark(laptop.page, "Known").waitFor();
    await closeTab(laptop.page);

    await laptop.quit();
    await startAgain(laptop);
    await openNote(laptop.page, "Unknown");
    expect(await noteLines(laptop.page)).toEqual(["Unknown", "Begun in a tunnel."]);
    // A tab that was never shown has no editor either.
    await noteRow(laptop.page, "Known").click({ modifiers: ["Control"] });
    await new NoteListPane(laptop.page).command("Known", "Open in New Tab");
    await laptop.page.getByRole("tab", { name: "Known", selected: false }).waitFor();

    cable.mend();
    await syncNow(laptop.page);
    await expectSoon(async () => (await noteLines(browser)).join(""), "KnownWritten online.And on the train.");
    await expectToArrive(browser, ["Unknown", "Begun in a tunnel."]);
    for (const title of ["Known", "Unknown"]) await expectUploaded(laptop.page, title);
  });

  test("loses neither text nor title to what comes right after the last key", async (context) => {
    const { laptop, browser, cable, account } = await twoClients(context);
    const endings: Record<string, () => Promise<void>> = {
      quit: async () => (await laptop.quit(), startAgain(laptop)),
      "slow quit": async () => (await slowDown(laptop.page), await laptop.quit(), startAgain(laptop)),
      "sign-out": async () => (await signOut(laptop.page), signIn(laptop.page, account, cable.url)),
      async "power cut"() {
        // Nothing saves a key that is still on its way to the disk. The reports that wait for seconds are not waited for.
        await noteRow(laptop.page, "Before the power cut").waitFor();
        const root = activePane(laptop.page).locator(".root-container");
        const readStored = async (element: HTMLElement) => {
          const { appId, docId, userId } = window.Brindle.getEditor(element).auth;
          return JSON.stringify(await window.Brindle.getOfflineDocData(appId, docId, userId));
        };
        await waitUntil(async () => (await root.evaluate(readStored)).includes("Before the power cut"));
        await laptop.kill();
        await startAgain(laptop);
      },
    };

    for (const [name, end] of Object.entries(endings)) {
      // With the cable cut, only what is on the device can arrive.
      cable.cut();
      await writeNewNote(laptop.page, "Before", `Typed before the ${name}.`);
      await laptop.page.keyboard.press("Control+Home");
      await laptop.page.keyboard.press("End");
      await laptop.page.keyboard.type(` the ${name}`);
      if (name === "sign-out") cable.mend();
      await end();
      cable.mend();
      await syncNow(laptop.page);
      await expectToArrive(browser, [`Before the ${name}`, `Typed before the ${name}.`]);
      await expectUploaded(laptop.page, `Before the ${name}`);
    }
  });

  test("in a browser page that is closed right after the last key arrives with the next visit", async (context) => {
    const account = await createAccount();
    const cable = await opened(context, NetworkCable.to(serverUrl));
    const [client, other] = await Promise.all([
      opened(context, openBrowserClient(cable.url)),
      openBrowser(context, account),
    ]);
    await signIn(client.page, account);
    await syncNow(client.page);
    await writeNewNote(client.page, "Closed", "In a hurry.");
    await client.page.keyboard.press("Control+Home");
    await client.page.keyboard.press("End");
    cable.cut();
    await client.page.keyboard.type(" at once");
    await client.page.close();

    cable.mend();
    const page = await client.context.newPage();
    await page.goto(cable.url);
    await waitForMainLayout(page);
    await syncNow(page);
    await expectToArrive(other, ["Closed at once", "In a hurry."]);
  });

  test("stands once when Safari shows a page again, which then begins anew", async (context) => {
    const userAgent = "Mozilla/5.0 (Macintosh) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Safari/605.1.15";
    const { page } = await opened(context, openBrowserClient(`${serverUrl}//#top`, { userAgent }));
    await signIn(page, await createAccount());
    await writeNewNote(page, "Trip", "Pack");
    // Chromium itself keeps no page that holds locks.
    const tell = (type: string) =>
      page.evaluate((name) => dispatchEvent(new PageTransitionEvent(name, { persisted: true })), type);
    await page.keyboard.type(" socks");
    await tell("pagehide");
    await Promise.all([page.waitForEvent("load"), tell("pageshow")]);
    await openNote(page, "Trip");
    await expectSoon(() => noteLines(page), ["Trip", "Pack socks"]);
  });
});
