// The tools beside a note.
import { expect, inject, type TestContext, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, noteLines, openNote, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

async function startWriting(context: TestContext, ...lines: string[]) {
  const { page } = await opened(context, openBrowserClient(inject("serverUrl")));
  await signIn(page, await createAccount());
  await syncNow(page);
  await writeNewNote(page, ...lines);
  return page;
}

test("the palette formats the selection, shows its state and leaves the caret in the note", async (context) => {
  const page = await startWriting(context, "Plan", "three short words");
  const pane = activePane(page);
  const button = (name: string | RegExp) => page.getByRole("button", { name });
  // The backdrop of an open panel lies over the tools.
  const pressTool = (name: string | RegExp) =>
    pane.getByRole("button", { name, includeHidden: true }).click({ force: true });
  await pane.locator(".word-counter").getByRole("img", { name: "3", exact: true }).waitFor();

  for (let i = 0; i < "words".length; i++) await page.keyboard.press("Shift+ArrowLeft");
  await pane.getByRole("button", { name: "Style" }).click();
  await page.getByRole("dialog").getByRole("button", { name: /^Bold/ }).click();
  await expectSoon(() => pane.locator(".style-bold").allTextContents(), ["words"]);
  await page.getByRole("dialog").getByRole("button", { name: /^Bold/, pressed: true }).waitFor();

  for (const name of ["Share", "Style"]) {
    await pressTool(name);
    await page.getByRole("dialog", { name }).waitFor();
  }

  await button("Pin beside the note").click();
  await button(/^Heading 2/).click();
  await pane.locator("h2").waitFor();
  await page.getByRole("button", { name: /^Heading 2/, pressed: true }).click();
  await pane.locator("h2").waitFor({ state: "detached" });

  await page.keyboard.press("End");
  await page.keyboard.type("!");
  expect(await noteLines(page)).toEqual(["Plan", "three short words!"]);
  await page.keyboard.press("Control+e");
  await pane.getByRole("region", { name: "Style" }).waitFor({ state: "detached" });

  await pressTool("Info");
  await page.getByRole("dialog", { name: "Note Info" }).waitFor();
  await pressTool("Info");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await pressTool("Info");
  await page.getByRole("dialog", { name: "Note Info" }).waitFor();
  await pressTool(/^Edit/);
  await pane.getByRole("button", { name: /^Read/ }).waitFor();
  await page.keyboard.type("?");
  await expectSoon(async () => (await noteLines(page)).join("").includes("?"), true);

  await page.keyboard.type(" @");
  await page.getByText("Add Collaborator").waitFor();
  for (const key of ["ArrowDown", "Enter"]) await page.keyboard.press(key);
  const address = page.getByRole("textbox", { name: /^Enter email/ });
  await address.waitFor();
  await page.keyboard.type("zoe");
  await expectSoon(() => address.inputValue(), "zoe");
});

test("the outline leads to a heading, also to write there, follows the scrolling, and stays pinned over a reload", async (context) => {
  const filler = Array.from({ length: 30 }, () => "x");
  const page = await startWriting(context, "Book", "## First", ...filler, "## Second", ...filler);
  const pane = activePane(page);
  await pane.getByRole("button", { name: "Outline" }).click();
  await expectSoon(() => page.getByRole("dialog").getByRole("treeitem").allTextContents(), ["Book", "First", "Second"]);
  // It would cover the search.
  await page.keyboard.press("Control+f");
  await page.getByRole("dialog").getByRole("treeitem").first().waitFor({ state: "detached" });
  await page.getByLabel("Find:").and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Escape");

  await pane.getByRole("button", { name: "Outline" }).click();
  await page.getByRole("button", { name: "Pin beside the note" }).click();
  await pane.getByRole("treeitem", { name: "First" }).click();
  const topOf = async (text: string) => (await pane.locator("h2", { hasText: text }).boundingBox())?.y ?? Number.NaN;
  await expectSoon(async () => Math.abs(await topOf("First")) < 150, true);

  await page.reload();
  await openNote(page, "Book");
  await pane.getByRole("treeitem", { name: "Second" }).waitFor();
  await pane.locator("h2", { hasText: "Second" }).evaluate((heading) => heading.scrollIntoView());
  await pane.getByRole("treeitem", { name: "Second", selected: true }).waitFor();

  // Who has read that far writes there, though the panel had the keys, and wherever they have written before.
  await page.getByRole("button", { name: "Pin beside the note" }).click();
  for (const title of ["Second", "First"]) {
    await page.getByRole("dialog").getByRole("treeitem", { name: title }).click();
    await page.keyboard.press("Control+e");
    await page.keyboard.type("The ");
    await pane.locator("h2", { hasText: `The ${title}` }).waitFor();
    await page.keyboard.press("Control+e");
    await pane.getByRole("button", { name: "Outline" }).click();
  }
});

test("a reader writes where they are, though tasks are higher in an edited note, and lines longer without a panel", async (context) => {
  const page = await startWriting(context, "Plan", "[] ");
  const pane = activePane(page);
  for (const last of ["dentist", "baker"]) {
    for (let i = 0; i < 20; i++) {
      await page.keyboard.insertText("word ".repeat(100));
      await page.keyboard.press("Enter");
    }
    await page.keyboard.type(`${last}\n`);
  }
  const press = (text: string, clickCount: number) =>
    pane.getByText(text).click({ position: { x: 1, y: 8 }, clickCount });

  await page.keyboard.press("Control+e");
  await press("dentist", 1);
  await page.keyboard.press("Control+e");
  await page.keyboard.type("The ");
  await pane.getByText("The dentist").waitFor();

  await page.keyboard.press("Control+e");
  await press("baker", 2);
  await page.keyboard.type("The ");
  await pane.getByText("The baker").waitFor();

  await press("The dentist", 1);
  await pane.getByRole("button", { name: "Style" }).click();
  await page.getByRole("button", { name: "Pin beside the note" }).click();
  await page.keyboard.type("To ");
  await page.keyboard.press("Control+e");
  await pane.getByRole("region", { name: "Style" }).waitFor({ state: "detached" });
  await page.keyboard.press("Control+e");
  await page.keyboard.type("see ");
  await pane.getByText("To see The dentist").waitFor();
});

test("the last line is written in the middle of the window, and a reader stays at the links below it", async (context) => {
  const page = await startWriting(context, "Plan", ...Array.from({ length: 40 }, () => "x"), "last");
  const pane = activePane(page);
  const topOf = async (text: string) => (await pane.getByText(text).boundingBox())?.y ?? Number.NaN;
  await pane.getByRole("button", { name: "Focus Mode" }).click();
  await page.getByText("Typewriter Mode").click();
  await expectSoon(async () => Math.abs((await topOf("last")) - 400) < 40, true);
  await page.keyboard.press("Escape");

  await page.keyboard.press("Control+e");
  await pane.getByText("last").click();
  await pane.getByRole("button", { name: "Note Links" }).click();
  await pane.getByText("Plan links").hover();
  await page.mouse.wheel(0, 2000);
  await expectSoon(async () => (await topOf("last")) < 0, true);
  const top = await topOf("Plan links");
  await pane.getByRole("button", { name: "Share" }).click();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  await pane.getByRole("document").and(page.locator(":focus")).waitFor();
  expect(await topOf("Plan links")).toBe(top);
});

test("a note that goes back to a version has that version's title and text everywhere", async (context) => {
  const page = await startWriting(context, "Soup of the day", "Add salt");
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const root = activePane(page).locator(".root-container").first();
  await root.evaluate((element) => window.Brindle.getEditor(element).createVersion("", false));
  await page.keyboard.type(" and pepperoni");
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("No ");
  const list = new NoteListPane(page);
  await list.row("No Soup of the day").getByText("pepperoni").waitFor();

  await button("Info").click();
  await button("Check History Version").click();
  await page.locator(".version-dialog").getByRole("option").nth(1).click();
  await button("Revert").click();
  await list.row("Soup of the day").getByText("Add salt", { exact: true }).waitFor();
  await expectSoon(() => page.title(), "Soup of the day - Orvella");
  await syncNow(page);
  await list.search("pepperoni");
  await expectSoon(() => list.titles(), []);
  await list.search("salt");
  await expectSoon(() => list.titles(), ["Soup of the day"]);
});
