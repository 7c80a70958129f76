import { Dexie } from "dexie";
import { compact } from "es-toolkit";
import type { Container } from "../core/Container.ts";
import { metrics } from "../core/metrics.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { allOf, Repository } from "../core/Repository.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import { locationRange } from "../folder/locationRange.ts";
import { DocEntity, splitTags } from "./DocEntity.ts";

type DocFilter = Pick<DocEntity, "kbGuid"> & Partial<Pick<DocEntity, "category" | "status" | "title">>;

/** The table "docs". `put` never changes a note's stored `params`. */
export class DocRepository extends Repository<DocEntity, [kbGuid: string, docGuid: string]> {
  constructor(container: Container) {
    super(container, "docs", DocEntity, () => ({ params: {} }));
    metrics("doc.db", this, "put", "get", "query", "queryTagDocs", "queryMarkersDocs", "update", "delete");
  }

  /** @throws OrvSdkError NotFound when the note is not stored. */
  async ensure(kbGuid: string, docGuid: string): Promise<DocEntity> {
    const doc = await this.get(kbGuid, docGuid);
    if (!doc) throw OrvSdkError.notFound("no local doc");
    return doc;
  }

  /** Reads, changes and stores a note in one transaction, so that no write of another context falls in between. */
  modify({ kbGuid, docGuid }: NoteKey, change: (doc: DocEntity) => void): Promise<DocEntity> {
    return this.transaction(async () => {
      const doc = await this.ensure(kbGuid, docGuid);
      change(doc);
      await this.putDirect(doc);
      return doc;
    });
  }

  /** Like `modify` for several notes, all at once. @returns Those that are stored. */
  modifyMany(notes: NoteKey[], change: (doc: DocEntity) => void): Promise<DocEntity[]> {
    return this.transaction(async () => {
      const docs = compact(await this.getMany(notes.map(({ kbGuid, docGuid }) => [kbGuid, docGuid])));
      for (const doc of docs) change(doc);
      await this.putDirect(docs);
      return docs;
    });
  }

  /** An empty category selects all notes. */
  query({ category, ...filter }: DocFilter): Promise<DocEntity[]> {
    if (category) return this.table.where({ ...filter, category }).toArray();
    if (filter.status !== undefined || filter.title !== undefined) return this.table.where(filter).toArray();
    return this.readAll(filter.kbGuid);
  }

  /** The notes that were modified last, the latest first. */
  queryLatest(kbGuid: string, count: number): Promise<DocEntity[]> {
    return this.table
      .where("[kbGuid+dataModified]")
      .between(...allOf(kbGuid))
      .reverse()
      .limit(count)
      .toArray();
  }

  /** The notes of a folder and of all folders below it. */
  queryFolderTree(kbGuid: string, location: string): Promise<DocEntity[]> {
    return this.table
      .where("[kbGuid+category]")
      .between(...locationRange(kbGuid, location))
      .toArray();
  }

  /** An empty guid selects the notes without tags. */
  async queryTagDocs(kbGuid: string, tagGuid: string): Promise<DocEntity[]> {
    const docs = await this.query({ kbGuid });
    return docs.filter((doc) => (tagGuid ? doc.tagGuids.includes(tagGuid) : !doc.tags));
  }

  /** The notes that carry all of these colour marks. */
  async queryMarkersDocs(kbGuid: string, markers: string[]): Promise<DocEntity[]> {
    const docs = await this.query({ kbGuid });
    return docs.filter((doc) => markers.every((marker) => doc.markers.split("*").includes(marker)));
  }

  count(kbGuid: string): Promise<number> {
    return this.table.where({ kbGuid }).count();
  }

  async countByCategory(kbGuid: string): Promise<Map<string, number>> {
    return tally(await this.indexedValues(kbGuid, "category"));
  }

  /** By tag guid. */
  async countByTag(kbGuid: string): Promise<Map<string, number>> {
    return tally((await this.indexedValues(kbGuid, "tags")).flatMap((tags) => [...new Set(splitTags(tags))]));
  }

  /** The field's value of every note that has one. Each edit asks for the counts, so no record is read for them. */
  private async indexedValues(kbGuid: string, field: "category" | "tags"): Promise<string[]> {
    const range = this.table.where(`[kbGuid+${field}]`).between([kbGuid, ""], [kbGuid, Dexie.maxKey], false);
    return ((await range.keys()) as unknown as [kbGuid: string, value: string][]).map(([, value]) => value);
  }

  async bulkDelete(notes: NoteKey[]): Promise<void> {
    await this.table.bulkDelete(notes.map((note) => [note.kbGuid, note.docGuid]));
  }
}

function tally(values: string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  return counts;
}
