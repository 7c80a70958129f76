// A laptop with a touch screen, whose mouse rests somewhere in the window, and a tablet.
import { expect, inject, onTestFinished, test } from "vitest";
import { delay } from "../base/index.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, writeNewNote } from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

async function useFinger({ context, page }: BrowserClient) {
  const session = await context.newCDPSession(page);
  return (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints });
}

test("menus that a finger opens stay open, it drags the edge of a pane, and a swipe stays in the application", async () => {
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
  const touch = await useFinger(client);
  await touch("touchStart", { x: x + 3, y: y + 300 });
  await touch("touchMove", { x: x + 43, y: y + 300 });
  await touch("touchEnd");
  expect((await edge.boundingBox())?.x).toBe(x + 40);

  // The browser would go back to the page before.
  const url = page.url();
  await page.goto("data:text/html,before");
  await page.goto(url);
  await list.row("Plan").waitFor();
  await touch("touchStart", { x: 700, y: 500 });
  for (let way = 20; way <= 500; way += 20) await touch("touchMove", { x: 700 + way, y: 500 });
  await touch("touchEnd");
  await delay(500);
  expect(page.url()).toBe(url);
});

test("an iPad, which tells of no long press, opens a note's menu by one", async () => {
  // As there, such a touch brings no "contextmenu", but a click in the end. An iPad names itself a Mac.
  const userAgent = "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/18.5 Safari/605.1.15";
  const client = await openBrowserClient(inject("serverUrl"), { hasTouch: true, userAgent });
  onTestFinished(() => client.dispose());
  const { page } = client;
  await signIn(page, await createAccount());
  await writeNewNote(page, "Plan", "one");
  const list = new NoteListPane(page);
  const touch = await useFinger(client);
  const { x, y } = (await list.row("Plan").boundingBox()) ?? { x: NaN, y: NaN };

  await touch("touchStart", { x: x + 50, y: y + 20 });
  await touch("touchMove", { x: x + 50, y: y + 60 });
  await delay(700);
  await touch("touchEnd");
  expect(await page.getByRole("menu").count()).toBe(0);

  await touch("touchStart", { x: x + 50, y: y + 20 });
  await list.menuEntry("Delete").waitFor();
  // At the edge of a screen it would choose the entry under the finger.
  await page.evaluate("addEventListener('click', () => (window.isClicked = true), true)");
  await touch("touchEnd");
  await delay(500);
  expect(await page.evaluate("window.isClicked")).toBeUndefined();
  await list.menuEntry("Delete").tap();
  await list.row("Plan").waitFor({ state: "detached" });
});
