import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { SettingsEntity } from "./SettingsEntity.ts";

/** The settings of a user or, in the account list's container, of the installation. */
export class SettingsRepository extends Repository<SettingsEntity, [key: string]> {
  constructor(container: Container) {
    super(container, "settings2", SettingsEntity);
  }

  /** Without a category, every row. */
  query(category: string): Promise<SettingsEntity[]> {
    return category ? this.table.where({ category }).toArray() : this.all();
  }
}
