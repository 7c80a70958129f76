// The settings dialog, the account, encrypted notes and the app lock.
import type { Page } from "playwright-core";
import { expect, inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop, reloadPage } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, noteLines, waitForCaret, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import {
  createAccount,
  type Credentials,
  postToServer,
  signIn,
  waitForLoginPage,
  waitForMainLayout,
} from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });

async function openSettings(page: Page, section: string): Promise<void> {
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  await page.getByRole("tab", { name: section }).click();
}

async function closeSettings(page: Page): Promise<void> {
  await page.getByRole("dialog", { name: "Settings" }).getByRole("button", { name: "Close" }).click();
  await page.getByRole("dialog", { name: "Settings" }).waitFor({ state: "detached" });
}

async function choose(page: Page, setting: string, option: string): Promise<void> {
  await page.getByRole("combobox", { name: setting }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
}

/** Fills fields by their placeholders, and presses Enter in the last one. */
async function submit(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(fields)) await page.getByPlaceholder(name, { exact: true }).fill(value);
  await page.keyboard.press("Enter");
}

test("settings apply at once and outlast a reload; a note is encrypted and decrypted", async (context) => {
  const { page } = await opened(context, openBrowserClient(serverUrl));
  await signIn(page, await postToServer<Credentials>("/test/seed", { notes: 1, coEdited: 0, teams: false }));
  await syncNow(page);
  const list = new NoteListPane(page);
  await expectSoon(async () => (await list.titles()).length, 1);
  const [title = ""] = await list.titles();
  await writeNewNote(page, "Plan", "text");
  await page.keyboard.press("Shift+Enter");

  await openSettings(page, "Edit / Read");
  await choose(page, "Normal Text Font Size", "20px");
  await choose(page, "First Line Indent", "3");
  await page.getByRole("checkbox", { name: "Hide Soft Return Mark" }).check();
  await choose(page, "Default Title of New Note", "Date");
  await page.getByRole("tab", { name: "Sync" }).click();
  await choose(page, "Offline Personal Notes", "Sync All Notes");
  await page.getByRole("tab", { name: "Preference" }).click();
  await button(page, "Dark mode").click();
  await closeSettings(page);
  const styleOf = (selector: string) =>
    activePane(page)
      .locator(selector)
      .first()
      .evaluate((element) => {
        const { fontSize, textIndent, opacity } = getComputedStyle(element);
        return { fontSize, textIndent, opacity };
      });
  expect(await styleOf(".text-block:not(.title-block) .text-element")).toMatchObject({
    fontSize: "20px",
    textIndent: "30px",
  });
  expect(await styleOf(".editor-box-br img")).toMatchObject({ opacity: "0" });

  await page.reload();
  const date = expect.stringContaining(String(new Date().getFullYear()));
  await button(page, "New Note").click();
  await page.keyboard.type("Went swimming");
  await expectSoon(() => noteLines(page), [date, "Went swimming"]);
  await button(page, "New Note").click();
  await page.keyboard.type("Slept");
  await list.searchField.focus();
  await expectSoon(() => noteLines(page), [date, "Slept"]);
  expect(await page.evaluate(() => document.documentElement.style.colorScheme)).toBe("dark");
  // So was the first frame, for which no settings had been read yet.
  expect(await page.locator("meta[name=color-scheme]").getAttribute("content")).toBe("dark");
  await openSettings(page, "Sync");
  await page.getByRole("combobox", { name: "Offline Personal Notes" }).getByText("Sync All Notes").waitFor();
  await closeSettings(page);

  await list.show("All Notes");
  await list.command(title, "Encryption");
  await submit(page, { Password: "first-key", "Password again": "first-key" });
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await list.row(title).click({ button: "right" });
  await list.menuEntry("Cancel Encryption").waitFor();
  await page.keyboard.press("Escape");

  await openSettings(page, "Security Options");
  await button(page, "Modify encryption password").click();
  await submit(page, { "Old Password": "first-key", "New Password": "next-key", "New Password Again": "next-key" });
  await page.getByText("Updated Success").waitFor();
  await closeSettings(page);

  await list.command(title, "Cancel Encryption");
  await page.getByLabel("Input Password").fill("first-key");
  await page.keyboard.press("Enter");
  await page.getByText("Invalid password").waitFor();
  await page.getByLabel("Input Password").fill("next-key");
  await page.keyboard.press("Enter");
  await page.getByLabel("Input Password").waitFor({ state: "detached" });
  await list.row(title).click({ button: "right" });
  await list.menuEntry("Encryption").waitFor();
});

test("an account changes its name, number, password and address, and is deleted", async (context) => {
  const account = await createAccount();
  const { userId } = account;
  const { page } = await opened(context, openBrowserClient(serverUrl));
  await signIn(page, account);
  await openSettings(page, "Account");
  await button(page, "Modify name").click();
  await submit(page, { Nickname: " Ann " });
  await page.locator(".orvella-user-menu").getByText("Ann", { exact: true }).waitFor();

  const mobileLine = page.getByRole("group", { name: "Mobile" });
  await mobileLine.getByRole("button", { name: "Bound" }).click();
  await page.getByPlaceholder("Mobile").fill("13800138000");
  await button(page, /^Get Captcha/).click();
  await page.getByText("Sending Succeeded").waitFor();
  await submit(page, { Captcha: await postToServer<string>("/test/last-mobile-code", { userId }) });
  await mobileLine.getByText("13800138000").waitFor();

  await page.getByRole("tab", { name: "Security Options" }).click();
  await page.getByRole("switch", { name: "Two-step verification" }).click();
  await button(page, "Confirmed and Enable").click();
  await button(page, "Recent Devices").click();
  await button(page, "More actions").first().click();
  await page.getByRole("menuitem", { name: "Modify name" }).click();
  await submit(page, { "Modify name": "Desk" });
  await page.getByText("Desk", { exact: true }).waitFor();
  await page.getByRole("dialog", { name: "Login device list" }).getByRole("button", { name: "Close" }).click();

  await page.getByRole("tab", { name: "Account" }).click();
  await mobileLine.getByRole("button", { name: "Delete" }).click();
  await page.getByText("turn off the secondary verification").waitFor();

  // With two-step verification on, signing in again works only from the device that has just become trusted.
  await button(page, "Updated Password").click();
  const password = "battery staple";
  const signedIn = page.waitForResponse((response) => new URL(response.url()).pathname === "/as/user/login");
  await submit(page, { "Old Password": account.password, "New Password": password, "Confirm Password": password });
  expect(await (await signedIn).headerValue("set-cookie")).toContain("orv_auto_login");
  await page.getByPlaceholder("Old Password").waitFor({ state: "detached" });
  await postToServer("/test/expire-tokens", { userId });

  await button(page, "Change Email").click();
  await submit(page, { Password: password, Email: `new-${userId}` });
  await waitForLoginPage(page);
  await page.evaluate(() => localStorage.removeItem("lastLogin"));
  await page.reload();
  await signIn(page, { userId: `new-${userId}`, password });

  await openSettings(page, "Account");
  await button(page, "Delete Account").click();
  await submit(page, { "Account Verification": password });
  await waitForLoginPage(page);
  await expect(postToServer("/as/user/login", { userId: `new-${userId}`, password })).rejects.toThrow();
});

test("the app lock covers every window and keeps the keys from what is behind it", async (context) => {
  const desktop = await opened(context, launchDesktop());
  const { page } = desktop;
  const account = await createAccount();
  await signIn(page, account, serverUrl);
  await openSettings(page, "Security Options");
  await page.getByRole("switch", { name: "Application Lock" }).click();
  await submit(page, { "Input password": "sesame ", "Confirm password": "sesame " });
  await page.getByText("Lock Password is set").waitFor();
  await closeSettings(page);
  await syncNow(page);
  await writeNewNote(page, "Secret", "diary");
  const opening = desktop.context.waitForEvent("page");
  await new NoteListPane(page).command("Secret", "Open in New Window");
  const noteWindow = await opening;
  await expectSoon(() => noteLines(noteWindow), ["Secret", "diary"]);
  await openSettings(page, "Preference");
  await button(page, "Dark mode").click();
  await closeSettings(page);
  await expectSoon(() => noteWindow.evaluate(() => document.documentElement.style.colorScheme), "dark");

  const field = (window: Page) => window.getByPlaceholder("Input the password to unlock");
  const lock = (window = page) =>
    window.evaluate(() => postMessage({ type: "MESSAGE_FROM_MAIN", event: "shouldCheckAppLock" }));
  await activePane(page).getByText("diary").click();
  await waitForCaret(page);
  await page.keyboard.press("End");
  await lock();
  await field(page).waitFor();
  await reloadPage(noteWindow);
  await field(noteWindow).waitFor();
  await expectSoon(() => page.title(), "Orvella");

  for (const key of ["Escape", "Escape", "Control+w", "Control+Alt+1", "Control+z", "F10"])
    await page.keyboard.press(key);
  await page.keyboard.type("sesame\n");
  await page.getByText("Password error, unlock failed").waitFor();
  await page.keyboard.type("sesame \n");
  for (const window of [page, noteWindow]) await field(window).waitFor({ state: "detached" });
  await waitForCaret(page);
  await page.keyboard.type("!");
  expect(await noteLines(page)).toEqual(["Secret", "diary!"]);
  expect(await page.locator(".Pane1").first().boundingBox()).toMatchObject({ width: 240 });

  await lock();
  await Promise.all([noteWindow.waitForEvent("close"), button(page, "Log in").click()]);
  await waitForLoginPage(page);
  await field(page).waitFor({ state: "detached" });
  await signIn(page, account, serverUrl);
  // So does a password that was changed on another device.
  const openingAgain = desktop.context.waitForEvent("page");
  await new NoteListPane(page).command("Secret", "Open in New Window");
  const lastWindow = await openingAgain;
  await expectSoon(() => noteLines(lastWindow), ["Secret", "diary!"]);
  await postToServer("/test/set-password", { userId: account.userId, password: "another one" });
  await Promise.all([lastWindow.waitForEvent("close"), new NoteListPane(page).syncNow()]);
  await waitForLoginPage(page);
  await postToServer("/test/set-password", account);
  await page.getByPlaceholder("Search server").waitFor();
  await submit(page, { Password: account.password });
  await waitForMainLayout(page);
  await desktop.restart();
  const restarted = desktop.page;
  await submit(restarted, { "Input the password to unlock": "sesame " });

  // Changing and ending the lock take the account's password.
  await openSettings(restarted, "Security Options");
  await button(restarted, "Change Password").last().click();
  await submit(restarted, { "New Lock Password": "barley", "Confirm password": "barley", "Login Password": "sesame " });
  await restarted.getByText("Invalid password").waitFor();
  await submit(restarted, { "Login Password": account.password });
  await restarted.getByText("Lock password set successfully").waitFor();
  await lock(restarted);
  await submit(restarted, { "Input the password to unlock": "barley" });
  await field(restarted).waitFor({ state: "detached" });
  await restarted.getByRole("switch", { name: "Application Lock" }).click();
  await submit(restarted, { "Login Password": account.password });
  await expectSoon(() => restarted.evaluate(() => localStorage.getItem("orv_device_locker")), "[]");
});
