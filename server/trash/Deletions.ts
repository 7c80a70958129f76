import type { VersionPage } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";

export interface Deletion {
  kbGuid: string;
  deletedGuid: string;
  type: "document" | "attachment" | "tag";
  /** The note of an attachment. */
  docGuid: string | null;
  /** The folder with which it was deleted, or "". */
  folder: string;
  operatorGuid: string;
  clientType: string;
  /** By the deleting device's clock. It tells which attachments went together with their note. */
  clientTime: number;
  /** By our clock. */
  created: number;
  version: number;
}

type NewDeletion = Pick<Deletion, "kbGuid" | "deletedGuid" | "type"> &
  Partial<Pick<Deletion, "docGuid" | "folder" | "clientType" | "clientTime">>;

/** The log from which clients learn what to drop. An entry goes only when its object comes back. */
export class Deletions {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
  ) {}

  find(kbGuid: string, deletedGuid: string, type: Deletion["type"]): Deletion | undefined {
    return this.db.get(
      "SELECT * FROM deletions WHERE kbGuid = ? AND deletedGuid = ? AND type = ?",
      kbGuid,
      deletedGuid,
      type,
    );
  }

  byVersion(kbGuid: string, { version, count }: VersionPage): Deletion[] {
    const sql = "SELECT * FROM deletions WHERE kbGuid = ? AND version > ? ORDER BY version LIMIT ?";
    return this.db.all(sql, kbGuid, version, count);
  }

  /** The deletions whose objects can still come back, newest first. An attachment needs its note for that. */
  recoverable(kbGuid: string, type: "document" | "attachment"): Deletion[] {
    const join =
      type === "document"
        ? "notes ON notes.kbGuid = d.kbGuid AND notes.docGuid = deletedGuid"
        : `attachments AS a ON a.kbGuid = d.kbGuid AND attGuid = deletedGuid
           JOIN notes ON notes.id = noteId AND NOT notes.trashed`;
    const sql = `SELECT d.* FROM deletions AS d JOIN ${join} WHERE d.kbGuid = ? AND type = ? ORDER BY d.version DESC`;
    return this.db.all(sql, kbGuid, type);
  }

  log({ userGuid }: { userGuid: string }, deletion: NewDeletion): void {
    const { kbGuid, deletedGuid, type, docGuid = null, folder = "" } = deletion;
    const { clientType = "", clientTime = Date.now() } = deletion;
    this.db.transaction(() => {
      const stamp = { operatorGuid: userGuid, created: Date.now(), version: this.nextVersion(kbGuid) };
      this.db.upsert("deletions", { kbGuid, deletedGuid, type, docGuid, folder, clientType, clientTime, ...stamp });
    });
  }

  /** Makes clients fetch the entry again. */
  announce(kbGuid: string, deletedGuid: string, type: Deletion["type"]): void {
    const sql = "UPDATE deletions SET version = ? WHERE kbGuid = ? AND deletedGuid = ? AND type = ?";
    this.db.run(sql, this.nextVersion(kbGuid), kbGuid, deletedGuid, type);
  }

  forget(kbGuid: string, deletedGuid: string, type: Deletion["type"]): void {
    this.db.run("DELETE FROM deletions WHERE kbGuid = ? AND deletedGuid = ? AND type = ?", kbGuid, deletedGuid, type);
  }

  private nextVersion(kbGuid: string): number {
    return this.kbs.nextVersion(kbGuid, "deletedVersion");
  }
}
