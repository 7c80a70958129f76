import type { Container } from "../core/Container.ts";
import type { Database } from "../core/Database.ts";
import { metrics } from "../core/metrics.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { Bytes } from "../core/OrvTools.ts";
import type { TableName } from "../core/schema.ts";
import { toDataEntity, type DataEntity, type DataRow, type NewData, type NoteKey } from "./DataEntity.ts";
import { DataRows, keyOf, type DataFilter } from "./DataRows.ts";
import { ResourceCache } from "./ResourceCache.ts";

/** Deletes rows that were read inside the running transaction. Their bytes follow once it has committed. */
export type DropData = (rows: DataRow[]) => Promise<void>;

/** An object whose bytes have not been read into memory. */
export interface StoredData extends DataRow {
  data: Blob;
}

/**
 * The data objects of notes: a row in the table and bytes in the response cache. Bytes are written before the row that
 * names them, and removed after it; a row whose bytes the browser has evicted reads as absent.
 */
export class DataRepository {
  readonly rows: DataRows;
  private readonly cache: ResourceCache;
  private readonly db: Database;

  constructor(private readonly container: Container) {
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
   * Stores objects, drops others and changes the records that describe them. All of it happens or, when anything
   * fails, nothing. Must not be called inside another transaction, because it waits for the cache.
   *
   * @param tables What the action uses besides "data". It must await only the database.
   */
  async change<T>(tables: TableName[], action: (drop: DropData) => Promise<T>, objects: NewData[] = []): Promise<T> {
    const written = objects.map(({ data, ...row }): DataRow => ({ ...row, bytes: this.cache.newKey(row) }));
    const replaced: DataRow[] = [];
    const drop: DropData = (rows) => {
      for (const row of rows) replaced.push(row);
      return this.rows.bulkDelete(rows);
    };
    const transact = async () => {
      for (const row of await this.rows.getMany(written.map(keyOf))) if (row) replaced.push(row);
      await this.rows.putDirect(written);
      return action(drop);
    };

    let unnamed = written;
    try {
      for (const [index, { bytes = "" }] of written.entries()) await this.cache.put(bytes, objects[index] as NewData);
      const result = await this.db.executeInTransaction("rw", transact, "data", ...tables);
      unnamed = replaced;
      return result;
    } finally {
      await this.removeBytes(unnamed);
    }
  }

  /** Removes the bytes that a page or a worker which was ended in the middle of a change has left behind. */
  async removeOrphans(): Promise<void> {
    // In this order, since a change may end meanwhile.
    const keys = await this.cache.settledKeys();
    const named = new Set((await this.rows.all()).map((row) => row.bytes));
    await this.cache.bulkDel(keys.filter((key) => !named.has(key)));
  }

  private async removeBytes(rows: DataRow[]): Promise<void> {
    try {
      await this.cache.bulkDel(rows.flatMap(({ bytes }) => bytes ?? []));
      const shared = rows.filter(({ bytes }) => !bytes);
      if (shared.length > 0 && !(await this.isSharedDevice()))
        for (const row of shared) await this.cache.delShared(row);
    } catch (error) {
      // What the change came to is settled by now, and the next start of the worker removes the rest.
      this.container.get("common.logger").error("failed to remove bytes", { class: "DataRepository", err: error });
    }
  }

  private async attachBytes(stored: DataRow): Promise<StoredData | undefined> {
    let row: DataRow & { data?: Bytes | ArrayBuffer } = stored;
    for (;;) {
      const { data: inline, ...plain } = row;
      // Rows that were moved over from an older database still hold their bytes; these go to the cache on first use.
      if (inline?.byteLength) await this.put({ ...plain, data: new Uint8Array(inline) });
      else {
        const data = row.bytes ? await this.cache.get(row.bytes) : await this.readShared(row);
        if (data) return { ...plain, data };
      }
      const latest = await this.rows.get(...keyOf(row));
      if (!latest || latest.bytes === row.bytes) return undefined;
      // It was written anew since its row was read.
      row = latest;
    }
  }

  /**
   * Earlier releases kept one copy of a note for all users of a device. Where there are several, it may be another
   * one's, so that only a change which was never sent, and is nowhere else, is still taken from it.
   */
  private async readShared(row: DataRow): Promise<Blob | undefined> {
    if ((await this.isSharedDevice()) && !(await this.isUnsent(row))) return undefined;
    return this.cache.getShared(row);
  }

  private async isSharedDevice(): Promise<boolean> {
    return (await this.container.context.getAccountService().getAccounts()).length > 1;
  }

  private async isUnsent({ kbGuid, docGuid, dataId, dataType, status }: DataRow): Promise<boolean> {
    const table = (name: TableName) => this.db.connection.table<{ status: string }>(name);
    const record = await (dataType === "attachment"
      ? table("attachments").get([kbGuid, docGuid, dataId])
      : table("docs").get([kbGuid, docGuid]));
    return [status, record?.status].includes("localDataModified");
  }
}
