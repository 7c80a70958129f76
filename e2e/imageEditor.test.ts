// A picture of a note goes through the image editor's window and back.
import type { Page } from "playwright-core";
import { inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop, reloadPage } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, noteRow, openNote, writeNewNote } from "./testing/notes.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, signIn, signOut } from "./testing/signIn.ts";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

test("an edited picture takes the old one's place, reaches the server and can be undone", async (context) => {
  // Its windows share one process, as they may where memory is short.
  const desktop = await opened(context, launchDesktop({ locale: "en_GB", switches: ["--renderer-process-limit=1"] }));
  const { page } = desktop;
  await signIn(page, await createAccount(), inject("serverUrl"));
  await syncNow(page);
  await writeNewNote(page, "Diary");
  await writeNewNote(page, "Holiday", "");
  await page.evaluate(() => {
    const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><circle r="180"/></svg>';
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([picture], "view.svg", { type: "image/svg+xml" }));
    document.activeElement?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  });
  const pictures = activePane(page).locator('img.editor-image[data-src*="."]');
  const expectWidths = (...widths: number[]) =>
    expectSoon(() => pictures.evaluateAll((all: HTMLImageElement[]) => all.map((each) => each.naturalWidth)), widths);
  await expectWidths(300);

  const openAndTurn = async () => {
    await pictures.click({ button: "right" });
    const [editor] = await Promise.all([desktop.context.waitForEvent("page"), page.getByText("Edit image").click()]);
    await button(editor, "Rotate").click();
    await button(editor, "90°").click();
    return editor;
  };
  const closeBy = (editor: Page, name: string) =>
    Promise.all([editor.waitForEvent("close"), button(editor, name).dispatchEvent("click")]);

  let editor = await openAndTurn();
  await page.evaluate(() => localStorage.setItem("orv_app_locked", "true"));
  await editor.getByRole("dialog", { name: "Locked" }).waitFor();
  await editor.keyboard.press("Control+z");
  await page.evaluate(() => localStorage.removeItem("orv_app_locked"));
  await editor.getByRole("dialog", { name: "Locked" }).waitFor({ state: "detached" });

  // The picture finds its note again when that has been closed, and the page loaded anew.
  await page.keyboard.press("Control+w");
  await activePane(page).waitFor({ state: "detached" });
  await reloadPage(page);
  await page.locator(".orvella-main-layout").waitFor();
  await closeBy(editor, "Finish");
  await expectWidths(200);
  const askServer = async (image: HTMLImageElement) => {
    const note = window.Brindle.getEditor(image);
    await note.waitForResourceToken();
    const address = note.buildResourceUrl(image.dataset.src ?? "", null, { withToken: true });
    return (await fetch(`${address}&online=1`)).headers.get("content-type");
  };
  await expectSoon(() => pictures.evaluate(askServer), "image/png");
  // Dates are still written as the system's language has them.
  await expectSoon(() => page.evaluate(() => new Date(2027, 0, 11).toLocaleDateString()), "11/01/2027");

  // With the old one deleted it has nowhere to go, and waits.
  editor = await openAndTurn();
  await pictures.click();
  await page.keyboard.press("Delete");
  await expectWidths();
  await button(editor, "Finish").click();
  await editor.getByRole("alert").getByText("could not be put into its note").waitFor();
  await page.keyboard.press("Control+z");
  await button(editor, "Close").click();
  await editor.getByText("Whether to save the image changes?").first().waitFor();
  await closeBy(editor, "Don't Save");
  await expectWidths(200);

  await activePane(page).getByText("Holiday").first().click();
  await page.keyboard.press("Control+z");
  await expectWidths(300);

  // Nor does the note need to be on show, or to have been since its tab was opened.
  editor = await openAndTurn();
  await page.keyboard.press("Control+w");
  await openNote(page, "Diary");
  await noteRow(page, "Holiday").click({ modifiers: ["Control"] });
  await new NoteListPane(page).command("Holiday", "Open in New Tab");
  await page.getByRole("tab", { name: "Holiday", selected: false }).waitFor();
  await closeBy(editor, "Finish");
  await expectWidths(200);

  // Neither a sign-out nor Quit drops what was edited: the person decides first.
  editor = await openAndTurn();
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Logout" }).click();
  await button(editor, "Cancel").click();
  await page.keyboard.press("F10");
  await page.getByRole("menuitem", { name: "File" }).click();
  await page.getByRole("menuitem", { name: "Quit Orvella" }).click();
  await closeBy(editor, "Don't Save");

  editor = await openAndTurn();
  await button(editor, "Undo").click();
  await Promise.all([editor.waitForEvent("close"), signOut(page)]);
});
