// Pictures and files of a note, from one client's clipboard to the screen of another.
import { appendFile, readFile } from "node:fs/promises";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { markdownToHtml } from "../base/index.ts";
import type {} from "../brindle/index.ts";
import { addNote, upload } from "../sdk/testing/notes.ts";
import { signIn as signInDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { cancelFileDialog } from "./testing/fileDialog.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import {
  activePane,
  editAtEnd,
  noteRow,
  openNote,
  pasteFile,
  showPreviewInNote,
  statusAtService,
  writeNewNote,
} from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn, waitForMainLayout } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

let cable: NetworkCable;
let laptop: Desktop;
let browser: BrowserClient;

beforeAll(async () => {
  const account = await createAccount();
  const device = await signInDevice({ ...account, serverUrl: inject("serverUrl") });
  await addNote(device, { title: "Shot.md", type: "lite/markdown", html: markdownToHtml("# Shot\n\nTaken") });
  await upload(device);
  cable = await NetworkCable.to(inject("serverUrl"));
  [laptop, browser] = await Promise.all([launchDesktop(), openBrowserClient(inject("serverUrl"))]);
  await Promise.all([signIn(laptop.page, account, cable.url), signIn(browser.page, account)]);
  await Promise.all([syncNow(laptop.page), syncNow(browser.page)]);
});

afterAll(async () => {
  cable.dispose();
  await Promise.all([laptop.dispose(), browser.dispose()]);
});

function storedPictures(page: Page): Locator {
  return activePane(page).locator('img.editor-image[data-src$=".svg"]');
}

function expectPicture(page: Page, width: number): Promise<void> {
  const read = (images: HTMLImageElement[]) => images.map((image) => image.naturalWidth);
  return expectSoon(() => storedPictures(page).evaluateAll(read), [width]);
}

async function closeTab(page: Page): Promise<void> {
  await page.keyboard.press("Control+w");
  await activePane(page).waitFor({ state: "detached" });
}

async function openElsewhere(title: string): Promise<void> {
  await waitUntil(
    async () => (await syncNow(laptop.page), await syncNow(browser.page), noteRow(browser.page, title).count()),
  );
  await openNote(browser.page, title);
}

test("a picture pasted without a network, and from there into another note, reaches a second client", async () => {
  cable.cut();
  await writeNewNote(laptop.page, "Tunnel", "");
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="123" height="80"><circle r="80"/></svg>';
  await pasteFile(laptop.page, "view.svg", "image/svg+xml", picture);
  await expectPicture(laptop.page, 123);
  await storedPictures(laptop.page).click();
  await laptop.page.keyboard.press("Control+c");
  await writeNewNote(laptop.page, "Copy", "");
  await laptop.page.keyboard.press("Control+v");
  await expectPicture(laptop.page, 123);
  await closeTab(laptop.page);

  await laptop.restart();
  await waitForMainLayout(laptop.page);
  await openNote(laptop.page, "Tunnel");
  await expectPicture(laptop.page, 123);

  cable.mend();
  for (const title of ["Copy", "Tunnel"]) {
    await openElsewhere(title);
    await expectPicture(browser.page, 123);
    // The browser would answer the second from its cache, so the service is asked itself.
    await expectSoon(() => storedPictures(browser.page).evaluate(statusAtService), 200);
  }
});

test("a picture from another client shows without a network, though nobody has looked at it here", async () => {
  await writeNewNote(browser.page, "Coast", "");
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="55" height="9"/>';
  await pasteFile(browser.page, "sea.svg", "image/svg+xml", picture);
  await expectPicture(browser.page, 55);
  const name = (await storedPictures(browser.page).getAttribute("data-src")) ?? "";
  await waitUntil(async () => {
    for (const { page } of [browser, laptop]) await syncNow(page);
    const address = `http://orvella.localhost/resources/${name.replace(".svg", "")}`;
    return laptop.page.evaluate(async (key) => Boolean(await caches.match(key)), address);
  });

  cable.cut();
  await openNote(laptop.page, "Coast");
  await expectPicture(laptop.page, 55);
  cable.mend();
});

test("a picture that is on its way at a crash is there when its note is read again", async () => {
  await writeNewNote(laptop.page, "Crash", "");
  await laptop.page.evaluate(() => void (XMLHttpRequest.prototype.send = () => {}));
  await pasteFile(
    laptop.page,
    "late.svg",
    "image/svg+xml",
    '<svg xmlns="http://www.w3.org/2000/svg" width="77" height="9"/>',
  );
  await noteRow(laptop.page, "Crash").waitFor();
  const isOnDisk = async (root: HTMLElement) => {
    const { appId, docId, userId } = window.Brindle.getEditor(root).auth;
    const opening = indexedDB.open("orv-editor-uploads");
    await new Promise((resolve) => (opening.onsuccess = resolve));
    const files = opening.result.transaction("files").objectStore("files").getAll();
    await new Promise((resolve) => (files.onsuccess = resolve));
    opening.result.close();
    const doc = JSON.stringify(await window.Brindle.getOfflineDocData(appId, docId, userId));
    return doc.includes("uploadId") && (files.result as { file: File }[]).some(({ file }) => file.name === "late.svg");
  };
  await waitUntil(() => activePane(laptop.page).locator(".root-container").evaluate(isOnDisk));
  await laptop.kill();

  await laptop.start();
  await waitForMainLayout(laptop.page);
  await openNote(laptop.page, "Crash");
  await expectPicture(laptop.page, 77);
});

test("a picture that a Markdown note is still storing is there after the system has ended the application", async () => {
  await noteRow(laptop.page, "Shot.md").click();
  await editAtEnd(laptop.page);
  await laptop.page.evaluate(() => {
    const { put } = Cache.prototype;
    Cache.prototype.put = async function (...args) {
      await new Promise((resolve) => setTimeout(resolve, 3000));
      return put.apply(this, args);
    };
  });
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="66" height="9"/>';
  await pasteFile(laptop.page, "shot.svg", "image/svg+xml", picture);
  await laptop.restart();
  await waitForMainLayout(laptop.page);
  await noteRow(laptop.page, "Shot.md").click();
  await expectPicture(laptop.page, 66);
});

test("without a network a Word file shows in its note and full screen", async () => {
  const { page } = laptop;
  cable.cut();
  await writeNewNote(page, "Shopping", "");
  const content = new Uint8Array(await readFile("server/imports/samples/lists.docx"));
  await pasteFile(page, "lists.docx", "", content);
  const card = activePane(page).locator(".embed-office-card");
  await card.getByRole("button", { name: "Open", exact: true }).waitFor();
  await card.click();
  const dialog = page.getByRole("dialog", { name: "lists.docx" });
  await dialog.frameLocator("iframe").frameLocator("iframe").getByText("Between").first().waitFor();
  await page.keyboard.press("Escape");
  await showPreviewInNote(page);
  const preview = activePane(page).frameLocator(".office-embed iframe");
  await preview.frameLocator("iframe").getByText("Between").first().waitFor();
  cable.mend();
});

test("in a browser, a source that hangs keeps no later diagram from being drawn beside a file's preview", async () => {
  const { page } = browser;
  await writeNewNote(page, "Hung", "");
  await page.evaluate(async () => {
    const open = (permissions: string, srcdoc: string) => {
      const frame = Object.assign(document.createElement("iframe"), { srcdoc });
      frame.setAttribute("sandbox", permissions);
      document.body.append(frame);
      return frame;
    };
    open("", "A preview");
    // As the frame of such a source is, once it has taken too long.
    const levels = Array.from({ length: 12 }, (_, i) => `<g id="l${i + 1}">${`<use href="#l${i}"/>`.repeat(10)}</g>`);
    const hung = open("allow-scripts", `<svg><path id="l0" d="M0 0h9"/>${levels.join("")}</svg>`);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    hung.remove();
    const root = document.querySelector<HTMLElement>("[role=tabpanel].active .root-container");
    if (root) window.Brindle.getEditor(root).insertMermaid(root, 1, "graph LR;Still-->here");
  });
  await activePane(page).locator("[data-code] svg", { hasText: "Still" }).waitFor();
  await page.frameLocator("body > iframe[sandbox='']").getByText("A preview").waitFor();
});

test("a file is edited in another program and goes back into its note", async () => {
  const { page } = laptop;
  await writeNewNote(page, "Minutes", "");
  await pasteFile(page, "minutes.txt", "text/plain", "Present: Ann");
  await activePane(page).locator(".embed-office-card").getByRole("button", { name: "Edit" }).click();
  const update = page
    .getByRole("dialog", { name: "Editing file: minutes.txt" })
    .getByRole("button", { name: "Update file" });
  expect(await update.isDisabled()).toBe(true);

  const path = await waitUntil(async () => (await laptop.openedOutside()).at(-1));
  expect(await readFile(path, "utf8")).toBe("Present: Ann");
  // The keys of the page rest under the dialog.
  await page.keyboard.press("Control+w");
  await appendFile(path, ", Bob");
  await waitUntil(() => update.isEnabled());
  // Only this page can take the changed file back, so "Quit" leaves it open.
  await page.keyboard.press("F10");
  await page.getByRole("menuitem", { name: "File" }).click();
  await page.getByRole("menuitem", { name: "Quit Orvella" }).click();
  await update.click();
  await update.waitFor({ state: "detached" });

  // In a window of its own, whose note is only read by the time that the file comes back.
  const opening = laptop.context.waitForEvent("page");
  await new NoteListPane(page).command("Minutes", "Open in New Window");
  const ownWindow = await opening;
  await editAtEnd(ownWindow);
  await activePane(ownWindow).locator(".embed-office-card").getByRole("button", { name: "Edit" }).dblclick();
  const again = ownWindow.getByRole("dialog", { name: "Editing file: minutes.txt" });
  await again.waitFor();
  const copies = new Set(await laptop.openedOutside());
  expect(copies.size).toBe(2);
  await appendFile([...copies][1] ?? "", ", Cy");
  await ownWindow.evaluate(() =>
    window.Brindle.getEditor(document.querySelector(".root-container") as Element).setReadOnly(true),
  );
  await again.getByRole("button", { name: "Update file" }).click();
  await again.waitFor({ state: "detached" });
  // By its own key, which waits until the note is stored.
  await Promise.all([ownWindow.waitForEvent("close"), ownWindow.keyboard.press("Control+w").catch(() => {})]);

  await openElsewhere("Minutes");
  await activePane(browser.page).getByText("21 Bytes").waitFor();
  const saving = browser.page.waitForEvent("download");
  await activePane(browser.page).getByRole("button", { name: "Download" }).click();
  expect(await readFile(await (await saving).path(), "utf8")).toBe("Present: Ann, Bob, Cy");
});

test("while a file is on its way its note stays open and editable, and the page objects to closing", async () => {
  const { page } = browser;
  await writeNewNote(page, "Slow", "");
  const network = await page.evaluateHandle(() => {
    const { prototype } = XMLHttpRequest;
    const send = Reflect.get(prototype, "send");
    let resume = () => {};
    const resumed = new Promise<void>((resolve) => (resume = resolve));
    prototype.send = function (body) {
      void resumed.then(() => send.call(this, body));
    };
    return { resume };
  });
  const objects = () => page.evaluate(() => !dispatchEvent(new Event("beforeunload", { cancelable: true })));
  await pasteFile(page, "slow.txt", "text/plain", "Slowly");
  await activePane(page).getByText("6 Bytes").waitFor();
  await page.keyboard.press("Control+w");
  await page.keyboard.press("Control+e");
  await page.getByText("A file is still being uploaded").first().waitFor();
  expect(await objects()).toBe(true);

  await network.evaluate(({ resume }) => resume());
  await activePane(page).getByRole("button", { name: "Download" }).waitFor();
  await expectSoon(objects, false);
});

test("a program added without a network is never run, and its later refusal is told", async () => {
  const { page } = laptop;
  cable.cut();
  await writeNewNote(page, "Tools", "");
  await pasteFile(page, "setup.exe", "", "MZ");
  await activePane(page).getByRole("button", { name: "Open", exact: true }).click();
  await cancelFileDialog(page);
  expect((await laptop.openedOutside()).filter((path) => path.endsWith(".exe"))).toEqual([]);

  cable.mend();
  const notice = page.getByText('The server refused a file in "Tools" because of its type');
  await waitUntil(async () => (await syncNow(page), notice.count()));
});
