// What only the built application has: the system's clipboard, the pages' policy, and a service that can go away.
import type { Page } from "playwright-core";
import { describe, inject, type TestContext, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { activePane, noteLines, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

async function openLaptop(context: TestContext) {
  const cable = await opened(context, NetworkCable.to(inject("serverUrl")));
  const { page } = await opened(context, launchDesktop());
  await signIn(page, await createAccount(), cable.url);
  await syncNow(page);
  return { page, cable };
}

/** As a foreign page would: through a copy event, where nothing is filtered. */
function fillClipboard(page: Page, content: Record<string, string>): Promise<void> {
  return page.evaluate((types) => {
    const fill = (event: ClipboardEvent) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      for (const [type, data] of Object.entries(types)) event.clipboardData?.setData(type, data);
    };
    window.addEventListener("copy", fill, { capture: true, once: true });
    document.execCommand("copy");
  }, content);
}

describe("in a note of the application", () => {
  test("a web page arrives in shape or as text, and the slash inserts", async (context) => {
    const { page } = await openLaptop(context);
    await writeNewNote(page, "Recipes", "");
    await fillClipboard(page, {
      "text/plain": "just text",
      "text/html": "<h2>Soup</h2><ul><li><b>leek</b></li></ul><p>Boil.</p>",
    });
    await page.keyboard.press("Control+v");
    await expectSoon(() => activePane(page).locator(".list-block .style-bold").allTextContents(), ["leek"]);
    await page.keyboard.press("Control+Shift+v");
    await expectSoon(() => noteLines(page), ["Recipes", "Soup", "leek", "Boil.just text"]);

    await page.keyboard.type("\n/code");
    await page.locator(".quick-insert-item", { hasText: "/code" }).click();
    await activePane(page).locator(".code-block").waitFor();
  });

  test("a formula is cut from one note and pasted into another without a network", async (context) => {
    const { page, cable } = await openLaptop(context);
    const formulas = () => activePane(page).locator(".box-math > svg").count();
    await writeNewNote(page, "Physics", "so $E=mc^2$");
    await expectSoon(formulas, 1);
    await page.keyboard.press("Shift+Home");
    await page.keyboard.press("Control+x");
    await expectSoon(() => noteLines(page), ["Physics"]);

    await writeNewNote(page, "Exam", "");
    cable.cut();
    await page.keyboard.press("Control+v");
    await expectSoon(formulas, 1);
    await page.keyboard.type(" and $a^2$");
    await expectSoon(formulas, 2);
  });
});

test("the context menu pastes a part of a note also in a browser", async (context) => {
  const permissions = ["clipboard-read", "clipboard-write"];
  const { page } = await opened(context, openBrowserClient(inject("serverUrl"), { permissions }));
  await signIn(page, await createAccount());
  const formulas = activePane(page).locator(".box-math > svg");
  await writeNewNote(page, "Physics", "so $E=mc^2$");
  await expectSoon(() => formulas.count(), 1);
  await page.keyboard.press("Shift+Home");
  await page.keyboard.press("Control+c");
  await page.keyboard.press("End");
  await page.keyboard.type(" and ");
  await activePane(page).locator(".editor-block", { hasText: "and" }).click({ button: "right" });
  await page.locator(".menu-item", { hasText: /^Paste/ }).click();
  await expectSoon(() => formulas.count(), 2);
});
