import { KeyValueServer } from "../kb/KeyValueServer.ts";
import type { ServerList } from "../kb/SharedListService.ts";
import { parseFavoriteValue } from "./favoriteValue.ts";

const KEY = "favorites";

export interface FavoriteVersions {
  favoriteVersion: number;
}

/** The value texts by the guids of their targets. */
export type FavoriteList = ServerList<string, FavoriteVersions>;

/** The server keeps a user's favorites as one text of the personal knowledge base. */
export class FavoriteServer extends KeyValueServer {
  protected readonly useDefaultKbServer = true;

  /** @returns Nothing when another device has written a list since `versions`. */
  async uploadFavorites(kbGuid: string, { content, versions }: FavoriteList): Promise<FavoriteVersions | undefined> {
    const value = [...content.values()].sort().join("*");
    const favoriteVersion = await this.writeValue(kbGuid, KEY, { value, version: versions.favoriteVersion });
    return favoriteVersion === undefined ? undefined : { favoriteVersion };
  }

  async getFavorites(kbGuid: string): Promise<FavoriteList> {
    const { value, version } = await this.readValue(kbGuid, KEY);
    const values = value.split("*").filter(Boolean);
    // Of two values with the same target the first one counts.
    const byTarget = values.reverse().map((each) => [parseFavoriteValue(each, kbGuid).guid, each] as const);
    return { content: new Map(byTarget), versions: { favoriteVersion: version } };
  }
}
