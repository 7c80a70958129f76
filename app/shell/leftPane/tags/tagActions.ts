import type { TagEntity } from "../../../../sdk/index.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import { ROOT_TAG_ITEM_ID } from "../../../store/categoryItem.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";

// The tree shows the current knowledge base's tags, so its services check the right and ask for the sync.

async function tagsChanged(store: AppStore): Promise<void> {
  await store.trees.refreshTags();
  logFailure(store.favoriteList.refreshFavorite(), "Failed to read favorites");
}

export async function showNewTag(store: AppStore, tag: TagEntity): Promise<void> {
  const { trees, category } = store;
  await trees.refreshTags();
  const parents = trees.getTagFullParents(tag).slice(0, -1);
  trees.setExpandedTags([ROOT_TAG_ITEM_ID, ...parents.map(({ tagGuid }) => tagGuid)], true);
  await category.setSelectedCategoryItem({ type: "tag", id: tag.tagGuid });
}

export async function renameTag(store: AppStore, { kbGuid, tagGuid }: TagEntity, name: string): Promise<void> {
  await store.requireKb().tagApi.updateTag({ kbGuid, tagGuid, name });
  await tagsChanged(store);
}

/** With its descendants. Their notes stay, without these tags. */
export async function deleteTag(store: AppStore, tag: TagEntity): Promise<void> {
  await store.requireKb().tagApi.deleteTag(tag);
  await tagsChanged(store);
  store.category.refreshNotes();
  logFailure(store.tabs.updateOpenedNotes(), "Failed to read the open notes");
}
