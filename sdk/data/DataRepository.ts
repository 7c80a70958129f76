import { groupBy } from "es-toolkit";
import type { Container } from "../core/Container.ts";
import type { Database } from "../core/Database.ts";
import { metrics } from "../core/metrics.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { Bytes } from "../core/OrvTools.ts";
import type { TableName } from "../core/schema.ts";
import { toDataEntity, type DataEntity, type DataRow, type NewData, type NoteKey } from "./DataEntity.ts";
import { DataRows, keyOf, type DataFilter } from "./DataRows.ts";
import { ResourceCache } from "./ResourceCache.ts";
import { withNoteLock } from "./withNoteLock.ts";

/** Deletes rows inside the running transaction. Their bytes follow once it has committed. */
export type DropData = (rows: DataRow[]) => Promise<void>;

/** An object whose bytes have not been read into memory. */
export interface StoredData extends DataRow {
  data: Blob;
}

/**
 * The data objects of notes: a row in the table and bytes in the response cache. Bytes are written before their row
 * and removed after it; a row whose bytes the browser has evicted reads as absent.
 */
export class DataRepository {
  readonly rows: DataRows;
  private readonly cache: ResourceCache;
  private readonly db: Database;

  constructor(container: Container) {
    this.rows = container.get(DataRows);
    this.cache = container.get(ResourceCache);
    this.db = container.get("common.repository");
    metrics("data.db", this, "getData");
  }

  async open({ kbGuid, docGuid }: NoteKey, dataId: string): Promise<StoredData | undefined> {
    const row = await this.rows.get(kbGuid, docGuid, dataId);
    return row && this.attachBytes(row);
  }

  /** @throws OrvSdkError NotFound, with the object's id as message. */
  async ensure(note: NoteKey, dataId: string): Promise<StoredData> {
    const object = await this.open(note, dataId);
    if (!object) throw OrvSdkError.notFound(dataId);
    return object;
  }

  async bulkOpen(filter: DataFilter): Promise<StoredData[]> {
    const objects = await Promise.all((await this.rows.query(filter)).map((row) => this.attachBytes(row)));
    return objects.filter((object) => object !== undefined);
  }

  openResources({ kbGuid, docGuid }: NoteKey): Promise<StoredData[]> {
    return this.bulkOpen({ kbGuid, docGuid, dataType: "resource" });
  }

  async getData(kbGuid: string, docGuid: string, dataId: string): Promise<DataEntity | undefined> {
    const object = await this.open({ kbGuid, docGuid }, dataId);
    return object && toDataEntity(object);
  }

  put(object: NewData): Promise<void> {
    return this.change([], () => Promise.resolve(), [object]);
  }

  bulkDel(filter: DataFilter): Promise<void> {
    return this.change([], async (drop) => drop(await this.rows.query(filter)));
  }

  /**
   * Stores objects, drops others and changes the records that describe them, all in one transaction.
   * Must not be called inside another transaction, because it waits for the cache.
   *
   * @param tables What the action uses besides "data". It must await only the database.
   * @param objects Objects of one note. Their bytes replace older ones even when the action fails, so whatever may
   * refuse the change is checked before, under the note's "body" lock.
   */
  async change<T>(tables: TableName[], action: (drop: DropData) => Promise<T>, objects: NewData[] = []): Promise<T> {
    const dropped: DataRow[] = [];
    const drop: DropData = (rows) => {
      for (const row of rows) dropped.push(row);
      return this.rows.bulkDelete(rows);
    };
    const transact = async () => {
      if (objects.length > 0) await this.rows.putDirect(objects.map(({ data, ...row }) => row));
      return action(drop);
    };
    const commit = async () => {
      await this.cache.bulkPut(objects);
      return this.db.executeInTransaction("rw", transact, "data", ...tables);
    };

    try {
      const [first] = objects;
      return await (first ? withNoteLock("bytes", first.docGuid, commit) : commit());
    } catch (error) {
      for (const object of objects) dropped.push(object);
      throw error;
    } finally {
      await this.removeBytes(dropped);
    }
  }

  /** Spares the bytes of a row that is there after all: rolled back, or written anew by another context. */
  private async removeBytes(rows: DataRow[]): Promise<void> {
    for (const [docGuid, noteRows] of Object.entries(groupBy(rows, (row) => row.docGuid))) {
      await withNoteLock("bytes", docGuid, async () => {
        const stored = await this.rows.getMany(noteRows.map(keyOf));
        await this.cache.bulkDel(noteRows.filter((_, index) => !stored[index]));
      });
    }
  }

  /** Rows that were moved over from an older database still hold their bytes; these go to the cache on first use. */
  private async attachBytes(stored: DataRow & { data?: Bytes | ArrayBuffer }): Promise<StoredData | undefined> {
    const { data: inline, ...row } = stored;
    if (inline?.byteLength) await this.put({ ...row, data: new Uint8Array(inline) });
    const data = await this.cache.get(row);
    return data && { ...row, data };
  }
}
