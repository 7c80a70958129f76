// What somebody wrote without a network, in a note that doesn't take it any more when the network is back.
import { expect, inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { activePane, editAtEnd, noteLines, openNote, writeNewNote } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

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
