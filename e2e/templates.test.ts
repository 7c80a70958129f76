// The life of a template. The tests share one client, and each goes on where the one before it ended.
import type { Locator, Page } from "playwright-core";
import { PNG } from "pngjs";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { activePane, noteLines, noteRow, openNote, waitForCaret, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, type Credentials, signIn } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

let account: Credentials;
let cable: NetworkCable;
let desktop: Desktop;
let page: Page;

const button = (within: Page | Locator, name: string) => within.getByRole("button", { name, exact: true });
const gallery = () => page.getByRole("dialog", { name: "All Note Template" });
const preview = () => gallery().getByRole("region", { name: "Template Preview" });
const templateEditor = () => page.locator(".template-note-editor");

async function expectTableAndPicture(within: Locator): Promise<void> {
  await within.locator("td", { hasText: "flour" }).waitFor();
  const widths = () =>
    within.locator(".editor-block img").evaluateAll((all: HTMLImageElement[]) => all.map((img) => img.naturalWidth));
  await waitUntil(async () => (await widths()).includes(61));
}

async function openSettings(): Promise<void> {
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Preference" }).click();
}

async function openGallery(): Promise<void> {
  await openSettings();
  await button(page, "All Note Template").click();
}

async function chooseAction(name: string): Promise<void> {
  await button(preview(), "More").click();
  await page.getByRole("menuitem", { name }).click();
}

beforeAll(async () => {
  [cable, desktop] = await Promise.all([NetworkCable.to(inject("serverUrl")), launchDesktop()]);
  ({ page } = desktop);
  account = await createAccount();
  await signIn(page, account, cable.url);
});
afterAll(async () => {
  await desktop.dispose();
  cable.dispose();
});

test("a new note offers templates, and is filled from one", async () => {
  await writeNewNote(page, "Draft");
  await button(activePane(page), "All templates").waitFor();
  await button(activePane(page), "All templates").click();
  await preview().getByText("Agenda").waitFor();
  await gallery().getByPlaceholder("Search template title").fill("trip");
  await page.keyboard.press("Enter");
  await preview().getByText("Chargers").waitFor();
  await button(gallery(), "Close").click();

  await button(activePane(page), "Meeting Minutes").click();
  await noteRow(page, "Draft").getByText("Agenda").waitFor();
  await waitForCaret(page);
  await page.keyboard.press("End");
  await page.keyboard.type("today");
  await expectSoon(async () => (await noteLines(page)).slice(0, 2), ["Draft", "Date: today"]);
  expect(await button(activePane(page), "All templates").count()).toBe(0);
});

test("the text from a template shows in the list of another device that knew the note empty", async (context) => {
  const laptop = (await opened(context, openBrowserClient(inject("serverUrl")))).page;
  await signIn(laptop, account);
  await writeNewNote(page, "Named");
  await expectSoon(async () => (await syncNow(laptop), noteRow(laptop, "Named").count()), 1);
  await button(activePane(page), "Meeting Minutes").click();
  await expectSoon(async () => (await syncNow(laptop), noteRow(laptop, "Named").getByText("Agenda").count()), 1);
});

test("a note with a table and a picture becomes a template, which is edited, starred and used", async () => {
  const picture = new PNG({ width: 61, height: 40 });
  picture.data.fill(Buffer.from([255, 0, 0, 255]));
  await writeNewNote(page, "Recipe", "Serves", "");
  await page.evaluate((bytes) => {
    const clipboardData = new DataTransfer();
    const table = "<table><tr><td>what</td><td>grams</td></tr><tr><td>flour</td><td>500</td></tr></table>";
    clipboardData.setData("text/html", `${table}<p><img src="data:image/png;base64,${bytes}"></p>`);
    document.activeElement?.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    );
  }, PNG.sync.write(picture).toString("base64"));
  await expectTableAndPicture(activePane(page));
  await button(activePane(page), "Info").click();
  await page.getByText("Add as Template").click();
  await page.getByText("Template added").waitFor();
  await page.keyboard.press("Escape");

  await openGallery();
  await expectTableAndPicture(preview());
  await chooseAction("Edit");
  await expectTableAndPicture(templateEditor());
  await templateEditor().locator(".root-container:focus").waitFor();
  await button(templateEditor(), "Read (Ctrl+E)").waitFor();
  await page.keyboard.press("End");
  await page.keyboard.type(" four");
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("Bread ");
  await button(templateEditor(), "Add to favorites").click();
  await button(templateEditor(), "Remove from favorites").waitFor();

  cable.cut();
  await page.keyboard.press("Control+e");
  await page.keyboard.press("Control+e");
  await page.keyboard.press("End");
  await page.keyboard.type("!");
  const warning = page.getByText("Failed to save the template");
  await warning.waitFor();
  await button(templateEditor(), "Back").click();
  await button(page, "Cancel").click();
  cable.mend();
  await warning.waitFor({ state: "detached" });
  await button(templateEditor(), "Back").click();

  await button(gallery(), "Favorite 1").waitFor();
  await button(gallery(), "Bread Recipe").waitFor();
  await preview().getByText("Serves four!").waitFor();
  await button(preview(), "Use").click();
  await noteRow(page, "Bread Recipe").waitFor();
  await expectSoon(async () => (await noteLines(page)).slice(0, 2), ["Bread Recipe", "Serves four!"]);
  await expectTableAndPicture(activePane(page));
});

test("without a network a template cannot be used, and the note stays one that can be written in", async () => {
  await writeNewNote(page, "Offline");
  await button(activePane(page), "Bread Recipe").waitFor();
  cable.cut();
  await button(activePane(page), "Bread Recipe").click();
  await page.getByText("Network error, unable to use template").waitFor();
  expect(await noteLines(page)).toEqual(["Offline"]);

  await openGallery();
  await button(gallery(), "Bread Recipe").waitFor();
  await button(preview(), "Use").click();
  await noteRow(page, "<Untitled Note>").click();
  await activePane(page).locator(".title-block", { hasNotText: "Offline" }).waitFor();
  cable.mend();
});

test("a deleted template leaves the notes made from it whole, and a setting hides the cards", async () => {
  await openGallery();
  await chooseAction("Delete");
  await button(page.getByRole("dialog", { name: "Delete Template" }), "Delete").click();
  await button(gallery(), "My Template 0").click();
  await button(gallery(), "New Template").click();
  await templateEditor().locator(".root-container:focus").waitFor();
  await button(templateEditor(), "More").click();
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await button(page.getByRole("dialog", { name: "Delete Template" }), "Delete").click();
  await preview().getByText("Agenda").waitFor();
  await button(gallery(), "Close").click();
  await button(page.getByRole("dialog", { name: "Settings" }), "Close").click();
  await openNote(page, "Bread Recipe");
  await expectTableAndPicture(activePane(page));

  await writeNewNote(page, "Plain");
  const cards = activePane(page).locator(".editor-templates");
  await cards.waitFor();
  await openSettings();
  await page.getByLabel("Display template list").uncheck();
  await cards.waitFor({ state: "detached" });
});
