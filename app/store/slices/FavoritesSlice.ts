import { makeAutoObservable, observableRef } from "mobx";
import type { DocEntity, FavoriteEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { ROOT_FAVORITE_ITEM_ID } from "../categoryItem.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";

export function existsInFavorites(favorites: readonly FavoriteEntity[], note: Pick<DocEntity, "docGuid">): boolean {
  return favorites.some((favorite) => favorite.type === "doc" && favorite.guid === note.docGuid);
}

/** The user's favorites. They are first read when the account has been synchronised once. */
export class FavoritesSlice implements StoreSlice {
  /** Each with the object that it points to in `obj`. Replaced whole. */
  favorites: readonly FavoriteEntity[] = [];
  /** Guids of the notes that are favorites; null until read. */
  favoriteNotesSet: Set<string> | null = null;

  constructor(private readonly store: AppStore) {
    makeAutoObservable(this, { favorites: observableRef }, { autoBind: true });
  }

  async refreshFavorite(): Promise<void> {
    const { user, sync } = this.store;
    if (!user || sync.lastSync === 0) return;
    const favorites = await user.favoriteApi.getFavorites();
    if (this.store.user !== user) return;
    this.setFavoriteItems(favorites);
    const noteGuids = await user.favoriteApi.getFavoriteDocSet();
    if (this.store.user === user) this.setFavoriteNotesSet(noteGuids);
  }

  /** @param guid The target's guid; of a folder, its location. */
  async addFavorite(kbGuid: string, guid: string, type: FavoriteEntity["type"]): Promise<void> {
    await this.store.requireUser().favoriteApi.createFavorite(kbGuid, guid, type);
    await this.refreshFavorite();
  }

  async removeFavorite(favorite: FavoriteEntity): Promise<void> {
    await this.store.requireUser().favoriteApi.deleteFavorite(favorite);
    await this.refreshFavorite();
  }

  setFavoriteItems(favorites: readonly FavoriteEntity[]): void {
    this.favorites = favorites;
    const { category } = this.store;
    if (!category.isFavoriteCategory()) return;
    const selected = category.selectedCategoryItem?.obj;
    if (!selected || favorites.some(({ value }) => value === selected.value)) category.refreshNotes();
    else category.replaceSelectedItem({ type: "favorite", id: ROOT_FAVORITE_ITEM_ID });
  }

  setFavoriteNotesSet(noteGuids: Set<string>): void {
    this.favoriteNotesSet = noteGuids;
  }

  /** Empty until the favorites are read. */
  getFavoriteNotesSet(): ReadonlySet<string> {
    return this.favoriteNotesSet ?? new Set();
  }

  resetUser(): void {
    this.favorites = [];
    this.favoriteNotesSet = null;
  }

  userBound(): void {
    logFailure(this.refreshFavorite(), "Failed to read favorites");
  }

  userNotices(): NoticeHandlers {
    return {
      refreshFavoriteList: this.refreshFavorite,
      // The first sync announces the favorites before it has ended, which is too early to read them.
      syncEnd: () => (this.favoriteNotesSet ? undefined : this.refreshFavorite()),
    };
  }
}
