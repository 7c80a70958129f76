import { setImmediate as nextTurn } from "node:timers/promises";
import { uniqBy } from "es-toolkit";
import type { DocData } from "../../commons/index.ts";
import type { Database } from "../store/Database.ts";
import type { Author, DocStorage, NoteKey } from "./DocStorage.ts";

const QUIET_MS = 10 * 60_000;
/** In one call: it makes others wait a little, again and again. */
const MAX_PACKING_MS = 5000;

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

/** The document's versions that people see. What was written in them comes from the storage. */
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
    const latest = this.storage.latest(note);
    if (v < latest) return this.storage.dataAt(note, v);
    return v === latest ? this.storage.read(note).data : undefined;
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

  /** Cuts a version of each document that has been left alone for ten minutes, and lets others work in between. */
  async cutQuietDocs(now = Date.now()): Promise<void> {
    const sql = "SELECT kbGuid, docGuid FROM editorDocs WHERE unversioned AND changed <= ?";
    for (const note of this.db.all<NoteKey>(sql, now - QUIET_MS)) {
      this.keepPresent(note);
      await nextTurn();
    }
  }

  /** Packs the steps of such documents. The database of an earlier release has years of them, and takes many calls. */
  async packQuietDocs(now = Date.now(), stopping?: AbortSignal): Promise<void> {
    const until = performance.now() + MAX_PACKING_MS;
    const sql = "SELECT kbGuid, docGuid FROM editorDocs WHERE packed < v AND changed <= ? LIMIT 1";
    const next = () => this.db.get<NoteKey>(sql, now - QUIET_MS);
    for (let note = next(); note && !stopping?.aborted && performance.now() < until; note = next()) {
      await this.storage.pack(note);
      await nextTurn();
    }
  }

  remove({ kbGuid, docGuid }: NoteKey): void {
    this.db.run("DELETE FROM editorVersions WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  private cut(note: NoteKey, type: VersionEntry["type"], request: VersionRequest): VersionEntry | undefined {
    const { kbGuid, docGuid } = note;
    if (!this.storage.has(note)) return undefined;
    const v = this.storage.latest(note);
    const authors = this.authorsUpTo(note, v);
    const created = type === "minor" ? this.storage.lastChange(note) : Date.now();
    const entry = { version: v, created, type, createdBy: authors.at(-1), authors, ...request };
    this.db.transaction(() => {
      this.db.upsert("editorVersions", { kbGuid, docGuid, v, entry: JSON.stringify(entry) });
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
    const authors = this.storage.readOps(note, since, v).flatMap(({ m }) => m?.createdBy ?? []);
    return uniqBy(authors.reverse(), (author) => author.userId).reverse();
  }
}
