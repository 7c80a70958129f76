import { Dexie } from "dexie";
import type { Container } from "../core/Container.ts";
import { metrics } from "../core/metrics.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { Repository } from "../core/Repository.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import { locationRange } from "../folder/locationRange.ts";
import { DocEntity } from "./DocEntity.ts";

export type DocFilter = Pick<DocEntity, "kbGuid"> & Partial<Pick<DocEntity, "category" | "status" | "title">>;

/** The browser unpacks the rows of one read in one task, during which the page stands still. */
const ROWS_PER_READ = 1000;

/** The range of all compound keys that begin with this guid. */
const allOf = (kbGuid: string) =>
  [
    [kbGuid, Dexie.minKey],
    [kbGuid, Dexie.maxKey],
  ] as const;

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

  /** An empty category selects all notes. */
  query({ category, ...filter }: DocFilter): Promise<DocEntity[]> {
    if (category) return this.table.where({ ...filter, category }).toArray();
    if (filter.status !== undefined || filter.title !== undefined) return this.table.where(filter).toArray();
    return this.readAll(filter.kbGuid);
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

  /** From the index alone: no record is read. */
  async countByCategory(kbGuid: string): Promise<Map<string, number>> {
    const index = () => this.table.where("[kbGuid+category]");
    const keys = await index()
      .between(...allOf(kbGuid))
      .uniqueKeys();
    const categories = (keys as unknown as [kbGuid: string, category: string][]).map(([, category]) => category);
    const counts = await Dexie.Promise.all(categories.map((category) => index().equals([kbGuid, category]).count()));
    return new Map(categories.map((category, position) => [category, counts[position] ?? 0]));
  }

  async bulkDelete(notes: NoteKey[]): Promise<void> {
    await this.table.bulkDelete(notes.map((note) => [note.kbGuid, note.docGuid]));
  }

  /** The primary key reads the rows in one sweep, where an index looks each of them up. */
  private readAll(kbGuid: string): Promise<DocEntity[]> {
    const [first, last] = allOf(kbGuid);
    const read = async () => {
      const docs: DocEntity[] = [];
      let batch: DocEntity[];
      do {
        const previous = docs.at(-1);
        const range = this.table.where(":id").between(previous ? [kbGuid, previous.docGuid] : first, last, false);
        batch = await range.limit(ROWS_PER_READ).toArray();
        docs.push(...batch);
      } while (batch.length === ROWS_PER_READ);
      return docs;
    };
    return this.db.executeInTransaction("r", read, "docs");
  }
}
