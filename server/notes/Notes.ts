import { setImmediate as nextTurn } from "node:timers/promises";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { VersionPage } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import type { Documents } from "./Documents.ts";
import { type NoteFields, noteFields } from "./noteFields.ts";
import type { NoteTexts } from "./NoteTexts.ts";

const SELECT = `SELECT notes.*, userId AS owner,
  (SELECT count(*) FROM attachments WHERE noteId = notes.id AND NOT attachments.trashed) AS attachmentCount
  FROM notes JOIN users ON userGuid = ownerGuid`;

const REMOVED_AT_ONCE = 50;

export interface Note {
  id: number;
  kbGuid: string;
  docGuid: string;
  ownerGuid: string;
  /** The creator's sign-in id. */
  owner: string;
  version: number;
  fields: NoteFields;
  abstractText: string;
  attachmentCount: number;
  trashed: number;
  coverImage: number;
  coverHash: string | null;
}

export interface NoteQuery {
  /** Empty for any. */
  category: string;
  tagGuid: string;
  orderBy: "title" | "created" | "dataModified";
  ascending: boolean;
  start: number;
  count: number;
}

type CoEditedNote = Pick<NoteFields, "title"> & Partial<NoteFields> & { docGuid: string };

/** The note as clients read it. It never has a `status`: that is each client's own. */
export function noteRecord(note: Note): object {
  const { kbGuid, docGuid, owner, version, abstractText, attachmentCount, coverImage } = note;
  return { ...note.fields, kbGuid, docGuid, owner, version, abstractText, attachmentCount, coverImage };
}

/** The records of notes. Callers check rights. */
export class Notes {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly documents: Documents,
    private readonly texts: NoteTexts,
  ) {}

  /** Also finds a note in the trash. */
  find(kbGuid: string, docGuid: string): Note | undefined {
    return this.select("notes.kbGuid = ? AND docGuid = ?", kbGuid, docGuid)[0];
  }

  byId(id: number): Note {
    const [note] = this.select("id = ?", id);
    if (!note) throw ApiError.missing("The note");
    return note;
  }

  byVersion(kbGuid: string, { version, count }: VersionPage): Note[] {
    return this.select(
      "notes.kbGuid = ? AND version > ? AND NOT trashed ORDER BY version LIMIT ?",
      kbGuid,
      version,
      count,
    );
  }

  query(kbGuid: string, { category, tagGuid, orderBy, ascending, start, count }: NoteQuery): Note[] {
    const condition = `notes.kbGuid = ? AND NOT trashed AND ? IN ('', fields ->> 'category') AND instr(fields ->> 'tags', ?)
      ORDER BY fields ->> ? ${ascending ? "ASC" : "DESC"}, id LIMIT ? OFFSET ?`;
    return this.select(condition, kbGuid, category, tagGuid, orderBy, count, start);
  }

  /**
   * Stores the record under the next version. The user becomes the owner of a new note.
   * @param storeBody runs before the note's text is read, for a body that comes with the record.
   */
  save(user: User, kbGuid: string, docGuid: string, fields: NoteFields, storeBody?: (noteId: number) => void): Note {
    return this.db.transaction(() => {
      const version = this.kbs.nextVersion(kbGuid, "docVersion");
      const row = { kbGuid, docGuid, ownerGuid: user.userGuid, version, fields: JSON.stringify(fields) };
      this.db.insert("notes", row, "ON CONFLICT DO UPDATE SET version = excluded.version, fields = excluded.fields");
      const id = this.db.number("SELECT id AS n FROM notes WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
      storeBody?.(id);
      this.texts.read({ id, kbGuid, docGuid, fields }, false);
      return this.byId(id);
    });
  }

  /** For a document that the server itself has written. */
  createCoEdited(user: User, kbGuid: string, { docGuid, ...given }: CoEditedNote): Note {
    const fields = noteFields.parse({ ...given, type: "collaboration", protected: 0 });
    return this.save(user, kbGuid, docGuid, fields);
  }

  /** Makes clients fetch the record again. @returns its new version. */
  announce({ id, kbGuid }: Pick<Note, "id" | "kbGuid">): number {
    return this.db.transaction(() => {
      const version = this.kbs.nextVersion(kbGuid, "docVersion");
      this.db.run("UPDATE notes SET version = ? WHERE id = ?", version, id);
      return version;
    });
  }

  /** A record names its owner by their sign-in id, and by that an author's device knows what they may edit. */
  announceOwnedBy({ userGuid }: User, kbGuid: string): void {
    const sql = "SELECT id, kbGuid FROM notes WHERE kbGuid = ? AND ownerGuid = ? AND NOT trashed";
    for (const note of this.db.all<Pick<Note, "id" | "kbGuid">>(sql, kbGuid, userGuid)) this.announce(note);
  }

  /** @returns the cover's version, which is 0 for no cover and otherwise never repeats. */
  setCover(note: Note, hash: string | null): number {
    return this.db.transaction(() => {
      const version = this.announce(note);
      const coverImage = hash ? version : 0;
      this.db.run("UPDATE notes SET coverImage = ?, coverHash = ? WHERE id = ?", coverImage, hash, note.id);
      return coverImage;
    });
  }

  setTrashed(note: Note, trashed: boolean): void {
    this.db.run("UPDATE notes SET trashed = ? WHERE id = ?", Number(trashed), note.id);
  }

  /** Deletes the note for good, with all that belongs to it. */
  remove({ id, kbGuid, docGuid }: Note): void {
    this.db.run("DELETE FROM notes WHERE id = ?", id);
    this.db.run("DELETE FROM params WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
    this.documents.remove(kbGuid, docGuid);
  }

  /** Before a knowledge base is deleted. Others are answered in between; what a stop leaves can be deleted again. */
  async removeAllOf(kbGuid: string): Promise<void> {
    for (;;) {
      const batch = this.select("notes.kbGuid = ? LIMIT ?", kbGuid, REMOVED_AT_ONCE);
      if (batch.length === 0) return;
      this.db.transaction(() => batch.forEach((note) => this.remove(note)));
      await nextTurn();
    }
  }

  /** For those that have come meanwhile, and for templates. */
  removeDocumentsOf(kbGuid: string): void {
    const sql = "SELECT docGuid FROM notes WHERE kbGuid = ? UNION SELECT templateGuid FROM templates WHERE kbGuid = ?";
    for (const { docGuid } of this.db.all<{ docGuid: string }>(sql, kbGuid, kbGuid)) {
      this.documents.remove(kbGuid, docGuid);
    }
  }

  private select(condition: string, ...params: (string | number)[]): Note[] {
    const rows = this.db.all<Omit<Note, "fields"> & { fields: string }>(`${SELECT} WHERE ${condition}`, ...params);
    return rows.map((row) => ({ ...row, fields: JSON.parse(row.fields) as NoteFields }));
  }
}
