import { assert, expect, inject, onTestFinished, test, vi } from "vitest";
import { rendererSdk } from "../../../sdk/index.ts";
import "../../testing/renderPage.tsx";
import { guidsOf, sampleNote } from "../../testing/sampleNote.ts";
import { AppStore } from "../AppStore.ts";
import type { NoteListSlice } from "./NoteListSlice.ts";

const folder = { type: "normal", key: "/Work/" } as const;
const a = sampleNote("a", { dataModified: 1, markers: "Red" });
const b = sampleNote("b", { dataModified: 2 });
const c = sampleNote("c", { dataModified: 3, markers: "Red" });

/** Of a new user, after the query with which the window starts. */
async function openStore(): Promise<AppStore> {
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  const store = new AppStore();
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.noteList.notesOptions.key).toBe("/");
  return store;
}

async function openList(): Promise<NoteListSlice> {
  return (await openStore()).noteList;
}

test("a save is shown without a query, and a move takes one", async () => {
  const { noteList, category, kb } = await openStore();
  assert(kb);
  const { docApi } = kb;
  const note = { kbGuid: kb.kb.kbGuid, category: "/My Notes/", html: "<p>text</p>" };
  const { docGuid } = await docApi.createDoc({ ...note, title: "first" });
  const other = await docApi.createDoc({ ...note, title: "second" });
  // Before a first sync the data layer asks the server, which no worker has told of these notes.
  const query = vi.spyOn(docApi, "getCategoryDocs").mockImplementation(async (location) => {
    const stored = await Promise.all([docApi.getDoc(docGuid), docApi.getDoc(other.docGuid)]);
    return stored.filter((each) => each.category === location);
  });
  const titles = () => noteList.notes.map(({ title }) => title);
  await category.setSelectedCategoryItem({ type: "folder", id: "/My Notes/" });

  await docApi.switchTop(docGuid);
  await expect.poll(titles).toEqual(["first", "second"]);
  query.mockClear();
  await docApi.updateDocInfo(docGuid, { title: "renamed" });
  await expect.poll(titles).toEqual(["renamed", "second"]);
  expect(query).not.toHaveBeenCalled();

  await docApi.updateDocInfo(docGuid, { category: "/Work/" });
  await expect.poll(titles).toEqual(["second"]);
  noteList.updateNote(await docApi.updateDocInfo(other.docGuid, { category: "/Work/" }));
  await expect.poll(titles).toEqual([]);
});

test("sorting and updating a filtered list loses none of the notes that the filter hides", async () => {
  const list = await openList();
  await list.setNotes([a, b, c], folder, [], true);
  await list.setNoteListFilterMark(["Red"]);
  expect(guidsOf(list.notes)).toBe("c a");

  list.updateNote(sampleNote("b", { title: "z" }));
  await list.setNoteListSortType("titleAsc");
  expect(guidsOf(list.notes)).toBe("a c");
  await list.setNoteListFilterMark([]);
  expect(guidsOf(list.notes)).toBe("a c b");

  // The order belongs to the list's key.
  await list.setNotes([a, b, c], { type: "normal", key: "/Home/" });
  expect(guidsOf(list.notes)).toBe("c b a");
  await list.setNotes([c, b, a], folder);
  expect(guidsOf(list.notes)).toBe("a b c");
});

test("what was meant for one list doesn't reach the list set after it", async () => {
  const list = await openList();
  await list.setNotes([a], folder);
  const sorting = list.setNoteListSortType("titleAsc");
  void list.setNotes([b, c], { type: "normal", key: "/Home/" });
  list.updateNote(a);
  await sorting;
  await list.setNoteListFilterMark([]);
  expect(guidsOf(list.notes)).toBe("c b");
});

test("a refresh keeps a click made while it waited, and changes nothing when nothing changed", async () => {
  const list = await openList();
  await list.setNotes([a, b], folder, [a]);
  const { notes, notesOptions } = list;
  const refresh = list.setNotes([a.clone(), b.clone()], folder, list.selectedNotes);
  list.setSelectedNotes([b]);
  await refresh;
  expect(guidsOf(list.selectedNotes)).toBe("b");
  expect(list.notes).toBe(notes);
  expect(list.notesOptions).toBe(notesOptions);

  list.setWaitForSelectNotes([c]);
  await list.setNotes([a, b, c], folder, list.selectedNotes);
  expect([guidsOf(list.selectedNotes), list.waitForSelectNotes]).toEqual(["c", null]);
});

test("a removed row stays away through a stale query, and may return after one that lacked it", async () => {
  const list = await openList();
  await list.setNotes([a, b], folder, [a]);
  list.removeNoteFromList(a);
  await list.setNotes([a, b], folder, list.selectedNotes);
  expect([guidsOf(list.notes), list.selectedNotes]).toEqual(["b", []]);
  await list.setNotes([b], folder);
  await list.setNotes([a, b], folder);
  expect(guidsOf(list.notes)).toBe("b a");
});
