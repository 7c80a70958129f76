// A laptop with a touch screen, whose mouse rests somewhere in the window.
import { expect, inject, onTestFinished, test } from "vitest";
import { delay } from "../base/index.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

test("menus that a finger opens stay open, and it drags the edge of a pane", async () => {
  const client = await openBrowserClient(inject("serverUrl"), { hasTouch: true });
  onTestFinished(() => client.dispose());
  const { page } = client;
  await signIn(page, await createAccount());
  await writeNewNote(page, "Plan", "one");

  await page.mouse.move(900, 700);
  await activePane(page).getByText("one").tap();
  await activePane(page).locator(".block-menu-button").tap({ force: true });
  // Longer than a menu waits for a pointer that has left it.
  await delay(500);
  await page.locator(".menu-item", { hasText: "Insert below" }).tap();
  await delay(500);
  await page.locator(".menu-text").getByText("Text", { exact: true }).tap();

  await activePane(page)
    .getByText("one")
    .dblclick({ position: { x: 9, y: 9 } });
  await page.getByRole("button", { name: "Font Color" }).tap();
  await delay(500);
  expect(await page.locator(".editor-color-palette").isVisible()).toBe(true);

  const list = new NoteListPane(page);
  await list.row("Plan").click({ button: "right" });
  await list.menuEntry("Export").tap();
  await delay(500);
  expect(await list.menuEntry("Export to Word").isVisible()).toBe(true);
  await page.keyboard.press("Escape");

  const edge = page.getByRole("separator").first();
  const { x, y } = (await edge.boundingBox()) ?? { x: NaN, y: NaN };
  const touch = await client.context.newCDPSession(page);
  const send = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
    touch.send("Input.dispatchTouchEvent", { type, touchPoints });
  await send("touchStart", { x: x + 3, y: y + 300 });
  await send("touchMove", { x: x + 43, y: y + 300 });
  await send("touchEnd");
  expect((await edge.boundingBox())?.x).toBe(x + 40);
});
