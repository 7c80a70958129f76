import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { LIST_CHANGED } from "../kb/KbVersionEntity.ts";
import { FavoriteEntity } from "./FavoriteEntity.ts";
import { FavoriteRepository } from "./FavoriteRepository.ts";
import { FavoriteServer, joinFavorites } from "./FavoriteServer.ts";
import type { FavoriteType } from "./favoriteValue.ts";

/** The user's favorites. Each change marks the whole list for upload, at the personal knowledge base's cursor. */
export class FavoriteService extends BaseInjectClass {
  private readonly favorites = this.container.get(FavoriteRepository);
  private readonly server = this.container.get(FavoriteServer);
  private readonly versions = this.container.get("kb.version.service");

  /** @param kbGuid The personal knowledge base. */
  getFavorites(kbGuid: string, remote = false): Promise<FavoriteEntity[]> {
    return remote ? this.getRemoteFavorites(kbGuid) : this.getLocalFavorites(kbGuid);
  }

  async getLocalFavorites(kbGuid: string): Promise<FavoriteEntity[]> {
    const favorites = await this.favorites.all();
    for (const favorite of favorites) favorite.kbGuid ||= kbGuid;
    return favorites;
  }

  /** The server's list replaces the stored one, unless that has changes which are still to be sent. */
  async getRemoteFavorites(kbGuid: string): Promise<FavoriteEntity[]> {
    const list = await this.server.getFavorites(kbGuid);
    return this.transaction(async () => {
      const { favoriteVersion } = await this.versions.getLocalKbVersion(kbGuid);
      if (favoriteVersion === LIST_CHANGED) return this.getLocalFavorites(kbGuid);
      await this.favorites.reset(list);
      return list;
    });
  }

  /** Stores the answered version as cursor, unless the list was changed again while it travelled. */
  async uploadFavorites(kbGuid: string): Promise<number> {
    const sent = await this.favorites.all();
    const favoriteVersion = await this.server.uploadFavorites(kbGuid, sent);
    await this.transaction(async () => {
      const unchanged = joinFavorites(await this.favorites.all()) === joinFavorites(sent);
      if (unchanged) await this.versions.updateKbVersion(kbGuid, { favoriteVersion });
    });
    return favoriteVersion;
  }

  /** @param kbGuid The target's knowledge base. */
  async createFavorite(kbGuid: string, guid: string, type: FavoriteType): Promise<FavoriteEntity> {
    const favorite = FavoriteEntity.fromParams(kbGuid, guid, type);
    await this.changeList(() => this.favorites.putDirect(favorite));
    return favorite;
  }

  deleteFavorite(value: string): Promise<void> {
    return this.changeList(() => this.favorites.delete(value));
  }

  async deleteFavoriteByGuid(guid: string, type: FavoriteType): Promise<void> {
    const favorite = await this.favorites.getByGuid(guid, type);
    if (favorite) await this.deleteFavorite(favorite.value);
  }

  private changeList(change: () => Promise<void>): Promise<void> {
    return this.transaction(async () => {
      await change();
      await this.versions.updateKbVersion(this.account.kbGuid, { favoriteVersion: LIST_CHANGED });
    });
  }

  private transaction<T>(action: () => Promise<T>): Promise<T> {
    return this.container.get("common.repository").executeInTransaction("rw", action, "favorites", "kbVersions");
  }
}
