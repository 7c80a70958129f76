import { z } from "zod";
import { lineField, timeField, type VersionPage } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import type { Deletions } from "../trash/Deletions.ts";
import { markField } from "./noteFields.ts";
import type { Note, Notes } from "./Notes.ts";

export const attachmentFields = z.object({
  name: lineField,
  dataSize: z.number().nonnegative(),
  created: timeField,
  dataModified: timeField,
  infoModified: timeField,
  dataMd5: markField,
  infoMd5: markField,
});

export type AttachmentFields = z.output<typeof attachmentFields> & {
  /** The marks of the files in whose place this one has come, the newest last. Its sender knew them. */
  replaced?: string[];
};

export interface Attachment {
  noteId: number;
  kbGuid: string;
  docGuid: string;
  attGuid: string;
  version: number;
  fields: AttachmentFields;
  /** Of the stored package. */
  hash: string;
  trashed: number;
}

export function attachmentRecord({ kbGuid, docGuid, attGuid, version, fields }: Attachment): object {
  const { replaced: _, ...record } = fields;
  return { ...record, kbGuid, docGuid, attGuid, version };
}

/** Files attached to notes. One is known here only together with its whole package. Callers check rights. */
export class Attachments {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly notes: Notes,
    private readonly deletions: Deletions,
  ) {}

  /** Also finds an attachment in the trash. */
  find(kbGuid: string, attGuid: string): Attachment | undefined {
    return this.select("a.kbGuid = ? AND attGuid = ?", kbGuid, attGuid)[0];
  }

  /** With those in the trash. */
  of(note: Note): Attachment[] {
    return this.select("noteId = ? ORDER BY a.rowid", note.id);
  }

  byVersion(kbGuid: string, { version, count }: VersionPage): Attachment[] {
    return this.select(
      "a.kbGuid = ? AND a.version > ? AND NOT a.trashed ORDER BY a.version LIMIT ?",
      kbGuid,
      version,
      count,
    );
  }

  /** Stores the attachment under the next version, and takes it out of the trash if it was there. */
  save(note: Note, attGuid: string, fields: AttachmentFields, hash: string): number {
    const { kbGuid } = note;
    return this.db.transaction(() => {
      const wasListed = this.find(kbGuid, attGuid)?.trashed === 0;
      const version = this.kbs.nextVersion(kbGuid, "attVersion");
      const row = { noteId: note.id, kbGuid, attGuid, version, fields: JSON.stringify(fields), hash, trashed: 0 };
      this.db.upsert("attachments", row);
      this.deletions.forget(kbGuid, attGuid, "attachment");
      if (!wasListed) this.notes.announce(note); // Its record counts the attachments.
      return version;
    });
  }

  moveToTrash({ noteId, kbGuid, attGuid }: Attachment): void {
    this.db.run("UPDATE attachments SET trashed = 1 WHERE kbGuid = ? AND attGuid = ?", kbGuid, attGuid);
    this.notes.announce({ id: noteId, kbGuid });
  }

  remove({ kbGuid, attGuid }: Attachment): void {
    this.db.run("DELETE FROM attachments WHERE kbGuid = ? AND attGuid = ?", kbGuid, attGuid);
  }

  private select(condition: string, ...params: (string | number)[]): Attachment[] {
    const sql = `SELECT a.*, docGuid FROM attachments AS a JOIN notes ON id = noteId WHERE ${condition}`;
    const rows = this.db.all<Omit<Attachment, "fields"> & { fields: string }>(sql, ...params);
    return rows.map((row) => ({ ...row, fields: JSON.parse(row.fields) as AttachmentFields }));
  }
}
