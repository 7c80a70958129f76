// The browser deployment on a phone: the choice of layout, the way between the panes, and a block that sizes itself.
import type { Locator } from "playwright-core";
import { expect, inject, onTestFinished, test } from "vitest";
import { MessageType } from "../sdk/index.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { waitForCaret } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, postToServer, signIn, submitLogin, waitForMainLayout } from "./testing/signIn.ts";

const { USER_APPLY } = MessageType;
const PHONE = {
  viewport: { width: 390, height: 844 },
  isMobile: true,
  hasTouch: true,
  userAgent: "Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 (KHTML, like Gecko) Mobile Safari/537.36",
};

const boxOf = async (locator: Locator) => (await locator.boundingBox()) ?? { x: NaN, y: NaN, width: NaN, height: NaN };

test("a note is written on a phone, which can then change to the desktop layout", async () => {
  const client = await openBrowserClient(inject("serverUrl"), PHONE);
  onTestFinished(() => client.dispose());
  const { page } = client;
  const tap = (role: "button" | "menuitem" | "tab", name: string) => page.getByRole(role, { name, exact: true }).tap();
  const account = await createAccount();
  await postToServer("/test/send-message", { userId: account.userId, title: "Choir", type: USER_APPLY });
  await signIn(page, account);

  await page.locator(".orvella-middle-pane .round button").tap();
  await tap("menuitem", "New Note");
  await waitForCaret(page);
  const note = page.locator(".orvella-note-root");
  await expectSoon(() => boxOf(note), { x: 0, y: 48, width: 390, height: 796 });
  await page.setViewportSize({ width: 844, height: 390 });
  await expectSoon(async () => (await boxOf(note)).width, 480);
  await page.setViewportSize(PHONE.viewport);
  await expectSoon(() => boxOf(note), { x: 0, y: 48, width: 390, height: 796 });

  // The system's menu copies and pastes, unless the page refuses it.
  const isMenuRefused = `!document.activeElement.dispatchEvent(new Event("contextmenu", { bubbles: true, cancelable: true }))`;
  expect(await page.evaluate(isMenuRefused)).toBe(false);

  await page.keyboard.type("Safe\nArea: ");
  // The palette makes way for the field that it opens.
  await tap("button", "Style");
  await tap("button", "Insert Equation");
  await page.locator("textarea:focus").fill("r^2");
  await tap("button", "Back");
  await page.locator(".mathjax-editor").waitFor({ state: "detached" });
  await new NoteListPane(page).row("Safe").tap();
  await note.getByText("Area:").tap();
  await page.keyboard.press("End");

  await page.keyboard.type("\n/encrypt");
  await page.locator(".quick-insert-item", { hasText: "/encrypt" }).tap();
  const area = page.locator("textarea:focus");
  const block = page.locator(".editor-encrypt-text-container");
  await area.fill("line\n".repeat(30));
  expect((await boxOf(block)).height).toBe(400);
  await area.fill("line");
  expect((await boxOf(block)).height).toBe(80);

  await tap("button", "Back");
  await expectSoon(async () => (await boxOf(page.locator(".orvella-middle-pane"))).x, 0);

  // The right click leaves the focus in the list.
  await new NoteListPane(page).command("Safe", "Open in New Tab");
  await expectSoon(async () => (await boxOf(page.locator(".orvella-right-pane"))).x, 0);
  await tap("button", "Back");

  // The search field looks out from behind the folders.
  await tap("button", "Show folders");
  const icon = page.getByRole("button", { name: "Search", exact: true });
  await expectSoon(async () => (await boxOf(page.locator(".orvella-middle-pane"))).x, 246);
  const { x, y } = await boxOf(icon);
  await page.touchscreen.tap(x + 9, y + 9);
  await expectSoon(async () => (await boxOf(page.locator(".orvella-middle-pane"))).x, 0);

  // Its page has no tools of a note, but the way back all the same.
  await tap("button", "Show folders");
  await page.getByText("My Messages").tap();
  await page.getByText('Apply for joining group "Choir"').tap();
  await expectSoon(async () => (await boxOf(page.locator(".orvella-right-pane"))).x, 0);
  await tap("button", "Back");
  await tap("button", "Show folders");
  await page.getByRole("treeitem", { name: "Trash" }).tap();
  await tap("button", "Show folders");

  await page.locator(".orvella-user-menu").tap();
  await tap("button", "Settings");
  await tap("tab", "Preference");
  await Promise.all([page.waitForEvent("load"), tap("button", "To Desktop")]);
  await waitForMainLayout(page);
  expect(await page.evaluate("[orvApp.isMobile, document.documentElement.clientWidth]")).toEqual([false, 1024]);
});

test("a tap shows the help for a code that didn't arrive, and one elsewhere hides it", async () => {
  const client = await openBrowserClient(inject("serverUrl"), PHONE);
  onTestFinished(() => client.dispose());
  const { page } = client;
  const account = await createAccount();
  await postToServer("/test/secure-login", { ...account, on: true });
  await submitLogin(page, account);
  await page.getByRole("button", { name: "Didn't receive the email?" }).tap();
  await page.getByRole("tooltip").waitFor();
  await page.getByPlaceholder("6 digit code").tap();
  await page.getByRole("tooltip").waitFor({ state: "hidden" });
});
