import { makeAutoObservable, observableRef } from "mobx";
import type { DocEntity, FavoriteEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { logFailure } from "../logFailure.ts";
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

  setFavoriteItems(favorites: readonly FavoriteEntity[]): void {
    this.favorites = favorites;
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
