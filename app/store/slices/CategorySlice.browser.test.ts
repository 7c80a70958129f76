import { expect, inject, onTestFinished, test, vi } from "vitest";
import { DocEntity, FolderEntity, rendererSdk } from "../../../sdk/index.ts";
import "../../testing/renderPage.tsx";
import { AppStore } from "../AppStore.ts";
import { renameFolder } from "../folders/folderActions.ts";
import { SortType } from "../noteList/sortNotes.ts";

const folder = (id: string) => ({ type: "folder", id }) as const;
const note = (title: string) => Object.assign(new DocEntity(), { docGuid: title, title, params: {} });

/** A signed-in store whose folder queries wait until the test answers them. */
async function openStore() {
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  const store = new AppStore();
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.noteList.notesOptions.key).toBe("/");

  const queries: { answer: (...titles: string[]) => void }[] = [];
  vi.spyOn(store.requireKb().docApi, "getCategoryDocs").mockImplementation(
    () =>
      new Promise((resolve) => {
        queries.push({ answer: (...titles) => resolve(titles.map(note)) });
      }),
  );
  return { store, queries, titles: () => store.noteList.notes.map(({ title }) => title) };
}

test("the slow query of a folder already left changes nothing", async () => {
  const { store, queries, titles } = await openStore();
  const left = store.category.setSelectedCategoryItem(folder("/A/"));
  const chosen = store.category.setSelectedCategoryItem(folder("/B/"));
  queries[0]?.answer("of A");
  await left;
  expect(store.category.queryingNotesCategoryItem).toEqual(folder("/B/"));
  expect(titles()).toEqual([]);
  expect(await store.requireSettings().get("selected.category")).toBe(JSON.stringify(folder("/B/")));

  queries[1]?.answer("of B");
  await chosen;
  expect(store.category.queryingNotesCategoryItem).toBeNull();
  expect(titles()).toEqual(["of B"]);
});

test("a list that can't be read leaves its own notes on show, but never another item's", async () => {
  const { store, queries, titles } = await openStore();
  const chosen = store.category.setSelectedCategoryItem(folder("/A/"));
  queries[0]?.answer("of A");
  await chosen;
  vi.spyOn(store.requireKb().docApi, "getCategoryDocs").mockRejectedValue(new Error("gone"));
  vi.spyOn(store.requireKb().deletedApi, "getDeletedDocs").mockRejectedValue(new Error("gone"));
  await store.category.setSelectedCategoryItem(folder("/A/"));
  expect([titles(), store.noteList.failure]).toEqual([["of A"], ""]);
  await store.category.setSelectedCategoryItem({ type: "trash", id: "trash" });
  expect([titles(), store.noteList.failure]).toEqual([[], "Failed to query notes: gone"]);
});

test("the selection follows a renamed folder, although a sync has the tree read at that moment", async () => {
  const { store } = await openStore();
  const named = (name: string) =>
    Object.assign(new FolderEntity(), { name, location: `/${name}/`, parentLocation: "/" });
  let stored = named("Old");
  const { folderApi } = store.requireKb();
  vi.spyOn(folderApi, "getTreeFolders").mockImplementation(async () => [stored]);
  vi.spyOn(folderApi, "updateFolders").mockImplementation(async () => {
    stored = named("New");
    void store.trees.refreshFolders();
  });
  await store.trees.refreshFolders();
  void store.category.setSelectedCategoryItem(folder("/Old/"));
  await renameFolder(store, stored, "New");
  expect(store.category.selectedCategoryItem).toEqual(folder("/New/"));
});

test("the list follows to the folder of a note that is opened, which the tree unfolds", async () => {
  const { store, queries } = await openStore();
  const chosen = store.category.setSelectedCategoryItem(folder("/A/"));
  queries[0]?.answer("of A");
  await chosen;
  store.tabs.openNote(Object.assign(note("deep"), { kbGuid: store.requireKb().kb.kbGuid, category: "/B/Deep/" }));
  expect(store.category.selectedCategoryItem).toEqual(folder("/B/Deep/"));
  expect(store.trees.expandedFolders).toEqual(["/", "/B/"]);
});

test("a burst of refreshes makes one query, which keeps the selection and shows no spinner", async () => {
  const { store, queries, titles } = await openStore();
  const chosen = store.category.setSelectedCategoryItem(folder("/A/"));
  queries[0]?.answer("one");
  await chosen;

  for (let notice = 0; notice < 20; notice++) store.category.refreshNotes();
  await expect.poll(() => queries.length).toBe(2);
  expect(store.category.queryingNotesCategoryItem).toBeNull();
  store.noteList.setSelectedNotes([...store.noteList.notes]);
  queries[1]?.answer("one", "two");
  await expect.poll(titles).toHaveLength(2);
  expect(store.noteList.selectedNotes.map(({ title }) => title)).toEqual(["one"]);
  expect(queries).toHaveLength(2);
});

test("a search that arrives during a query stays, even when it is not yet on show", async () => {
  const { store, queries } = await openStore();
  const chosen = store.category.setSelectedCategoryItem(folder("/A/"));
  const searched = store.noteList.setNotes([], { type: "searchResult", key: "search" });
  queries[0]?.answer("late");
  await Promise.all([chosen, searched]);
  expect(store.noteList.notesOptions.type).toBe("searchResult");
});

test("a sync's end clears the marks of unsent notes from a search's hits as well", async () => {
  const { store } = await openStore();
  const unsent = Object.assign(note("hit"), { status: "localDataModified" });
  vi.spyOn(store.requireKb().docApi, "getDoc").mockImplementation(async () =>
    Object.assign(unsent.clone(), { status: "normal" }),
  );
  await store.noteList.setNotes([unsent], { type: "searchResult", key: "search" });
  store.category.refreshNotes();
  await expect.poll(() => store.noteList.notes.map(({ localModified }) => localModified)).toEqual([false]);
});

test("all notes begin with the latest while the others are read, unless the list begins otherwise", async () => {
  const { store, queries, titles } = await openStore();
  const { category, noteList } = store;
  const all = Array.from({ length: 150 }, (_, index) => `note ${index}`);
  vi.spyOn(store.requireKb().docApi, "getLatestDocs").mockImplementation(async (count) =>
    all.slice(0, count).map(note),
  );
  const show = async (id: string, meanwhile = () => {}) => {
    const before = queries.length;
    const chosen = category.setSelectedCategoryItem(folder(id));
    await expect.poll(() => queries.length).toBe(before + 1);
    meanwhile();
    queries.at(-1)?.answer(...(id === "/" ? all : []));
    await chosen;
  };

  await show("/A/");
  await show("/", () => {
    expect([titles()[0], noteList.isIncomplete]).toEqual(["note 0", true]);
    noteList.setSelectedNotes(noteList.notes.slice(3, 4));
  });
  expect([titles(), noteList.isIncomplete]).toEqual([all, false]);
  expect(noteList.selectedNotes.map(({ title }) => title)).toEqual(["note 3"]);
  await show("/", () => expect(titles()).toEqual(all));

  await noteList.setNoteListSortType(SortType.TitleAsc);
  await show("/A/");
  await show("/", () => expect(titles()).toEqual([]));
});
