// What somebody wrote without a network, in a note that doesn't take it any more when the network is back.
import type { Locator, Page } from "playwright-core";
import { expect, inject, test } from "vitest";
import { Client, PASSWORD } from "../server/testing/Client.ts";
import { ROLE } from "../server/teams/KnowledgeBases.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop } from "./testing/launchDesktop.ts";
import { switchKb, syncNow } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { NoteListPane } from "./testing/noteList.ts";
import {
  activePane,
  editAtEnd,
  noteLines,
  openNote,
  pasteFile,
  statusAtService,
  writeNewNote,
} from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, newCredentials, signIn } from "./testing/signIn.ts";

test("a note that was moved to the trash elsewhere leaves the text in a note of its own", async (context) => {
  const account = await createAccount();
  const cable = await opened(context, NetworkCable.to(inject("serverUrl")));
  const [{ page: home }, { page: laptop }] = await Promise.all([
    opened(context, openBrowserClient(inject("serverUrl"))),
    opened(context, openBrowserClient(cable.url)),
  ]);
  await Promise.all([signIn(home, account), signIn(laptop, account)]);
  await writeNewNote(home, "Travel", "Pack");
  await syncNow(home);
  await syncNow(laptop);
  await openNote(laptop, "Travel");
  await editAtEnd(laptop);

  cable.cut();
  await laptop.keyboard.type("the blue coat");
  await new NoteListPane(home).command("Travel", "Delete");
  await syncNow(home);
  cable.mend();

  await laptop.getByText("It is kept in a note of its own").waitFor();
  await syncNow(laptop);
  await activePane(laptop).locator(".editor-main.readonly").waitFor();
  expect(await noteLines(laptop)).toEqual(["Travel", "Pack"]);
  await laptop.getByRole("button", { name: "Open note" }).click();
  await expectSoon(() => noteLines(laptop), ["Travel (unsent text)", "Pack", "the blue coat"]);
  await syncNow(laptop);
  await syncNow(home);
  await openNote(home, "Travel (unsent text)");
  await expectSoon(() => noteLines(home), ["Travel (unsent text)", "Pack", "the blue coat"]);
});

test("a note that is deleted here takes its unsent text to the trash and back", async (context) => {
  const cable = await opened(context, NetworkCable.to(inject("serverUrl")));
  const { page } = await opened(context, openBrowserClient(cable.url));
  await signIn(page, await createAccount());
  await writeNewNote(page, "Travel", "Pack");
  await syncNow(page);

  cable.cut();
  await page.keyboard.type(" the blue coat");
  await writeNewNote(page, "Never sent", "Call the hotel");
  const list = new NoteListPane(page);
  for (const title of ["Travel", "Never sent"]) await list.command(title, "Delete");
  cable.mend();
  await syncNow(page);

  await list.show("Trash");
  for (const title of ["Travel", "Never sent"]) await list.command(title, "Recover");
  await syncNow(page);
  await list.show("All Notes");
  await openNote(page, "Travel");
  await expectSoon(() => noteLines(page), ["Travel", "Pack the blue coat"]);
  await openNote(page, "Never sent");
  await expectSoon(() => noteLines(page), ["Never sent", "Call the hotel"]);
  expect((await list.titles()).sort()).toEqual(["Never sent", "Travel"]);
});

const VIEW = '<svg xmlns="http://www.w3.org/2000/svg" width="123" height="80"><circle r="80"/></svg>';

function picture(page: Page): Locator {
  return activePane(page).locator('img.editor-image[data-src$=".svg"]');
}

test("text that the device can't store is told of until it has been sent, also when its note has been left", async (context) => {
  const cable = await opened(context, NetworkCable.to(inject("serverUrl")));
  const { page } = await opened(context, openBrowserClient(cable.url));
  await signIn(page, await createAccount());
  await writeNewNote(page, "Hotel", "Call");
  await syncNow(page);
  await writeNewNote(page, "Travel", "Pack");
  await syncNow(page);

  const notice = page.getByText("Notes can't be stored on this device");
  const mark = new NoteListPane(page).row("Travel").getByRole("img", { name: "Not uploaded yet" });
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = IDBObjectStore.prototype.add = () => {
      throw new DOMException("The disk is full", "QuotaExceededError");
    };
  });
  cable.cut();
  await page.keyboard.type(" the blue coat");
  await notice.waitFor();
  await openNote(page, "Hotel");
  await mark.waitFor();
  expect(await notice.count()).toBe(1);

  cable.mend();
  await notice.waitFor({ state: "detached" });
  await mark.waitFor({ state: "detached" });
  await openNote(page, "Travel");
  await expectSoon(() => noteLines(page), ["Travel", "Pack the blue coat"]);
});

test.for([
  { change: "Reader", shell: "desktop", told: "You may no longer edit “Plan”." },
  { change: "Remove", shell: "browser", told: "You no longer have access to “Lighthouse”." },
])("who loses a group's right ($change) keeps what they wrote offline", async ({ change, shell, told }, context) => {
  const serverUrl = inject("serverUrl");
  const signUp = () => Client.signUp(serverUrl, newCredentials().userId);
  const [ann, bob] = await Promise.all([signUp(), signUp()]);
  const { kbGuid } = await ann.post<{ kbGuid: string }>("/as/groups/create", { kbName: "Lighthouse" });
  await ann.post("/as/groups/add_users", { kbGuid, users: [{ userId: bob.userId, userGroup: ROLE.editor }] });
  const cable = await opened(context, NetworkCable.to(serverUrl));
  const [{ page: desk }, { page: train }] = await Promise.all([
    opened(context, openBrowserClient(serverUrl)),
    opened<{ page: Page; dispose(): Promise<void> }>(
      context,
      shell === "desktop" ? launchDesktop() : openBrowserClient(cable.url),
    ),
  ]);
  await Promise.all([
    signIn(desk, { userId: ann.userId, password: PASSWORD }),
    signIn(train, { userId: bob.userId, password: PASSWORD }, shell === "desktop" ? cable.url : undefined),
  ]);
  await Promise.all([syncNow(desk), syncNow(train)]);
  await switchKb(desk, "Lighthouse");
  await writeNewNote(desk, "Plan", "Ask Ann");
  await syncNow(desk);
  await syncNow(train);
  await switchKb(train, "Lighthouse");
  await openNote(train, "Plan");
  await editAtEnd(train);

  cable.cut();
  await train.keyboard.type("about the lamp\n");
  await pasteFile(train, "view.svg", "image/svg+xml", VIEW);
  await picture(train).waitFor();
  const command = change === "Remove" ? "delete_users" : "add_users";
  await ann.post(`/as/groups/${command}`, { kbGuid, users: [{ userId: bob.userId, userGroup: ROLE.reader }] });
  cable.mend();

  const notice = train.getByText("It is kept in a note of its own");
  await Promise.all([notice, train.getByText(told)].map((text) => text.waitFor()));
  if (change === "Reader") {
    await activePane(train).getByRole("button", { name: "No Edit Permission" }).waitFor();
    await activePane(train).locator(".editor-main.readonly").waitFor();
    expect(await noteLines(train)).toEqual(["Plan", "Ask Ann"]);
  }
  await syncNow(train);
  await syncNow(train);
  await expectSoon(() => train.getByRole("img", { name: "Not uploaded yet" }).count(), 0);
  await expectSoon(() => notice.count(), 1);
  await train.getByRole("button", { name: "Open note" }).click();
  await expectSoon(() => noteLines(train), ["Plan (unsent text)", "Ask Ann", "about the lamp"]);
  await expectSoon(() => picture(train).evaluate(statusAtService), 200);
  expect(await noteLines(desk)).toEqual(["Plan", "Ask Ann"]);
});
