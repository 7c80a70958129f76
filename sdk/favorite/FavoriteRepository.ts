import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { FavoriteEntity } from "./FavoriteEntity.ts";
import type { FavoriteType } from "./favoriteValue.ts";

/** The table "favorites". It holds at most one favorite of a target. */
export class FavoriteRepository extends Repository<FavoriteEntity, [value: string]> {
  constructor(container: Container) {
    super(container, "favorites", FavoriteEntity);
  }

  getByGuid(guid: string, type: FavoriteType): Promise<FavoriteEntity | undefined> {
    return this.table.get({ guid, type });
  }

  reset(favorites: FavoriteEntity[]): Promise<void> {
    return this.replaceRows(this.table.toCollection(), favorites);
  }
}
