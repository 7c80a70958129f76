import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { DeletedEntity } from "./DeletedEntity.ts";

/** The table "deleted": the deletions that the server doesn't know of yet. */
export class DeletedRepository extends Repository<DeletedEntity, [kbGuid: string, deletedGuid: string]> {
  constructor(container: Container) {
    super(container, "deleted", DeletedEntity);
  }

  query(kbGuid: string, limit: number): Promise<DeletedEntity[]> {
    return this.table.where({ kbGuid }).limit(limit).toArray();
  }
}
