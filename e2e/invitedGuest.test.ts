// Somebody who was invited to a single note works on it in its web page, which a message opens.
import { expect, inject, test } from "vitest";
import { Client, PASSWORD } from "../server/testing/Client.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { newCredentials, signIn } from "./testing/signIn.ts";

test("a guest mentions the owner and comments, and as a reader gets back what they wrote last", async (context) => {
  const serverUrl = inject("serverUrl");
  const [ann, bob] = await Promise.all([1, 2].map(() => Client.signUp(serverUrl, newCredentials().userId)));
  if (!ann || !bob) throw new Error("no accounts");
  const [{ page: home }, { page }] = await Promise.all([
    opened(context, openBrowserClient(serverUrl)),
    opened(context, openBrowserClient(serverUrl)),
  ]);
  await Promise.all([ann, bob].map(({ userId }, i) => signIn(i ? page : home, { userId, password: PASSWORD })));
  await writeNewNote(home, "Plan", "Buy");
  await syncNow(home);
  const readNote = async () => (await ann.changes("note")).find(({ title }) => title === "Plan");
  const members = `/ks/note/${ann.kbGuid}/${String((await readNote())?.docGuid)}/members`;
  await ann.post(members, { permission: "w", members: [bob.userId] });

  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Message" }).click();
  const message = page.getByRole("row").filter({ hasText: "Plan" });
  await expectSoon(async () => (await syncNow(page), message.count()), 1);
  await message.click();
  const view = activePane(page).frameLocator("iframe");
  await view.getByText("Buy").click();
  // A browser's translation would get into the note.
  expect(await view.locator("body").evaluate((body: HTMLElement) => body.translate)).toBe(false);
  const begun = Date.now();
  await page.keyboard.press("End");
  await page.keyboard.type(" eggs @");
  await view.locator(".suggest-item", { hasText: ann.userId.split("@")[0] }).click();
  await page.keyboard.type("soon");
  await view.getByText("Buy").dblclick({ position: { x: 8, y: 8 } });
  await view.getByRole("button", { name: "Comment", exact: true }).click();
  await view.locator(".comment-item-editing .root-container:focus").waitFor();
  await page.keyboard.type("Which?\n");

  await expectSoon(async () => Number((await readNote())?.dataModified) > begun, true);
  await home.getByRole("button", { name: "Show Comment", exact: true }).click();
  const portrait = activePane(home).locator("img.comment-avatar");
  await expectSoon(() => portrait.evaluate((image: HTMLImageElement) => image.naturalWidth > 0), true);

  await page.context().setOffline(true);
  await view.getByText("soon").click();
  await page.keyboard.press("End");
  await page.keyboard.type("er, please");
  await ann.post(`${members}/update`, { permission: "r", members: [bob.userId] });
  await page.context().setOffline(false);
  const unsent = view.locator(".unsent");
  await unsent.getByText("sooner, please").waitFor();
  await view.getByText("You can read this note").waitFor();
  await unsent.getByRole("button", { name: "Close" }).click();

  await ann.post(`${members}/delete`, [bob.userId]);
  await view.getByText("Please open it again").waitFor();
  await ann.post(members, { permission: "r", members: [bob.userId] });
  await message.last().click();
  await view.getByText("soon").waitFor();
  expect(await unsent.count()).toBe(0);
});
