// Files through the shell: imports into a folder, and a note's exports.
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import type { Page } from "playwright-core";
import { PNG } from "pngjs";
import { afterAll, beforeAll, describe, expect, inject, onTestFinished, test } from "vitest";
import { signIn as signInDevice } from "../sdk/testing/TestDevice.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { cancelFileDialog, chooseFile, fileDialog } from "./testing/fileDialog.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow, treeItem } from "./testing/leftPane.ts";
import {
  activePane,
  editAtEnd,
  noteRow,
  openNote,
  pasteFile,
  showPreviewInNote,
  waitForCaret,
  writeNewNote,
} from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, type Credentials, signIn } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

const PARAGRAPHS = Array.from({ length: 80 }, (_each, index) => `Paragraph ${index}`).join("\n\n");
const MARKDOWN = `# Plan\n\n中文 **bold** $x^2$\nnext line\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n## Days\n\n${PARAGRAPHS}\n\n![](img/red%20dot)\n\n![](../secret.txt)\n\n![](.key)\n`;

/** Whole, since the browser's viewer takes the focus from the page for a damaged file, and with it the next key. */
const PDF =
  "%PDF-1.7\n1 0 obj<</Pages 2 0 R>>endobj 2 0 obj<</Kids[3 0 R]/Count 1>>endobj 3 0 obj<</Type/Page/MediaBox[0 0 9 9]>>endobj trailer<</Root 1 0 R>>";

const PASSWORD = "sesame42";

let desktop: Desktop;
let page: Page;
let account: Credentials;
let sources: string;
let diaryPath: string;

const saved = (name: string) => join(desktop.downloadsDir, name);

function redPicture(): Buffer {
  const picture = new PNG({ width: 60, height: 60 });
  picture.data.fill(Buffer.from([255, 0, 0, 255]));
  return PNG.sync.write(picture);
}

async function importFiles(entry: string, path: string, ...more: string[]): Promise<void> {
  await treeItem(page, "My Notes").click();
  await treeItem(page, "My Notes").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Import files" }).hover();
  await page.getByRole("menuitem", { name: entry }).click();
  await chooseFile(page, path, ...more);
}

async function startExport(title: string, entry: string): Promise<void> {
  await noteRow(page, title).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Export", exact: true }).hover();
  await page.getByRole("menuitem", { name: entry }).click();
}

/** A file appears under its name only when it is whole. */
async function saveAs(name: string): Promise<Buffer> {
  await chooseFile(page, saved(name));
  const bytes = await waitUntil(() => readFile(saved(name)));
  await page.getByRole("menu").first().waitFor({ state: "detached" });
  return bytes;
}

/** With a protected note. */
async function prepareAccount(): Promise<Credentials> {
  const credentials = await createAccount();
  const { kb, kbGuid, container } = await signInDevice({ ...credentials, serverUrl: inject("serverUrl") });
  await kb.certApi.initCert(PASSWORD, "", "");
  const html = "<html><body><pre># Diary\n\nDear diary</pre></body></html>";
  const fields = { kbGuid, category: "/My Notes/", title: "Diary.md", type: "lite/markdown", html };
  const { docGuid } = await kb.docApi.createProtectedDoc(fields, PASSWORD);
  await kb.docApi.createDoc({
    ...fields,
    title: "Bills.md",
    html: "<html><body><pre>[May.txt](index_files/5.txt)\n\nDue soon</pre></body></html>",
    plainText: "",
    tags: "",
    protected: 0,
    resources: [{ name: "5.txt", buffer: new TextEncoder().encode("12.50") }],
  });
  await kb.docApi.createDoc({
    ...fields,
    title: "Basket",
    type: "outline",
    html: '<div class="collapsed">Fruit</div><div style="--level: 1">Apples</div>',
  });
  diaryPath = `/ks/note/view/${kbGuid}/${docGuid}/index.html`;
  const ignore = () => Promise.resolve();
  await container.get("doc.service").uploadDocuments(kbGuid, ignore, ignore, async () => false);
  return credentials;
}

beforeAll(async () => {
  [desktop, account] = await Promise.all([launchDesktop(), prepareAccount()]);
  ({ page } = desktop);
  await signIn(page, account, inject("serverUrl"));
  sources = join(desktop.userDataDir, "sources");
  await mkdir(join(sources, "img"), { recursive: true });
  await writeFile(join(sources, "Plan.MD"), MARKDOWN);
  await writeFile(join(sources, "img", "red dot"), redPicture());
  await writeFile(join(desktop.userDataDir, "secret.txt"), "secret");
  await writeFile(join(sources, ".key"), "secret");
  await importFiles("Import Markdown", join(sources, "Plan.MD"));
  await page.getByText("Import complete").waitFor();
});
afterAll(() => desktop.dispose());

describe("the shell", () => {
  test("saves and reads a large file, and a name cannot leave the folder that is offered", async () => {
    const saving = page.evaluate(async () => {
      const { shell } = window.orvApp.utils;
      const bytes = new Uint8Array(1_000_000).fill(7).fill(255, -1);
      const path = await shell.saveFile(bytes, "", "../../large.bin");
      const read = await shell.readFile(path);
      return [path, read.length, read.at(0), read.at(-1)];
    });
    await fileDialog(page).getByRole("button", { name: "Save" }).click();
    expect(await saving).toEqual([saved("large.bin"), 1_000_000, 7, 255]);
  });

  test("asks before it replaces a file", async () => {
    await writeFile(saved("kept.txt"), "old");
    const saving = page.evaluate(() => window.orvApp.utils.shell.saveFile(Uint8Array.of(1), "", "kept.txt"));
    await fileDialog(page).getByRole("button", { name: "Save" }).click();
    await fileDialog(page).getByRole("button", { name: "Replace" }).waitFor();
    await cancelFileDialog(page);
    expect([await saving, await readFile(saved("kept.txt"), "utf8")]).toEqual(["", "old"]);
  });

  test.each(["openFile", "editFile"] as const)("only offers a script for saving when asked for %s", async (request) => {
    const opening = page.evaluate(
      (name): Promise<unknown> => window.orvApp.utils.shell[name](Uint8Array.of(1), "pdf", "Invoice.pdf.js"),
      request,
    );
    await cancelFileDialog(page);
    expect([await opening, (await desktop.openedOutside()).filter((path) => path.includes("Invoice"))]).toEqual([
      "",
      [],
    ]);
  });

  test("hands a copy to an outside program, and reports what that saves", async () => {
    const { fileName, key } = await page.evaluate(async () => {
      const { shell, watchFile } = window.orvApp.utils;
      const copy = await shell.editFile(Uint8Array.of(1), "txt");
      if (!copy) throw new Error("the copy was not opened");
      const { fileName } = copy;
      addEventListener("message", ({ data }: MessageEvent<{ event?: string; args: unknown[] }>) => {
        if (data.event === "fileChanged") Object.assign(window, { change: data.args });
      });
      return { fileName, key: await watchFile.watchFile(fileName) };
    });
    onTestFinished(() => rm(fileName));
    await expectSoon(async () => (await desktop.openedOutside()).at(-1), fileName);
    const change = await waitUntil(async () => {
      await writeFile(fileName, "edited");
      return page.evaluate(() => Reflect.get(window, "change") as unknown[] | undefined);
    });
    expect(change).toMatchObject([fileName, key, { mtime: expect.any(Date) as Date }, {}]);
    const readLength = async (key: string) => (await window.orvApp.utils.watchFile.loadWatchedFile(key)).length;
    expect(await page.evaluate(readLength, key)).toBe(6);
  });

  test("reads the document that a copied link puts on the clipboard", async () => {
    await noteRow(page, "Plan.md").click({ button: "right" });
    await page.getByRole("menuitem", { name: "Copy Note Inner Link" }).click();
    await expect.poll(() => page.evaluate(() => window.orvApp.utils.clipboard.readDoc())).toContain('"name":"Plan"');
  });
});

test("a file that is no text is named, and the others are imported", async () => {
  const files = { "a.txt": "one\r\ntwo", "b.txt": "\0\u0001", "c.txt": "three" };
  for (const [name, content] of Object.entries(files)) await writeFile(join(sources, name), content);
  await importFiles("Import Txt", join(sources, "a.txt"), join(sources, "b.txt"), join(sources, "c.txt"));
  await page.getByRole("button", { name: "Show detail" }).click();
  await page.getByText(`1. unknown encoding for file: ${join(sources, "b.txt")}`).waitFor();
  await page.getByRole("alert").filter({ hasText: "unknown encoding" }).getByRole("button", { name: "Close" }).click();
  await Promise.all(["a.md", "c.md"].map((title) => noteRow(page, title).waitFor()));
});

test("a web page is imported under its title, with its picture", async () => {
  await writeFile(join(sources, "index.html"), '<title>A &amp; B</title><p>Hello</p><p><img src="img/red dot"></p>');
  await importFiles("Import Html", join(sources, "index.html"));
  await noteRow(page, "A & B.md").click();
  const picture = activePane(page).locator("img[src*=index_files]");
  await expectSoon(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), 60);
});

describe("an imported note is exported", () => {
  test("as Markdown with its picture, and without the files that were no pictures", async () => {
    await startExport("Plan.md", "Export as Markdown");
    const markdown = String(await saveAs("Plan.md"));
    const [picture = "", ...others] = await readdir(saved("images"));
    expect(others).toEqual([]);
    expect(markdown).toContain(`(images/${picture})`);
    expect(picture).toMatch(/\.png$/);
    expect(await readFile(saved(`images/${picture}`))).toEqual(redPicture());
  });

  test("to Word, and that file comes back as a collaborative note that can be exported in turn", async () => {
    await startExport("Plan.md", "Export to Word");
    const sent = strFromU8(unzipSync(await saveAs("Round trip.docx"))["word/document.xml"] ?? new Uint8Array());
    // The formula, which Markdown keeps as its source, and the picture.
    expect([sent.match(/<w:drawing>/g)?.length, sent.includes("x^2")]).toEqual([2, false]);
    await page.getByText("couldn’t be fetched: ../secret.txt, .key").waitFor();
    await importFiles("Import Word", saved("Round trip.docx"));
    await noteRow(page, "Round trip").waitFor();
    // It has never been opened on this device.
    await startExport("Round trip", "Export to Word");
    const parts = unzipSync(await saveAs("Again.docx"));
    await page.getByText("couldn’t be fetched").waitFor({ state: "detached" });
    expect(strFromU8(parts["word/document.xml"] ?? new Uint8Array())).toMatch(
      /中文.*<w:tbl>.*Paragraph 79.*<w:drawing>/s,
    );
    await noteRow(page, "Round trip").click();
    await activePane(page).getByText("Paragraph 79").waitFor();
  });

  test("to no file when the dialog is cancelled", async () => {
    const before = await readdir(desktop.downloadsDir);
    await startExport("Plan.md", "Export to Word");
    await cancelFileDialog(page);
    await page.getByRole("menu").first().waitFor({ state: "detached" });
    expect(await readdir(desktop.downloadsDir)).toEqual(before);
    expect(await page.getByText(/Export fail|couldn’t be fetched/).count()).toBe(0);
  });

  test("as a PDF of several pages, with the section that is folded", async () => {
    const pane = activePane(page);
    await pane.getByRole("button", { name: /^Edit \(/ }).click();
    await pane.getByText("Days", { exact: true }).hover();
    await pane.locator(".editor-heading-expand-button").click();
    await pane.getByText("Paragraph 79").waitFor({ state: "hidden" });
    await startExport("Round trip", "Export as PDF");
    const pdf = (await saveAs("Plan.pdf")).toString("latin1");
    expect(pdf.match(/\/Type \/Page\b/g)?.length).toBeGreaterThan(1);
    expect(pdf).toContain("/Subtype /Image");
    await expectSoon(async () => desktop.context.pages().length, 1);
  });

  test("as one picture in the chosen width and colours", async () => {
    await startExport("Plan.md", "Export as Photo");
    const dialog = page.getByRole("dialog", { name: "Export Photo" });
    await dialog.getByRole("button", { name: "Export Photo" }).click();
    await dialog.getByRole("button", { name: "Cancel" }).click();
    await dialog.waitFor({ state: "detached" });
    await expectSoon(async () => desktop.context.pages().length, 1);

    await startExport("Plan.md", "Export as Photo");
    // Lines are indented as the settings say, but not the label that a heading has beside it.
    const indents = await dialog.locator(".text-block", { hasText: "Paragraph 79" }).evaluate((block) => {
      block.closest<HTMLElement>(".editor-main")?.style.setProperty("--editor-block-text-indent", "4");
      return [getComputedStyle(block).textIndent, getComputedStyle(block, "::before").textIndent];
    });
    expect(indents).toEqual(["30px", "0px"]);
    // The editor's sign for a line break is none of the note's.
    expect(await dialog.locator(".editor-box-br img").evaluate((sign) => getComputedStyle(sign).opacity)).toBe("0");
    const colorBehind = () =>
      activePane(page)
        .locator(".editor-main")
        .first()
        .evaluate((note) => getComputedStyle(note).color);
    const color = await colorBehind();
    await dialog.getByRole("combobox", { name: "Width" }).click();
    await page.getByRole("option", { name: "Mobile", exact: true }).click();
    await dialog.getByRole("button", { name: "Black" }).click();
    await dialog.getByRole("button", { name: "Export Photo" }).click();
    const { width, height, data } = PNG.sync.read(await saveAs("Plan.png"));
    expect(await colorBehind()).toBe(color);
    await dialog.waitFor({ state: "detached" });
    expect([width, data.toString("hex", 0, 4), data.subarray(-4).toString("hex")]).toEqual([
      375,
      "121212ff",
      "121212ff",
    ]);
    // The picture at the note's end, which no first screen would have loaded.
    expect(data.indexOf(Buffer.from("ff0000ff".repeat(20), "hex")) / 4 / width).toBeGreaterThan(
      Math.max(height / 2, 1200),
    );
  });
});

test("a picture of a note has all its photos, also those that take long to decode", async () => {
  const colors = ["ff0000ff", "00ff00ff", "0000ffff", "ff00ffff"];
  for (const color of colors) {
    const photo = new PNG({ width: 4000, height: 3000 });
    photo.data.fill(Buffer.from(color, "hex"));
    await writeFile(join(sources, `${color}.png`), PNG.sync.write(photo));
  }
  await writeFile(join(sources, "Album.md"), colors.map((color) => `![](${color}.png)\n\n`).join(""));
  await importFiles("Import Markdown", join(sources, "Album.md"));
  await startExport("Album.md", "Export as Photo");
  await page.getByRole("dialog").getByRole("button", { name: "Export Photo" }).click();
  const { data } = PNG.sync.read(await saveAs("Album.png"));
  expect(colors.filter((color) => !data.includes(Buffer.from(color.repeat(20), "hex")))).toEqual([]);
});

test("a file in a Markdown note opens, outlives an edit, and goes out with the text", async () => {
  await noteRow(page, "Bills.md").click();
  await activePane(page).getByText("May.txt").click();
  await expectSoon(async () => (await desktop.openedOutside()).at(-1), expect.stringMatching(/May\.txt$/));
  await activePane(page)
    .getByRole("button", { name: /^Edit \(/ })
    .click();
  await waitForCaret(page);
  await page.keyboard.press("Control+End");
  await page.keyboard.type(", by June");
  await startExport("Bills.md", "Export as Markdown");
  expect(String(await saveAs("Bills.md"))).toMatch(/\[May\.txt\]\(images\/5\.txt\)\s+Due soon, by June/);
  expect(await readFile(saved("images/5.txt"), "utf8")).toBe("12.50");
});

test("a protected note is exported after its password, which is asked once, and is locked again", async () => {
  const isReadable = () =>
    page.evaluate(async (path) => (await (await fetch(path)).text()).includes("Dear diary"), diaryPath);
  await startExport("Diary.md", "Export as Markdown");
  const password = page.getByRole("dialog", { name: "Export" }).locator("input");
  await password.fill("barley42");
  await password.press("Enter");
  await page.getByText("Invalid password").waitFor();
  await password.fill(PASSWORD);
  await password.press("Enter");
  expect(String(await saveAs("Diary.md"))).toContain("Dear diary");
  await expectSoon(isReadable, false);

  await startExport("Diary.md", "Export as PDF");
  await fileDialog(page).waitFor();
  expect(await isReadable()).toBe(true);
  await saveAs("Diary.pdf");
  await expectSoon(isReadable, false);
});

test("in a browser only Word is offered, as a download", async (context) => {
  const tab = (await opened(context, openBrowserClient(inject("serverUrl")))).page;
  await signIn(tab, account);
  await noteRow(tab, "Round trip").click({ button: "right" });
  await tab.getByRole("menuitem", { name: "Export", exact: true }).hover();
  const downloading = tab.waitForEvent("download");
  await tab.getByRole("menuitem", { name: /^Export (as|to)/ }).click();
  const download = await downloading;
  expect(download.suggestedFilename()).toBe("Round trip.docx");
  expect(Object.keys(unzipSync(await readFile(await download.path()))).join()).toMatch(/word\/media\/\w+\.png/);
});

test("a closed note is exported with what another device has written in it since", async (context) => {
  await writeNewNote(page, "Route", "By train");
  await noteRow(page, "Bills.md").click();
  const tab = (await opened(context, openBrowserClient(inject("serverUrl")))).page;
  await signIn(tab, account);
  await waitUntil(async () => (await syncNow(page), await syncNow(tab), noteRow(tab, "Route").count()));
  await openNote(tab, "Route");
  await editAtEnd(tab);
  await tab.keyboard.type("Then by boat");
  await activePane(tab)
    .locator(".root-container")
    .first()
    .evaluate((root: HTMLElement) => window.Brindle.getEditor(root).doc?.whenConfirmed(60_000));
  await startExport("Route", "Export as Markdown");
  expect(String(await saveAs("Route.md"))).toContain("Then by boat");
});

test("an outline is exported with its folded rows", async () => {
  await startExport("Basket", "Export as Photo");
  const dialog = page.getByRole("dialog", { name: "Export Photo" });
  await dialog.frameLocator("iframe").getByText("Apples").waitFor();
  await dialog.getByRole("button", { name: "Close" }).click();
});

test("an export whose note cannot be shown ends as failed", async () => {
  const codes = await page.evaluate(
    () =>
      new Promise((resolve) => {
        const seen: number[] = [];
        Object.assign(window, { onTestProgress: (code: number) => seen.push(code) && code < 0 && resolve(seen) });
        window.orvApp.windowManager.exportPdf("/", "no-kb", "no-note", "x", { progressCallback: "onTestProgress" });
      }),
  );
  expect(codes).toEqual([0, -2]);
});

test("a file that its note previews is named in the export, where nobody can scroll through it", async () => {
  await writeNewNote(page, "Papers", "");
  await pasteFile(page, "budget.pdf", "application/pdf", PDF);
  await showPreviewInNote(page);
  await activePane(page).locator('[data-file-name="budget.pdf"] iframe').waitFor();
  await startExport("Papers", "Export as Photo");
  const dialog = page.getByRole("dialog", { name: "Export Photo" });
  await dialog.locator(".embed-office-card").getByText("budget.pdf").waitFor();
  await dialog.getByRole("button", { name: "Close" }).click();
});

test("Quit waits for the files that are still being imported", async () => {
  const [first = "", ...others] = Array.from({ length: 10 }, (_each, index) => join(sources, `Chapter ${index}.md`));
  await Promise.all([first, ...others].map((path) => writeFile(path, MARKDOWN)));
  await importFiles("Import Markdown", first, ...others);
  await page.keyboard.press("F10");
  await page.getByRole("menuitem", { name: "File" }).click();
  await page.getByRole("menuitem", { name: "Quit Orvella" }).click();
  await waitUntil(() => !desktop.isRunning);
  await desktop.start();
  ({ page } = desktop);
  await noteRow(page, "Chapter 9.md").waitFor();
});

test("a picture that is still on its way into its note is named after an export", async () => {
  await writeNewNote(page, "Trip", "");
  await page.evaluate(() => {
    const { prototype } = XMLHttpRequest;
    const send = Reflect.get(prototype, "send");
    // Only a file is no text.
    prototype.send = function (body) {
      if (typeof body === "string") send.call(this, body);
    };
  });
  await pasteFile(page, "sea.svg", "image/svg+xml", '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  await noteRow(page, "Trip").waitFor();
  await activePane(page).locator(".editor-image-content img").waitFor();
  const notice = page.getByRole("alert").filter({ hasText: "couldn’t be fetched: sea.svg" });
  for (const [entry, name] of [
    ["Export as Markdown", "Trip.md"],
    ["Export to Word", "Trip.docx"],
    ["Export as PDF", "Trip.pdf"],
  ] as const) {
    await startExport("Trip", entry);
    await saveAs(name);
    await notice.getByRole("button", { name: "Close" }).click();
    await notice.waitFor({ state: "detached" });
  }
});
