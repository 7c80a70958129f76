// The browser's own translation, which puts other words into a page.
import type { Frame } from "playwright-core";
import { expect, inject, test } from "vitest";
import { Client, PASSWORD } from "../server/testing/Client.ts";
import { TestNote } from "../server/testing/TestNote.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, noteLines, noteRow, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { newCredentials, signIn } from "./testing/signIn.ts";

/** Puts capital letters in place of all text that may be translated, as Chrome does it with other words. */
function translate(frame: Frame): Promise<void> {
  return frame.evaluate(() => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const texts: Node[] = [];
    while (walker.nextNode()) if (walker.currentNode.parentElement?.translate) texts.push(walker.currentNode);
    for (const text of texts) {
      const font = document.createElement("font");
      font.textContent = (text.textContent ?? "").toUpperCase();
      text.parentNode?.replaceChild(font, text);
    }
  });
}

test("a note is written on in its own words, and its readers may have it in theirs", async (context) => {
  const serverUrl = inject("serverUrl");
  const ann = await Client.signUp(serverUrl, newCredentials().userId);
  const letter = await TestNote.create(ann, {
    title: "Letter",
    html: '<p>Bring</p><label translate="no">Yours</label>',
  });
  const { page } = await opened(context, openBrowserClient(serverUrl));
  await signIn(page, { userId: ann.userId, password: PASSWORD });
  const translateAll = () => Promise.all(page.frames().map(translate));

  await writeNewNote(page, "Plan", "Buy");
  await translateAll();
  await page.keyboard.type(" eggs");
  await expectSoon(() => noteLines(page), ["Plan", "Buy eggs"]);

  await syncNow(page);
  await noteRow(page, "Letter").click();
  const text = activePane(page).frameLocator("iframe").getByText("Bring");
  await text.waitFor();
  await translateAll();
  await page.keyboard.press("Control+e");
  await text.click();
  await page.keyboard.press("End");
  await page.keyboard.type(" eggs");
  const readStored = async () => (await syncNow(page), (await letter.download()).html);
  await expectSoon(
    async () => /<body.*?>(.*)<\/body>/.exec((await readStored()) ?? "")?.[1],
    '<p>Bring eggs</p><label translate="no">Yours</label>',
  );
  expect(await readStored()).not.toMatch(/<body[^>]* translate/);

  const docGuid = (await ann.changes("note")).find(({ title }) => title === "Plan")?.docGuid;
  const plan = new TestNote(ann, ann.kbGuid, String(docGuid));
  await plan.setParam("DOCUMENT_PUBLIC", "1");
  await page.goto(`${serverUrl}/share-plus/note/${plan.path}`);
  await page.getByText("Buy eggs").waitFor();
  await translate(page.mainFrame());
  expect(await page.locator(".text-element").allTextContents()).toContain("BUY EGGS");
});
