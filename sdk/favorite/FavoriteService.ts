import { SharedListService } from "../kb/SharedListService.ts";
import { FavoriteEntity } from "./FavoriteEntity.ts";
import { FavoriteRepository } from "./FavoriteRepository.ts";
import { type FavoriteList, FavoriteServer, type FavoriteVersions } from "./FavoriteServer.ts";
import type { FavoriteType } from "./favoriteValue.ts";

/** The user's favorites. Each change marks the whole list for upload, at the personal knowledge base's cursor. */
export class FavoriteService extends SharedListService<string, FavoriteVersions> {
  protected readonly table = "favorites";
  protected readonly cursors = ["favoriteVersion"] as const;
  private readonly favorites = this.container.get(FavoriteRepository);
  private readonly server = this.container.get(FavoriteServer);

  /** @param kbGuid The personal knowledge base. */
  getFavorites(kbGuid: string, remote = false): Promise<FavoriteEntity[]> {
    return remote ? this.getRemoteFavorites(kbGuid) : this.getLocalFavorites(kbGuid);
  }

  async getLocalFavorites(kbGuid: string): Promise<FavoriteEntity[]> {
    const favorites = await this.favorites.all();
    for (const favorite of favorites) favorite.kbGuid ||= kbGuid;
    return favorites;
  }

  /** Downloads the list, merges it with what was changed here, and gives the stored one. */
  async getRemoteFavorites(kbGuid: string): Promise<FavoriteEntity[]> {
    await this.receive(kbGuid);
    return this.getLocalFavorites(kbGuid);
  }

  uploadFavorites(kbGuid: string): Promise<void> {
    return this.send(kbGuid);
  }

  /** @param kbGuid The target's knowledge base. */
  async createFavorite(kbGuid: string, guid: string, type: FavoriteType): Promise<FavoriteEntity> {
    const favorite = FavoriteEntity.fromParams(kbGuid, guid, type);
    await this.changeList(this.account.kbGuid, () => this.favorites.putDirect(favorite));
    return favorite;
  }

  deleteFavorite(value: string): Promise<void> {
    return this.changeList(this.account.kbGuid, () => this.favorites.delete(value));
  }

  async deleteFavoriteByGuid(guid: string, type: FavoriteType): Promise<void> {
    const favorite = await this.favorites.getByGuid(guid, type);
    if (favorite) await this.deleteFavorite(favorite.value);
  }

  protected async readContent(): Promise<FavoriteList["content"]> {
    return new Map((await this.favorites.all()).map(({ guid, value }) => [guid, value]));
  }

  protected writeContent(kbGuid: string, content: FavoriteList["content"]): Promise<void> {
    return this.favorites.reset(Array.from(content.values(), (value) => FavoriteEntity.fromValue(value, kbGuid)));
  }

  protected download(kbGuid: string): Promise<FavoriteList> {
    return this.server.getFavorites(kbGuid);
  }

  protected upload(kbGuid: string, list: FavoriteList): Promise<FavoriteVersions | undefined> {
    return this.server.uploadFavorites(kbGuid, list);
  }
}
