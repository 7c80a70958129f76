// The browser deployment in Firefox, where it goes other ways: with the clipboard, the caret in a page, and frames.
import { expect, inject, test } from "vitest";
import { findFirefox } from "../scripts/findFirefox.mjs";
import { Client } from "../server/testing/Client.ts";
import { TestNote } from "../server/testing/TestNote.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchFirefox } from "./testing/launchFirefox.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, noteLines, noteRow, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { newCredentials, signUp } from "./testing/signIn.ts";

test.skipIf(!findFirefox())("the menu pastes, a line is ticked, and an outsider reads a note", async (context) => {
  const serverUrl = inject("serverUrl");
  const { page, context: browser } = await opened(context, openBrowserClient(serverUrl, {}, launchFirefox));
  const account = newCredentials();
  await signUp(page, account);
  const user = await Client.signIn(serverUrl, account.userId);
  await TestNote.create(user, { title: "Letter", html: "<p>Dear all</p><p>Bring the eggs</p>" });

  await writeNewNote(page, "List", "Eggs");
  await writeNewNote(page, "Plan", "Walk");
  await page.keyboard.press("Shift+Home");
  await page.keyboard.press("Control+c");
  await page.keyboard.press("End");
  await activePane(page).getByText("Walk").click({ button: "right" });
  await page.locator(".menu-item", { hasText: /^Paste/ }).click();
  await expectSoon(() => noteLines(page), ["Plan", "WalkWalk"]);
  await page.keyboard.type(" $x^2$ ");
  await activePane(page).locator(".box-math > svg").waitFor();

  const line = page.locator(".text-element", { hasText: "WalkWalk" });
  const written = await line.textContent();
  await new NoteListPane(page).command("List", "Open in New Tab");
  await activePane(page).getByText("Eggs").waitFor();
  await page.keyboard.press("Control+v");

  await syncNow(page);
  await noteRow(page, "Letter").click();
  await activePane(page)
    .getByRole("button", { name: /^Edit \(/ })
    .click();
  const letter = activePane(page).frameLocator("iframe");
  await letter.locator("body[contenteditable=true]").waitFor();
  await page.keyboard.type("My ");
  await letter.getByText("My Dear all").waitFor();
  await letter.getByText("Bring the eggs").click();
  await page.keyboard.press("Control+Alt+t");
  // A menu that leads on to a dialog gives the keys back.
  await new NoteListPane(page).command("Plan", "Move To");
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.keyboard.type(", ten");
  await expectSoon(() => letter.locator("p").last().innerHTML(), '<input type="checkbox">Bring the eggs, ten');
  expect(await line.textContent(), "the note in the other tab").toBe(written);

  const docGuid = (await user.changes("note")).find(({ title }) => title === "Plan")?.docGuid;
  const plan = new TestNote(user, user.kbGuid, String(docGuid));
  await plan.setParam("DOCUMENT_PUBLIC", "1");
  const outsider = await browser.browser()?.newPage();
  await outsider?.goto(`${serverUrl}/share-plus/note/${plan.path}`);
  await outsider?.getByText("WalkWalk").waitFor();
  await outsider?.locator(".box-math > svg").waitFor();
});
