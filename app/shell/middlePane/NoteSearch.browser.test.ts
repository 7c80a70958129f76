import { expect, inject, onTestFinished, test, vi } from "vitest";
import { DocEntity, rendererSdk } from "../../../sdk/index.ts";
import "../../testing/renderPage.tsx";
import { AppStore } from "../../store/AppStore.ts";
import { NoteSearch } from "./NoteSearch.ts";

async function openStore(): Promise<AppStore> {
  const userId = `${crypto.randomUUID()}@example.com`;
  const store = new AppStore();
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.noteList.notesOptions.key).toBe("/");
  return store;
}

test("a search that was quicker than the folders stays until somebody chooses one", async () => {
  const store = await openStore();
  const kb = store.requireKb();
  const hit = Object.assign(new DocEntity(), { docGuid: "hit", title: "hit", params: {} });
  vi.spyOn(kb.docApi, "search").mockResolvedValue([hit]);
  const search = new NoteSearch(store);
  const clearField = vi.fn();
  onTestFinished(search.watchNavigation(clearField));
  store.category.clear();
  const searching = search.search("hit");
  await store.trees.loadKb(kb);
  await searching;
  expect(clearField).not.toHaveBeenCalled();
  store.category.clear();
  await store.trees.loadKb(kb);
  expect(store.noteList.notes.map(({ title }) => title)).toEqual(["hit"]);

  await store.category.setSelectedCategoryItem({ type: "folder", id: "/" });
  expect(clearField).toHaveBeenCalledOnce();
});

test("a note that is chosen while a search is being left stays selected", async () => {
  const store = await openStore();
  const { noteList } = store;
  const { kb, docApi } = store.requireKb();
  const create = (title: string) =>
    docApi.createDoc({ kbGuid: kb.kbGuid, title, category: "/My Notes/", html: "<p>text</p>" });
  const [before, chosen] = [await create("before"), await create("chosen")];
  const search = new NoteSearch(store);
  const leave = async (choose: () => void) => {
    noteList.setSelectedNotes([before]);
    await search.search("text");
    const leaving = search.exit();
    choose();
    await leaving;
    return noteList.selectedNotes.map(({ title }) => title);
  };
  expect(await leave(() => {})).toEqual(["before"]);
  expect(await leave(() => noteList.setSelectedNotes([chosen]))).toEqual(["chosen"]);
});
