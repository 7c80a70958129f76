import type { Database } from "../store/Database.ts";
import type { StoredFile } from "../store/FileStore.ts";
import { SITTING_MS } from "./groupVersions.ts";

/** A note is uploaded at every pause in typing. Of the revisions before these, the last of each sitting stays. */
const RECENT_REVISIONS = 100;
/** Each holds all the files of its note once more. */
const RECENT_PACKAGES = 3;

export interface Resource extends StoredFile {
  name: string;
}

/** Who wrote a revision, and with what. */
export interface Writer {
  editorGuid: string;
  clientType: string;
  clientVersion: string;
}

/** Either a page with its resources, or the encrypted package of a protected note. */
export interface Body {
  /** The note's type when this body was written: it tells how the page is to be read. */
  type: string;
  html: string | null;
  resources: Resource[];
  packageHash: string | null;
}

export interface Revision extends Writer, Body {
  /** The time of writing, which is what clients show. Unique within the note. */
  version: number;
}

type Summary = Omit<Revision, "html" | "resources">;

/** The bodies of notes that are not co-edited, with their history. */
export class Revisions {
  constructor(private readonly db: Database) {}

  latest(noteId: number): Revision | undefined {
    return this.get(noteId, this.latestVersion(noteId));
  }

  get(noteId: number, version: number): Revision | undefined {
    const sql = "SELECT * FROM revisions WHERE noteId = ? AND version = ?";
    const row = this.db.get<Omit<Revision, "resources"> & { resources: string }>(sql, noteId, version);
    return row && { ...row, resources: JSON.parse(row.resources) as Resource[] };
  }

  /** Newest first. */
  list(noteId: number): Summary[] {
    const sql = `SELECT version, editorGuid, clientType, clientVersion, type, packageHash FROM revisions
      WHERE noteId = ? ORDER BY version DESC`;
    return this.db.all(sql, noteId);
  }

  /** The newest file under each name that any revision used: an older page may be on show somewhere. */
  resources(noteId: number): Map<string, Resource> {
    const sql = "SELECT resources FROM revisions WHERE noteId = ? ORDER BY version";
    const all = this.db
      .all<{ resources: string }>(sql, noteId)
      .flatMap((row) => JSON.parse(row.resources) as Resource[]);
    return new Map(all.map((resource) => [resource.name, resource]));
  }

  add(noteId: number, writer: Writer, { type, html, resources, packageHash }: Body): void {
    const version = Math.max(Date.now(), this.latestVersion(noteId) + 1);
    const row = { noteId, version, ...writer, type, html, packageHash, resources: JSON.stringify(resources) };
    this.db.insert("revisions", row);
    // A note that has been protected must not stay readable through its history.
    if (packageHash) this.db.run("DELETE FROM revisions WHERE noteId = ? AND packageHash IS NULL", noteId);
    this.thinOut(noteId, packageHash ? RECENT_PACKAGES : RECENT_REVISIONS);
  }

  /** 0 for a note without a body. */
  latestVersion(noteId: number): number {
    return this.db.number("SELECT max(version) AS n FROM revisions WHERE noteId = ?", noteId);
  }

  private thinOut(noteId: number, recent: number): void {
    const older = "SELECT version AS n FROM revisions WHERE noteId = ? ORDER BY version DESC LIMIT 1 OFFSET ?";
    const version = this.db.number(older, noteId, recent);
    const sql = `DELETE FROM revisions AS old WHERE noteId = ? AND version <= ? AND EXISTS (
      SELECT 1 FROM revisions AS later WHERE later.noteId = old.noteId AND later.editorGuid = old.editorGuid
        AND later.version > old.version AND later.version < (old.version / ${SITTING_MS} + 1) * ${SITTING_MS})`;
    this.db.run(sql, noteId, version);
  }
}
