import type { VersionPage } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";

interface NoteKey {
  kbGuid: string;
  docGuid: string;
}

interface Param extends NoteKey {
  name: string;
  value: string;
  version: number;
}

/** Named values of notes, such as "pinned" and "public". They synchronise apart from the records. */
export class Params {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
  ) {}

  value({ kbGuid, docGuid }: NoteKey, name: string): string | undefined {
    const sql = "SELECT value FROM params WHERE kbGuid = ? AND docGuid = ? AND name = ?";
    return this.db.get<Param>(sql, kbGuid, docGuid, name)?.value;
  }

  byVersion(kbGuid: string, { version, count }: VersionPage): Param[] {
    return this.db.all(
      "SELECT * FROM params WHERE kbGuid = ? AND version > ? ORDER BY version LIMIT ?",
      kbGuid,
      version,
      count,
    );
  }

  set({ kbGuid, docGuid }: NoteKey, name: string, value: string): void {
    this.db.transaction(() => {
      this.db.upsert("params", { kbGuid, docGuid, name, value, version: this.kbs.nextVersion(kbGuid, "paramVersion") });
    });
  }

  /** Makes clients fetch the note's values again: they dropped them together with the note. */
  announce(note: NoteKey): void {
    const sql = "SELECT * FROM params WHERE kbGuid = ? AND docGuid = ?";
    for (const { name, value } of this.db.all<Param>(sql, note.kbGuid, note.docGuid)) this.set(note, name, value);
  }
}
