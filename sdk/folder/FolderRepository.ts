import type { Container } from "../core/Container.ts";
import { metrics } from "../core/metrics.ts";
import { Repository } from "../core/Repository.ts";
import { FolderEntity } from "./FolderEntity.ts";
import { locationRange } from "./locationRange.ts";

/** The table "folders". `put` and `reset` keep what the counts have stored. */
export class FolderRepository extends Repository<FolderEntity, [kbGuid: string, location: string]> {
  constructor(container: Container) {
    super(container, "folders", FolderEntity, () => ({ noteCount: 0, madeFor: undefined }));
    metrics("folder.db", this, "put", "putDirect", "get", "query", "update", "delete", "reset");
  }

  /** The children of a folder, or all folders; in the order of their locations. */
  query(kbGuid: string, parentLocation?: string): Promise<FolderEntity[]> {
    return parentLocation ? this.table.where({ kbGuid, parentLocation }).toArray() : this.readAll(kbGuid);
  }

  /** A folder and all folders below it. */
  queryTree(kbGuid: string, location: string): Promise<FolderEntity[]> {
    return this.tree(kbGuid, location).toArray();
  }

  async deleteTree(kbGuid: string, location: string): Promise<void> {
    await this.tree(kbGuid, location).delete();
  }

  reset(kbGuid: string, folders: FolderEntity[]): Promise<void> {
    return this.replaceRows(this.table.where({ kbGuid }), folders);
  }

  private tree(kbGuid: string, location: string) {
    return this.table.where("[kbGuid+location]").between(...locationRange(kbGuid, location));
  }
}
