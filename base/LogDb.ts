import { Dexie, type Table } from "dexie";
import type { LogRecord } from "./LogRecord.ts";

const DAY_MS = 24 * 60 * 60 * 1000;

/** The run log that all pages and the sync worker share. Records of one millisecond replace each other. */
export class LogDb {
  private table: Table<LogRecord, number> | undefined;

  async put(records: LogRecord | LogRecord[]): Promise<void> {
    await this.open().bulkPut([records].flat());
  }

  /** Everything but the debug records, oldest first. */
  async get(): Promise<LogRecord[]> {
    return this.open()
      .filter((record) => record.level !== "debug")
      .toArray();
  }

  /** Removes the records that are older than so many days. */
  async delete(days: number): Promise<void> {
    await this.open()
      .where("logged")
      .below(Date.now() - days * DAY_MS)
      .delete();
  }

  private open(): Table<LogRecord, number> {
    if (!this.table) {
      const db = new Dexie("orv-log", { indexedDB, IDBKeyRange });
      db.version(1).stores({ log: "logged, level" });
      this.table = db.table("log");
    }
    return this.table;
  }
}

export const logDb = /* @__PURE__ */ new LogDb();
