import type { DocData } from "../../commons/index.ts";
import type { Database } from "../store/Database.ts";
import { replay, type Author, type DocStorage, type NoteKey } from "./DocStorage.ts";

const QUIET_MS = 10 * 60_000;
/** Per sweep, which holds up everything else while it runs. */
const MOST_CUTS = 200;

export interface VersionEntry {
  /** The document's version number at the cut. */
  version: number;
  tag: string;
  published: boolean;
  created: number;
  /** Major when somebody asked for it, minor when it was cut after a pause. */
  type: "major" | "minor";
  createdBy?: Author;
  /** Whose edits it holds beyond the version before it. */
  authors: Author[];
  source?: { restore: number };
}

type VersionRequest = Pick<VersionEntry, "tag" | "published" | "createdBy" | "source">;

/** Named states of documents, each with a copy of its data. */
export class Versions {
  constructor(
    private readonly db: Database,
    private readonly storage: DocStorage,
  ) {}

  /** Newest first. */
  list({ kbGuid, docGuid }: NoteKey): VersionEntry[] {
    const sql = "SELECT entry FROM editorVersions WHERE kbGuid = ? AND docGuid = ? ORDER BY v DESC";
    return this.db.all<{ entry: string }>(sql, kbGuid, docGuid).map((row) => JSON.parse(row.entry) as VersionEntry);
  }

  /** The document at any of its version numbers; undefined when it did not exist then. */
  dataAt(note: NoteKey, v: number): DocData | undefined {
    const latest = this.storage.read(note);
    if (!(v < latest.v)) return v === latest.v ? latest.data : undefined;
    const sql =
      "SELECT v, data FROM editorVersions WHERE kbGuid = ? AND docGuid = ? AND v <= ? ORDER BY v DESC LIMIT 1";
    const base = this.db.get<{ v: number; data: string }>(sql, note.kbGuid, note.docGuid, v);
    return replay(base && (JSON.parse(base.data) as DocData), this.storage.readOps(note, base?.v ?? 0, v));
  }

  /** Makes the present state a major version, in place of one that it already is. */
  create(note: NoteKey, request: VersionRequest): VersionEntry | undefined {
    return this.cut(note, "major", request);
  }

  /** Makes the present state a minor version unless it is a version already. */
  keepPresent(note: NoteKey): void {
    const sql = "SELECT unversioned AS n FROM editorDocs WHERE kbGuid = ? AND docGuid = ?";
    if (this.db.number(sql, note.kbGuid, note.docGuid)) this.cut(note, "minor", { tag: "", published: false });
  }

  /** Cuts a version of each document that has been left alone for ten minutes. */
  cutQuietDocs(now = Date.now()): void {
    const sql = `SELECT kbGuid, docGuid FROM editorDocs WHERE unversioned AND changed <= ? LIMIT ${MOST_CUTS}`;
    const notes = this.db.all<NoteKey>(sql, now - QUIET_MS);
    if (notes.length > 0) this.db.transaction(() => notes.forEach((note) => this.keepPresent(note)));
  }

  remove({ kbGuid, docGuid }: NoteKey): void {
    this.db.run("DELETE FROM editorVersions WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  private cut(note: NoteKey, type: VersionEntry["type"], request: VersionRequest): VersionEntry | undefined {
    const { kbGuid, docGuid } = note;
    const { v, data } = this.storage.read(note);
    if (!data) return undefined;
    const authors = this.authorsUpTo(note, v);
    const changed = this.db.number(
      "SELECT changed AS n FROM editorDocs WHERE kbGuid = ? AND docGuid = ?",
      kbGuid,
      docGuid,
    );
    const created = type === "minor" ? changed : Date.now();
    const entry = { version: v, created, type, createdBy: authors.at(-1), authors, ...request };
    this.db.transaction(() => {
      this.db.upsert("editorVersions", {
        kbGuid,
        docGuid,
        v,
        entry: JSON.stringify(entry),
        data: JSON.stringify(data),
      });
      this.db.run("UPDATE editorDocs SET unversioned = 0 WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
    });
    return entry;
  }

  /** Since the version before `v`; whoever wrote last comes last. */
  private authorsUpTo(note: NoteKey, v: number): Author[] {
    const { kbGuid, docGuid } = note;
    const since = this.db.number(
      "SELECT max(v) AS n FROM editorVersions WHERE kbGuid = ? AND docGuid = ? AND v < ?",
      kbGuid,
      docGuid,
      v,
    );
    const sql =
      "SELECT max(v) AS last FROM editorOps WHERE kbGuid = ? AND docGuid = ? AND v >= ? GROUP BY userGuid ORDER BY last";
    return this.db
      .all<{ last: number }>(sql, kbGuid, docGuid, since)
      .flatMap(({ last }) => this.storage.readOps(note, last, last + 1)[0]?.m?.createdBy ?? []);
  }
}
