import { uniqBy } from "es-toolkit";
import { KeyValueServer } from "../kb/KeyValueServer.ts";
import { FavoriteEntity } from "./FavoriteEntity.ts";

const KEY = "favorites";

export function joinFavorites(favorites: FavoriteEntity[]): string {
  return favorites.map((favorite) => favorite.value).join("*");
}

/** The server keeps a user's favorites as one text of the personal knowledge base. */
export class FavoriteServer extends KeyValueServer {
  protected readonly useDefaultKbServer = true;

  /** @returns The list's new version. */
  uploadFavorites(kbGuid: string, favorites: FavoriteEntity[]): Promise<number> {
    return this.writeValue(kbGuid, KEY, joinFavorites(favorites));
  }

  async getFavorites(kbGuid: string): Promise<FavoriteEntity[]> {
    const values = (await this.readValue(kbGuid, KEY)).split("*").filter(Boolean);
    return uniqBy(
      values.map((value) => FavoriteEntity.fromValue(value, kbGuid)),
      (favorite) => favorite.guid,
    );
  }
}
