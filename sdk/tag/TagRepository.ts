/*
 * Keeps the tags of all knowledge bases in one table, keyed by the pair of `kbGuid` and `tagGuid`.
 * TagService mostly reads rows here, changes them in memory and writes them back inside one
 * transaction.
 */
import type { Container } from "../core/Container.ts";
import { metrics } from "../core/metrics.ts";
import { Repository } from "../core/Repository.ts";
import { TagEntity } from "./TagEntity.ts";

type TagFilter = Pick<TagEntity, "kbGuid"> & Partial<Pick<TagEntity, "parentGuid" | "status">>;

/** The table "tags". `put` and `reset` keep the stored note counts. */
export class TagRepository extends Repository<TagEntity, [kbGuid: string, tagGuid: string]> {
  constructor(container: Container) {
    super(container, "tags", TagEntity, () => ({ noteCount: 0 }));
    metrics("tag.db", this, "put", "putDirect", "get", "query", "update", "delete", "reset");
  }

  /**
   * With `kbGuid` alone all rows of the knowledge base are read; once a parent or a status is
   * given, every field of the filter has to match.
   */
  query(filter: TagFilter): Promise<TagEntity[]> {
    return filter.parentGuid === undefined && filter.status === undefined
      ? this.readAll(filter.kbGuid)
      : this.table.where(filter).toArray();
  }

  /** The stored row of each of these tags. */
  getStored(tags: Pick<TagEntity, "kbGuid" | "tagGuid">[]): Promise<(TagEntity | undefined)[]> {
    // Callers pair the result with `tags` by index, so a missing row must stay in its place as
    // undefined.
    return this.getMany(tags.map(({ kbGuid, tagGuid }) => [kbGuid, tagGuid]));
  }

  async bulkDelete(tags: TagEntity[]): Promise<void> {
    await this.table.bulkDelete(tags.map(({ kbGuid, tagGuid }) => [kbGuid, tagGuid]));
  }

  reset(kbGuid: string, tags: TagEntity[]): Promise<void> {
    return this.replaceRows(this.table.where({ kbGuid }), tags);
  }
}
