import { readMarkdown } from "../../commons/index.ts";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { VersionPage } from "../http/fields.ts";
import { documentLines } from "../search/documentLines.ts";
import { pageText, textOnlyTools } from "../search/pageText.ts";
import type { SearchIndex } from "../search/SearchIndex.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import type { Documents } from "./Documents.ts";
import { isCoEdited, type NoteFields, noteFields } from "./noteFields.ts";
import type { Revisions } from "./Revisions.ts";

const ABSTRACT_LENGTH = 128;
/** Search covers this many characters of a note. */
const MAX_INDEXED_LENGTH = 2_000_000;

const SELECT = `SELECT notes.*, userId AS owner,
  (SELECT count(*) FROM attachments WHERE noteId = notes.id AND NOT attachments.trashed) AS attachmentCount
  FROM notes JOIN users ON userGuid = ownerGuid`;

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

/** The records of notes, with their abstracts and search texts kept in step. Callers check rights. */
export class Notes {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly revisions: Revisions,
    private readonly documents: Documents,
    private readonly index: SearchIndex,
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
    this.refreshTexts(kbGuid);
    return this.select(
      "notes.kbGuid = ? AND version > ? AND NOT trashed ORDER BY version LIMIT ?",
      kbGuid,
      version,
      count,
    );
  }

  query(kbGuid: string, { category, tagGuid, orderBy, ascending, start, count }: NoteQuery): Note[] {
    this.refreshTexts(kbGuid);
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
      this.refreshText({ id, kbGuid, docGuid, fields });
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

  /** Before a knowledge base is deleted. */
  removeDocumentsOf(kbGuid: string): void {
    const sql = "SELECT docGuid FROM notes WHERE kbGuid = ? UNION SELECT templateGuid FROM templates WHERE kbGuid = ?";
    for (const { docGuid } of this.db.all<{ docGuid: string }>(sql, kbGuid, kbGuid)) {
      this.documents.remove(kbGuid, docGuid);
    }
  }

  /** Cheap enough for every keystroke: the text is read when somebody next lists or searches. */
  documentChanged(kbGuid: string, docGuid: string): void {
    this.db.run("UPDATE notes SET textStale = 1 WHERE kbGuid = ? AND docGuid = ? AND textStale = 0", kbGuid, docGuid);
  }

  /** Brings abstracts and search up to the present state of the co-edited notes. */
  refreshTexts(kbGuid: string): void {
    const stale = this.select("notes.kbGuid = ? AND textStale = 1", kbGuid);
    if (stale.length > 0) this.db.transaction(() => stale.forEach((note) => this.refreshText(note)));
  }

  /** A co-edited note's text, a line per block, without the first block when that is the title. */
  bodyLines({ kbGuid, docGuid }: Pick<Note, "kbGuid" | "docGuid">): string[] {
    const { lines, startsWithTitle } = documentLines(this.documents.read(kbGuid, docGuid));
    return startsWithTitle ? lines.slice(1) : lines;
  }

  private readText(note: Pick<Note, "id" | "kbGuid" | "docGuid" | "fields">): string {
    if (isCoEdited(note.fields)) return this.bodyLines(note).join(" ");
    const text = pageText(this.revisions.latest(note.id)?.html ?? "");
    if (note.fields.type !== "lite/markdown") return text;
    // Its signs, and the names of its pictures, are nothing that somebody reads or searches for.
    const { lines, startsWithTitle } = documentLines(
      readMarkdown(text.trimStart().slice(0, MAX_INDEXED_LENGTH), {}, textOnlyTools),
    );
    return (startsWithTitle ? lines.slice(1) : lines).join(" ");
  }

  private refreshText(note: Pick<Note, "id" | "kbGuid" | "docGuid" | "fields">): void {
    const text = this.readText(note).slice(0, MAX_INDEXED_LENGTH).replaceAll(/\s+/g, " ").trim();
    const abstractText = text.slice(0, ABSTRACT_LENGTH).replace(/[\uD800-\uDBFF]$/, "");
    this.db.run("UPDATE notes SET abstractText = ?, textStale = 0 WHERE id = ?", abstractText, note.id);
    this.index.put(note.id, note.fields.title, text);
  }

  private select(condition: string, ...params: (string | number)[]): Note[] {
    const rows = this.db.all<Omit<Note, "fields"> & { fields: string }>(`${SELECT} WHERE ${condition}`, ...params);
    return rows.map((row) => ({ ...row, fields: JSON.parse(row.fields) as NoteFields }));
  }
}
