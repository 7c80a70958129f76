import type { ChangeClock } from "./ChangeClock.ts";
import type { Database } from "./Database.ts";

/** Texts that clients keep on the server under a key: folder lists, favorites, copies of team certificates. */
export class KeyValues {
  constructor(
    private readonly db: Database,
    private readonly clock: ChangeClock,
  ) {}

  /** An entry that was never written has the empty text and version 0. */
  get(ownerGuid: string, key: string): { key: string; value: string; version: number } {
    const sql = "SELECT key, value, version FROM keyValues WHERE ownerGuid = ? AND key = ?";
    return this.db.get(sql, ownerGuid, key) ?? { key, value: "", version: 0 };
  }

  /** @returns the entry's new version. */
  set(ownerGuid: string, key: string, value: string): number {
    return this.db.transaction(() => {
      const version = this.clock.next(this.get(ownerGuid, key).version);
      this.db.upsert("keyValues", { ownerGuid, key, value, version });
      return version;
    });
  }

  versions(ownerGuid: string): { key: string; version: number }[] {
    return this.db.all("SELECT key, version FROM keyValues WHERE ownerGuid = ?", ownerGuid);
  }

  clear(ownerGuid: string): void {
    this.db.run("DELETE FROM keyValues WHERE ownerGuid = ?", ownerGuid);
  }
}
