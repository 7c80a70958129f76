import type { DocEntity, FolderEntity, FolderUpdate } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { ROOT_FOLDER } from "../categoryItem.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { saveOpenBodies } from "../tabs/noteCommands.ts";
import { childFolders, locationChain, positionsAfterStep, relocate, type Relocation } from "./folderTree.ts";

/** A favorite names its folder by location, and would be dropped once that is gone. */
async function relocateFavorites(store: AppStore, kbGuid: string, relocation: Relocation): Promise<void> {
  const { favoriteApi } = store.requireUser();
  const moved = store.favoriteList.favorites.filter(
    ({ isFolder, guid }) => isFolder && guid.startsWith(relocation.from),
  );
  for (const favorite of moved) {
    await favoriteApi.createFavorite(kbGuid, relocate(favorite.guid, relocation), "folder");
    await favoriteApi.deleteFavorite(favorite);
  }
  if (moved.length > 0) await store.favoriteList.refreshFavorite();
}

/** Writes updates that give `folder` the location `to`, which may be the one it has. */
async function update(store: AppStore, folder: FolderEntity, to: string, updates: FolderUpdate[]): Promise<void> {
  const { folderApi } = store.requireKb();
  const relocation = { from: folder.location, to };
  await store.trees.relocateFolder(relocation, () => folderApi.updateFolders(updates));
  if (to === folder.location) return;
  logFailure(relocateFavorites(store, folder.kbGuid, relocation), "Failed to move the favorites of a folder");
  notesChanged(store);
}

/** The records of listed and open notes name their folder. */
function notesChanged(store: AppStore): void {
  store.category.refreshNotes();
  logFailure(store.tabs.updateOpenedNotes(), "Failed to read the open notes");
}

/** Creates the folder after its siblings, and shows it. */
export async function createFolder(store: AppStore, name: string, parent: FolderEntity | undefined): Promise<void> {
  const { location } = await store.requireKb().folderApi.createFolder(name, Date.now(), parent);
  await store.trees.refreshFolders();
  store.trees.setExpandedFolders(locationChain(parent?.location ?? ROOT_FOLDER), true);
  void store.category.setSelectedCategoryItem({ type: "folder", id: location });
}

export function renameFolder(store: AppStore, folder: FolderEntity, name: string): Promise<void> {
  return update(store, folder, `${folder.parentLocation}${name}/`, [{ location: folder.location, params: { name } }]);
}

/** @param siblings The new parent's children in their new order, `folder` among them. */
export function moveFolder(
  store: AppStore,
  folder: FolderEntity,
  parentLocation: string,
  siblings: readonly FolderEntity[],
): Promise<void> {
  const now = Date.now();
  const updates = siblings.map(({ location, parentLocation: oldParent }, index) => ({
    location,
    params: { position: now + index, ...(oldParent !== parentLocation && { parentLocation }) },
  }));
  return update(store, folder, `${parentLocation}${folder.name}/`, updates);
}

export async function stepFolder(store: AppStore, folder: FolderEntity, direction: "up" | "down"): Promise<void> {
  const siblings = childFolders(store.trees.folders, folder.parentLocation);
  await store.requireKb().folderApi.sortFolders(positionsAfterStep(siblings, folder.location, direction));
  await store.trees.refreshFolders();
}

/** With its sub-folders and all their notes. */
export async function deleteFolder(store: AppStore, folder: FolderEntity): Promise<void> {
  const { kbGuid, location } = folder;
  const isInside = (note: DocEntity) => note.kbGuid === kbGuid && note.category.startsWith(location);
  await saveOpenBodies(store.tabs.openedTabs.flatMap(({ note }) => (note && isInside(note) ? note : [])));
  await store.requireKb().folderApi.deleteFolder(folder);
  await store.trees.refreshFolders();
  notesChanged(store);
  logFailure(store.favoriteList.refreshFavorite(), "Failed to read favorites");
}
