import { expect, inject, onTestFinished, test } from "vitest";
import { type FavoriteEntity, rendererSdk } from "../../../sdk/index.ts";
import "../../testing/renderPage.tsx";
import { AppStore } from "../AppStore.ts";
import { type CategoryItem, ROOT_TAG_ITEM_ID } from "../categoryItem.ts";
import { createNote } from "./createNote.ts";

function favorite(type: "folder" | "tag", guid: string): CategoryItem {
  return { type: "favorite", id: guid, obj: { type, guid } as FavoriteEntity };
}

test("a new note goes where the left pane's selection says, and the selection follows it", async () => {
  const store = new AppStore();
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.initializingKb).toBe(false);

  const places: [selected: CategoryItem, category: string, tags: string][] = [
    [{ type: "folder", id: "/Work/" }, "/Work/", ""],
    [{ type: "folder", id: "/" }, "/My Notes/", ""],
    [{ type: "trash", id: "" }, "/My Notes/", ""],
    [{ type: "tag", id: "tag-1" }, "/My Notes/", "tag-1"],
    [{ type: "tag", id: ROOT_TAG_ITEM_ID }, "/My Notes/", ""],
    [favorite("folder", "/Home/"), "/Home/", ""],
    [favorite("tag", "tag-2"), "/My Notes/", "tag-2"],
  ];
  for (const [index, [selected, category, tags]] of places.entries()) {
    await store.category.setSelectedCategoryItem(selected);
    const title = `Note ${index}`;
    await createNote(store, "outline", title);
    await expect.poll(() => store.tabs.activeNote).toMatchObject({ title, category, tags });
    await expect.poll(() => store.category.selectedCategoryItem?.id).toBe(category);
  }
  expect(store.tabs.openedTabs).toHaveLength(1);
});
