import { when } from "mobx";
import { expect, inject, onTestFinished, test } from "vitest";
import { rendererSdk } from "../../sdk/index.ts";
import { AppStore } from "../store/AppStore.ts";
import "../testing/renderPage.tsx";
import { deleteNotes, setMark } from "./listCommands.ts";

test("a deleted note's row leaves at once, but those of many only when closing the window brings none of them back", async () => {
  const store = new AppStore();
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.initializingKb).toBe(false);
  const { kb, docApi } = store.requireKb();
  const { leavingGuids } = store.noteList;
  const fields = { kbGuid: kb.kbGuid, category: "/My Notes/", title: "note", html: "<p>text</p>" };
  const [note, ...many] = await Promise.all(Array.from({ length: 50 }, () => docApi.createDoc(fields)));

  const deletion = deleteNotes(store, note ? [note] : []);
  expect(leavingGuids.size).toBe(1);
  await deletion;

  // While they are being stored, the command may be given again.
  const deletions = [deleteNotes(store, many), deleteNotes(store, many)];
  expect(store.noteList.changingGuids.size).toBe(many.length);
  await when(() => leavingGuids.size > 1);
  const reads = await Promise.allSettled(many.map(({ docGuid }) => docApi.getDoc(docGuid, "local")));
  expect(reads.filter(({ status }) => status === "fulfilled")).toEqual([]);
  await Promise.all(deletions);

  const kept = await docApi.createDoc(fields);
  const marking = setMark(store, [kept], "Red", true);
  await store.noteList.finishChanges();
  expect((await docApi.getDoc(kept.docGuid, "local")).markers).toBe("Red");
  await marking;
  expect(store.noteList.changingGuids.size).toBe(0);
});
