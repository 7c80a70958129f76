import { Dexie, type Collection, type IndexableType, type Table, type UpdateSpec } from "dexie";
import { readDistinctKeys } from "../../base/index.ts";
import type { Container } from "./Container.ts";
import type { Database } from "./Database.ts";
import type { TableName } from "./schema.ts";

type KeyParts = (string | number)[];

/** The browser unpacks the rows of one read in one task, during which the page stands still. */
const ROWS_PER_READ = 1000;

/** The range of all compound keys that begin with this guid. */
export const allOf = (kbGuid: string) =>
  [
    [kbGuid, Dexie.minKey],
    [kbGuid, Dexie.maxKey],
  ] as const;

/** One table, whose rows are read as instances of its entity. Keys are given in the order of the primary key. */
export abstract class Repository<Row extends object, Key extends KeyParts> {
  protected readonly db: Database;
  protected readonly table: Table<Row, IndexableType>;

  /** @param localOnly The fields that only this device knows, with the values that a new row starts with. */
  constructor(
    container: Container,
    private readonly tableName: TableName,
    entityClass: abstract new () => Row,
    private readonly localOnly?: () => Partial<Row>,
  ) {
    this.db = container.get("common.repository");
    this.table = this.db.connection.table(tableName);
    readAs(this.table, entityClass);
  }

  /** Stores the records, after replacing their local-only values by those of the stored rows. */
  async put(records: Row | Row[]): Promise<void> {
    const list = Array.isArray(records) ? records : [records];
    if (list.length === 0) return;
    await this.transaction(async () => {
      await this.copyLocalOnly(list);
      await this.table.bulkPut(list);
    });
  }

  /** Stores the records as they are, local-only values included. */
  async putDirect(records: Row | Row[]): Promise<void> {
    await this.table.bulkPut(Array.isArray(records) ? records : [records]);
  }

  get(...key: Key): Promise<Row | undefined> {
    return this.table.get(primaryKey(key));
  }

  /** One bulk read; the answer has a place for every key. */
  getMany(keys: Key[]): Promise<(Row | undefined)[]> {
    return this.table.bulkGet(keys.map(primaryKey));
  }

  all(): Promise<Row[]> {
    return this.table.toArray();
  }

  /** The knowledge bases that have rows, of a table with an index by their guid. */
  kbGuids(): Promise<string[]> {
    return readDistinctKeys(this.table, "kbGuid");
  }

  /** Changes the named fields. A missing row stays missing. */
  async update(...args: [...key: Key, changes: Partial<Row>]): Promise<void> {
    await this.table.update(primaryKey(args.slice(0, -1) as KeyParts), args.at(-1) as UpdateSpec<Row>);
  }

  async delete(...key: Key): Promise<void> {
    await this.table.delete(primaryKey(key));
  }

  /** Runs the action in a read-write transaction over this table, or in the transaction that is already open. */
  transaction<T>(action: () => Promise<T>): Promise<T> {
    return this.db.executeInTransaction("rw", action, this.tableName);
  }

  /**
   * All rows of a knowledge base, in a table whose primary key begins with its guid. That key reads them in one sweep,
   * where an index looks each of them up.
   */
  protected readAll(kbGuid: string): Promise<Row[]> {
    const [first, last] = allOf(kbGuid);
    const { keyPath = "" } = this.table.schema.primKey;
    const read = async () => {
      const rows: Row[] = [];
      let batch: Row[];
      do {
        const previous = rows.at(-1);
        const after: unknown = previous ? Dexie.getByKeyPath(previous, keyPath) : first;
        batch = await this.table.where(":id").between(after, last, false).limit(ROWS_PER_READ).toArray();
        rows.push(...batch);
      } while (batch.length === ROWS_PER_READ);
      return rows;
    };
    return this.db.executeInTransaction("r", read, this.tableName);
  }

  /** Replaces the old rows by the list, keeping local-only values. A reader sees all old rows or all new ones. */
  protected replaceRows(oldRows: Collection<Row, IndexableType>, list: Row[]): Promise<void> {
    return this.transaction(async () => {
      await this.copyLocalOnly(list);
      await oldRows.delete();
      await this.table.bulkPut(list);
    });
  }

  private copyLocalOnly(list: Row[]): Promise<void> {
    const { localOnly } = this;
    const { keyPath } = this.table.schema.primKey;
    // Dexie's own promise, because a chain of native ones without a request in it loses the transaction.
    if (!localOnly || !keyPath) return Dexie.Promise.resolve();
    return this.table.bulkGet(list.map((record) => Dexie.getByKeyPath(record, keyPath))).then((stored) => {
      for (const [index, record] of list.entries()) {
        const values = localOnly();
        for (const name in values) values[name] = stored[index]?.[name] ?? values[name];
        Object.assign(record, values);
      }
    });
  }
}

function primaryKey(parts: KeyParts): IndexableType {
  const [only] = parts;
  return parts.length === 1 && only !== undefined ? only : parts;
}

/** A row that was just read is nobody else's, so it becomes the entity itself. Dexie's `mapToClass` would copy it. */
function readAs<Row extends object>(table: Table<Row, IndexableType>, entityClass: abstract new () => Row): void {
  if (table.schema.mappedClass) return;
  table.schema.mappedClass = entityClass;
  table.hook("reading", (row) => row && Object.setPrototypeOf(row, entityClass.prototype));
}
