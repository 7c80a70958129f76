// Notes that are not collaborative, and the links between notes.
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, inject, onTestFinished, test } from "vitest";
import { signIn as signInDevice, type TestDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, editAtEnd, noteLines, noteRow, waitForCaret, writeNewNote } from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn, waitForMainLayout } from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");
const PASSWORD = "open sesame";
const LITE = '# Recipe\n\n![a cake](index_files/cake.png "Mine")\n\n<kbd>Stir</kbd> __well__\n\nBake';
const PICTURE = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);
const litePage = (markdown: string) => `<html><body><pre>${markdown.replaceAll("<", "&lt;")}</pre></body></html>`;

let client: BrowserClient;
let page: Page;
let device: TestDevice;
const guids = new Map<string, string>();

const frame = () => activePane(page).frameLocator("iframe");
const button = (name: string | RegExp) => activePane(page).getByRole("button", { name });

function fetchStored(title: string, file = "index.html"): Promise<string> {
  const path = `/ks/note/view/${device.kbGuid}/${guids.get(title)}/${file}`;
  return page.evaluate(async (address) => (await fetch(address)).text(), path);
}

const isStored = async (title: string, text: string) => (await fetchStored(title)).includes(text);

async function upload(): Promise<void> {
  const ignore = () => Promise.resolve();
  await device.container.get("doc.service").uploadDocuments(device.kbGuid, ignore, ignore, async () => false);
}

/** Another device replaces the body of an open note. */
async function writeElsewhere(title: string, html: string): Promise<void> {
  const docGuid = guids.get(title) ?? "";
  await syncNow(page);
  await device.kb.docApi.getDoc(docGuid, "remote");
  await device.kb.docApi.saveHtml(docGuid, html, "", []);
  await upload();
  await syncNow(page);
}

async function closeTab(): Promise<void> {
  await page.keyboard.press("Control+w");
  await activePane(page).waitFor({ state: "detached" });
}

async function reopenWindow(): Promise<void> {
  await page.reload();
  await waitForMainLayout(page);
}

async function editPageAtEnd(): Promise<void> {
  await button(/^Edit/).click();
  await frame().locator("body[contenteditable=true]:focus").waitFor();
  await page.keyboard.press("Control+End");
}

beforeAll(async () => {
  const account = await createAccount();
  device = await signInDevice({ ...account, serverUrl });
  const { docApi, certApi } = device.kb;
  const place = { kbGuid: device.kbGuid, category: "/My Notes/" };
  const resources = [{ name: "cake.png", buffer: new Uint8Array(PICTURE) }];
  const hostile = '<script>parent.hacked=1</script><img name="body" src="x" onerror="parent.hacked=1">';
  for (const fields of [
    { title: "Recipe.md", type: "lite/markdown", html: litePage(LITE), resources },
    { title: "Shot.md", type: "lite/markdown", html: litePage("![](index_files/cake.png)\n\nTaken"), resources },
    { title: "Beside.md", type: "lite/markdown", html: litePage("Left") },
    { title: "Errand.md", type: "lite/markdown", html: litePage("Buy") },
    { title: "Mislabelled.md", type: "lite/markdown", html: "<body><div>## Not lite</div><div>$x_1*y_2$</div></body>" },
    {
      title: "Letter",
      html: `<h2>Dear all</h2><p style="color:#000">red <b>me</b>nü, blue ${"menü".normalize("NFD")}</p>${hostile}<p>Yours</p>`,
    },
    { title: "Plan", html: "<p>Go home</p>" },
    { title: "Novel", html: Array.from({ length: 99 }, (_each, index) => `<p>Line ${index}.</p>`).join("") },
    { title: "Old", html: '<p>Some <b>bold</b></p><p><img src="index_files/cake.png"></p>', resources },
  ]) {
    guids.set(fields.title, (await docApi.createDoc({ ...place, ...fields })).docGuid);
  }
  await certApi.initCert(PASSWORD, "the cave", "");
  guids.set(
    "Diary",
    (await docApi.createProtectedDoc({ ...place, title: "Diary", html: "<p>Dear diary</p>" }, PASSWORD)).docGuid,
  );
  await upload();

  client = await openBrowserClient(serverUrl, { permissions: ["clipboard-read", "clipboard-write"] });
  ({ page } = client);
  await signIn(page, account);
  await syncNow(page);
});

afterAll(() => client.dispose());

describe("a lite note", () => {
  test("is not rewritten by opening it, and keeps the last keys and all that was not edited", async () => {
    const before = await fetchStored("Recipe.md");
    await noteRow(page, "Recipe.md").click();
    await activePane(page).locator("img[src$='index_files/cake.png']").waitFor();
    await editAtEnd(page);
    await closeTab();
    expect(await fetchStored("Recipe.md")).toBe(before);

    await noteRow(page, "Recipe.md").click();
    await editAtEnd(page);
    await page.keyboard.type(" long");
    await closeTab();
    expect(await fetchStored("Recipe.md")).toContain(
      'cake.png "Mine")\n\n&lt;kbd&gt;Stir&lt;/kbd&gt; __well__\n\nBake long</pre>',
    );

    await noteRow(page, "Recipe.md").click();
    await editAtEnd(page);
    await page.keyboard.type(" and hot");
    await reopenWindow();
    await expectSoon(() => isStored("Recipe.md", "Bake long and hot"), true);
    expect(await fetchStored("Recipe.md", "index_files/cake.png")).toContain("PNG");
  });

  test("shows what another device has written, and names its title", async () => {
    await noteRow(page, "Recipe.md").click();
    await editAtEnd(page);
    await writeElsewhere("Recipe.md", litePage("# Recipe\n\nBuy one\n\nBake long and hot, or cold"));
    await expectSoon(() => noteLines(page), ["Recipe", "Buy one", "Bake long and hot, or cold"]);
    await activePane(page).locator(".word-counter").getByRole("img", { name: "8", exact: true }).waitFor();
    await page.keyboard.type("ter");
    await expectSoon(() => noteLines(page), ["Recipe", "Buy one", "Bake long and hotter, or cold"]);

    await activePane(page).locator(".title-block").click();
    await page.keyboard.press("End");
    await page.keyboard.type("s");
    await page.getByRole("tabpanel", { name: "Recipes" }).waitFor();

    // The note beside it follows as well, and goes when it is deleted.
    const list = new NoteListPane(page);
    await list.command("Beside.md", "Open in Right Pane");
    await activePane(page).getByText("Left").waitFor();
    await writeElsewhere("Beside.md", litePage("Right"));
    await activePane(page).getByText("Right", { exact: true }).waitFor();
    await list.command("Beside.md", "Delete");
    await activePane(page).getByText("Right", { exact: true }).waitFor({ state: "detached" });
    await closeTab();
  });

  test("takes what was typed last to the trash and back", async () => {
    await noteRow(page, "Errand.md").click();
    await editAtEnd(page);
    await page.keyboard.type(" bread");
    const list = new NoteListPane(page);
    await list.command("Errand.md", "Delete");
    await syncNow(page);
    await list.show("Trash");
    await list.command("Errand.md", "Recover");
    await syncNow(page);
    await list.show("All Notes");
    await noteRow(page, "Errand.md").click();
    await expectSoon(() => noteLines(page), ["Errand", "Buy bread"]);
    expect(await noteRow(page, "Errand (unsent text).md").count()).toBe(0);
    await closeTab();
  });

  test("that holds another page becomes a legacy Markdown note, rendered for reading and edited as text", async () => {
    await noteRow(page, "Mislabelled.md").click();
    await frame().getByRole("heading", { name: "Not lite" }).waitFor();
    await frame().locator("mjx-container svg").waitFor();
    await editPageAtEnd();
    await page.keyboard.type("\nEd");
    await page.keyboard.press("ArrowLeft");
    await page.keyboard.press("Control+3");
    await page.keyboard.type("n");
    await page.keyboard.press("Control+e");
    await frame().getByRole("heading", { name: "End", level: 3 }).waitFor();
    await closeTab();
    expect(await fetchStored("Mislabelled.md")).not.toMatch(/mjx|<h[23]/i);
  });
});

describe("a legacy note", () => {
  test("is written in where its reader is, wherever they have written before", async () => {
    await noteRow(page, "Novel").click();
    await editPageAtEnd();
    await page.keyboard.type(" End");
    for (const line of ["Line 50.", "Line 9."]) {
      await page.keyboard.press("Control+e");
      await button("Edit (Ctrl+E)").waitFor();
      await frame()
        .getByText(line)
        .evaluate((element) => element.scrollIntoView());
      await page.keyboard.press("Control+e");
      await frame().locator("body[contenteditable=true]:focus").waitFor();
      await page.keyboard.type("Now ");
      await frame().getByText(`Now ${line}`).waitFor();
    }
    // Behind a hit, too, as soon as the search has closed.
    await page.keyboard.press("Control+f");
    await page.keyboard.type("Line 80.");
    await Promise.all(["Escape", "!"].map((key) => page.keyboard.press(key)));
    await frame().getByText("Line 80.!").waitFor();
    // The kept words are shown before they are replaced.
    await page.keyboard.press("Control+h");
    await page.keyboard.press("Tab");
    await page.keyboard.type("Eighty\n");
    expect(await frame().getByText("Line 80.!").count()).toBe(1);
    await page.keyboard.press("Enter");
    await frame().getByText("Eighty!").waitFor();
    await closeTab();
  });

  test("runs none of its scripts, is edited, searched, and keeps the last keys", async () => {
    const before = await fetchStored("Letter");
    await noteRow(page, "Letter").click();
    await frame().getByText("Yours").dblclick();
    await frame().locator("body[contenteditable=true]:focus").waitFor();
    expect(await page.evaluate(() => "hacked" in window)).toBe(false);
    await closeTab();
    expect(await fetchStored("Letter")).toBe(before);

    await noteRow(page, "Letter").click();
    await editPageAtEnd();
    await page.keyboard.press("Control+f");
    await page.getByRole("search").getByRole("textbox", { name: "Find" }).fill("menü");
    await page.getByRole("search").getByRole("button", { name: "Replace" }).click();
    await page.getByRole("search").getByRole("textbox", { name: "Replace" }).fill("menus");
    await page.getByRole("button", { name: "Replace all" }).click();
    await frame().getByText("red menus, blue menus").click();
    await page.keyboard.press("Control+End");
    await page.keyboard.press("Control+b");
    await page.keyboard.type("!");
    await closeTab();
    expect(await fetchStored("Letter")).toMatch(/blue menus.*Yours<b>!<\/b>/s);

    await noteRow(page, "Letter").click();
    await editPageAtEnd();
    await page.keyboard.type("Bye");
    await reopenWindow();
    await expectSoon(() => isStored("Letter", "Bye"), true);

    await noteRow(page, "Plan").click();
    await editPageAtEnd();
    await writeElsewhere("Plan", "<p>From elsewhere</p><p>Go home</p>");
    await frame().getByText("From elsewhere").waitFor();
    await frame().locator("body[contenteditable=true]:focus").waitFor();
    await page.keyboard.type(" no");
    await frame().getByText("Go home no").waitFor();

    // Who selects words while reading means to copy them, but who presses them goes on there.
    const first = frame().getByText("From elsewhere");
    for (const [choose, typed, line] of [
      [() => first.selectText(), "w", "Go home now"],
      [() => first.click({ position: { x: 1, y: 8 } }), "Not ", "Not From elsewhere"],
    ] as const) {
      await page.keyboard.press("Control+e");
      await activePane(page).getByRole("button", { name: "Edit (Ctrl+E)" }).waitFor();
      await choose();
      await page.keyboard.press("Control+e");
      await frame().locator("body[contenteditable=true]:focus").waitFor();
      await page.keyboard.type(typed);
      await frame().getByText(line).waitFor();
    }

    // The keys that follow a hotkey are meant for what it opens, so the application hears it before they come.
    const isHeardAtOnce = await frame()
      .locator("body")
      .evaluate((body) => {
        let isHeard = false;
        parent.document.body.addEventListener("keydown", () => (isHeard = true), { once: true });
        const press = { key: "p", code: "KeyP", ctrlKey: true, bubbles: true, cancelable: true };
        body.dispatchEvent(new KeyboardEvent("keydown", press));
        return isHeard;
      });
    expect(isHeardAtOnce).toBe(true);
    // On a busy machine the view's word to take the focus comes when somebody writes elsewhere.
    await page.locator("[role=combobox]:focus").waitFor();
    await activePane(page)
      .locator("iframe")
      .evaluate((element: HTMLIFrameElement) => element.contentWindow?.postMessage({ type: "focus", data: {} }));
    await page.keyboard.type("Letter");
    expect(await page.locator("[role=combobox]:focus").inputValue()).toBe("Letter");
    await page.keyboard.press("Escape");
    await closeTab();
  });

  test("leaves hotkeys to the window while its page still loads", async () => {
    await client.context.route("**/notePage.js*", () => {});
    onTestFinished(() => client.context.unroute("**/notePage.js*"));
    await page.keyboard.press("Control+p");
    await page.locator("[role=combobox]:focus").waitFor();
    await page.keyboard.type("Novel");
    await page.getByRole("option", { name: "Novel" }).waitFor();
    await page.keyboard.press("Enter");
    await activePane(page).locator("iframe").waitFor();
    // The window does the same by itself, a moment after the palette has gone.
    await page.keyboard.press("Control+Shift+3");
    await closeTab();
  });

  test("is upgraded to lite Markdown, and back", async () => {
    await noteRow(page, "Old").click();
    await frame().getByText("bold").waitFor();
    await button("Upgrade to Lite Markdown").click();
    await expectSoon(() => noteLines(page), ["Old", "Some bold"]);
    expect(await fetchStored("Old")).toContain("# Old\nSome **bold**\n\n![image](index_files/cake.png)");
    await page.getByRole("button", { name: "Cancel Upgrade" }).click();
    await frame().locator("b", { hasText: "bold" }).waitFor();
    expect(await fetchStored("Old", "index_files/cake.png")).toContain("PNG");
    await closeTab();
  });

  test("that is protected leaves nothing readable when its window closes, and loses nothing", async () => {
    const unlock = async () => {
      await noteRow(page, "Diary").click();
      await page.getByLabel(/^Encryption password/).fill(PASSWORD);
      await page.keyboard.press("Enter");
    };
    await unlock();
    await editPageAtEnd();
    await page.keyboard.type(", a secret");
    await reopenWindow();
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain("a secret");
    await expectSoon(() => isStored("Diary", "Dear diary"), false);
    await unlock();
    await frame().getByText("Dear diary, a secret").waitFor();

    // What the desktop shell waits for when it quits.
    await editPageAtEnd();
    await page.keyboard.type(" at last");
    await page.evaluate(() => window.pageEnding?.end());
    expect(await isStored("Diary", "Dear diary")).toBe(false);
    await reopenWindow();
    await unlock();
    await frame().getByText("Dear diary, a secret at last").waitFor();
    await closeTab();
  });

  test("that is an outline nests and folds its rows, and shows them as a map", async () => {
    await page.locator("button.kinds").click();
    await page.getByRole("menuitem", { name: /Outline/ }).click();
    await frame().locator("body[contenteditable=true]:focus").waitFor();
    // The only row stays when its only letter goes.
    await page.keyboard.type("G");
    await page.keyboard.press("Backspace");
    for (const keys of ["Fruit\n", "Apple\nPear\n\nBread\n"]) {
      await page.keyboard.type(keys);
      await page.keyboard.press("Tab");
    }
    await page.keyboard.type("Rye");
    // The title is a field, but of the note.
    await activePane(page).getByRole("textbox").press("Control+Shift+2");
    await page.locator(".focus-note-list:focus").waitFor();
    const rows = frame().locator("body > div:visible");
    await rows.first().click({ position: { x: 14, y: 14 } });
    await expectSoon(() => rows.allInnerTexts(), ["Fruit", "Bread", "Rye"]);
    // Joining with the row above takes the last one that was folded away, and deletes none.
    await rows.nth(1).click();
    await page.keyboard.press("Home");
    await page.keyboard.press("Backspace");
    await expectSoon(() => rows.allInnerTexts(), ["Fruit", "Apple", "PearBread", "Rye"]);
    await page.keyboard.press("Control+z");

    // A copy of all rows hangs below the row that it is pasted into, and one step takes it back.
    const levels = () =>
      rows.evaluateAll((all: HTMLElement[]) => all.map((row) => row.style.getPropertyValue("--level") || "0").join(""));
    for (const key of ["a", "c", "End"]) await page.keyboard.press(`Control+${key}`);
    await page.keyboard.press("Enter");
    await page.keyboard.press("Control+v");
    await expectSoon(levels, "0110112212");
    await page.keyboard.press("Control+z");
    await expectSoon(levels, "011011");
    // Taking back what was typed in a row that is folded by now shows it again.
    await page.keyboard.type("Oats");
    await rows.nth(3).click({ position: { x: 14, y: 14 } });
    await page.keyboard.press("Control+z");
    await page.keyboard.type("Corn");
    await expectSoon(() => rows.allInnerTexts(), ["Fruit", "Apple", "Pear", "Bread", "Rye", "Corn"]);
    await page.keyboard.press("Control+z");

    // The context menu gives the keys back, and so does a panel, closed by a key or by a press beside it.
    await page.keyboard.press("Shift+F10");
    await page.getByRole("menuitem", { name: "Paste" }).waitFor();
    await page.keyboard.press("Escape");
    await frame().locator("body[contenteditable=true]:focus").waitFor();
    for (const close of [() => page.keyboard.press("Escape"), () => page.mouse.click(600, 600)]) {
      await button("Info").click();
      await page.getByRole("dialog").getByRole("button", { name: "Add tag" }).waitFor();
      await close();
      await frame().locator("body[contenteditable=true]:focus").waitFor();
    }
    // A menu beside the note does so before it has faded, and who has pressed something there can still undo.
    await rows.last().click();
    await page.getByRole("button", { name: "List options" }).click();
    await page.getByRole("menuitemradio").first().waitFor();
    await page.keyboard.press("Escape");
    await page.keyboard.type("Oats");
    await expectSoon(() => rows.last().innerText(), "Oats");
    await new NoteListPane(page).show("All Notes");
    await page.keyboard.press("Control+z");
    await expectSoon(async () => (await rows.last().innerText()).trim(), "");

    await button("Mind Map").click();
    const topics = frame().locator("main > orv-branch > orv-twigs > orv-branch");
    await expectSoon(() => topics.allTextContents(), ["FruitApplePear", "BreadRye"]);
    await closeTab();
  });
});

test("two windows on one note lose no words, with or without a network", async () => {
  const other = await client.context.newPage();
  onTestFinished(async () => {
    await client.context.setOffline(false);
    await other.close();
    await page.bringToFront();
  });
  await other.goto(serverUrl);
  await waitForMainLayout(other);
  const windows = [page, other];
  const shown = (window: Page) => activePane(window).frameLocator("iframe");
  const open = async (title: string) => {
    for (const window of windows) {
      await window.bringToFront();
      await noteRow(window, title).click();
    }
  };
  const typeInBoth = async (texts: string[]) => {
    for (const [index, window] of windows.entries()) {
      await window.bringToFront();
      await window.keyboard.press("Control+End");
      await window.keyboard.type(texts[index] ?? "");
    }
  };

  await open("Errand.md");
  for (const window of windows) await editAtEnd(window);
  await client.context.setOffline(true);
  await typeInBoth([" at noon", " tomorrow"]);
  for (const window of windows) await expectSoon(() => noteLines(window), ["Errand", "Buy bread at noon tomorrow"]);
  await client.context.setOffline(false);

  await open("Plan");
  for (const window of windows) {
    await window.bringToFront();
    await shown(window).getByText("Go home").waitFor();
    await activePane(window).getByRole("button", { name: /^Edit/ }).click();
    await shown(window).locator("body[contenteditable=true]:focus").waitFor();
  }
  await client.context.setOffline(true);
  await typeInBoth([" by bus", " or train"]);
  for (const window of windows) await shown(window).getByText("Go home now by bus or train").waitFor();
});

test("a copied picture is stored with each kind of note that it is pasted into", async () => {
  const copyAll = async () => {
    for (const key of ["a", "a", "c"]) await page.keyboard.press(`Control+${key}`);
  };
  const waitForPicture = (picture: Locator, address: RegExp) =>
    expectSoon(
      () => picture.evaluate(({ naturalWidth, src }: HTMLImageElement) => naturalWidth && src),
      expect.stringMatching(address),
    );
  const ownPicture = (title: string) => new RegExp(`${guids.get(title)}/index_files/[\\w-]{36}\\.png$`);

  await noteRow(page, "Shot.md").click();
  await editAtEnd(page);
  await copyAll();
  await writeNewNote(page, "Album", "");
  await page.keyboard.press("Control+v");
  await waitForPicture(
    activePane(page).locator("img.editor-image"),
    /\/editor\/[\w-]+\/[\w-]+\/resources\/[\w-]+\.png/,
  );
  await copyAll();

  await noteRow(page, "Recipes.md").click();
  await expectSoon(async () => (await noteLines(page))[0], "Recipes");
  await editAtEnd(page);
  await page.keyboard.press("Control+v");
  await waitForPicture(activePane(page).locator("img.editor-image"), ownPicture("Recipe.md"));
  await copyAll();

  await noteRow(page, "Letter").click();
  await frame().getByText("Dear all").waitFor();
  await editPageAtEnd();
  await frame().getByText("Yours").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Paste" }).click();
  await waitForPicture(frame().locator("img").last(), ownPicture("Letter"));
  await closeTab();
  expect(await fetchStored("Recipe.md")).toMatch(/\]\(index_files\/[\w-]{36}\.png/);
});

test("wiki links are suggested and followed, listed as backlinks, and make notes from keywords", async () => {
  await writeNewNote(page, "Hub", "See [[lett");
  await page.locator("[data-tippy-root]").getByText("Letter").waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type(" and [[Someday]]\nAnd once more [[Someday]]");
  const links = activePane(page).locator(".box-wiki-link");
  await expectSoon(() => links.allInnerTexts(), ["Letter", "Someday", "Someday"]);
  await links.first().click();
  await frame().getByText("Dear all").waitFor();
  await page.getByRole("tab", { name: "Hub" }).click();
  await waitForCaret(page);
  await page.keyboard.type("s");
  expect(await links.count()).toBe(3);

  // There is no note yet that could open beside this one.
  await links.last().click({ modifiers: ["ControlOrMeta"] });
  await activePane(page).getByText("2 notes refers [[Someday]]").waitFor();
  await button("Create Note from Keyword").click();
  await waitForCaret(page);
  await button("Note Links").click();
  await activePane(page).getByText("2 notes refers Someday").waitFor();
  await activePane(page).getByRole("link", { name: "Hub" }).waitFor();
  await page.keyboard.press("Control+Home");
  await page.keyboard.press("End");
  await page.keyboard.type(" soon");
  await page.getByRole("tab", { name: "Hub" }).click();
  await expectSoon(() => links.allInnerTexts(), ["Letter", "Someday soon", "Someday soon"]);
  await page.getByRole("tab", { name: "Someday soon" }).click();
  await button(/^Hub/).first().click();
  await activePane(page).locator(".editor-block.highlight", { hasText: "See" }).waitFor();

  await activePane(page).locator(".editor-block", { hasText: "See" }).click();
  await page.keyboard.press("End");
  await page.keyboard.type("\nA step");
  await page.keyboard.press("Shift+Home");
  await page.keyboard.press("Control+c");
  await page.getByRole("tab", { name: "Someday soon" }).click();
  await activePane(page).locator(".editor-block").nth(1).click({ button: "right" });
  await page.getByText("Clipboard").hover();
  await page.locator(".menu-item:not(.disabled)", { hasText: "Paste block link" }).click();
  await links.getByText("A step").click();
  await activePane(page).locator(".editor-block.highlight", { hasText: "A step" }).waitFor();
});
