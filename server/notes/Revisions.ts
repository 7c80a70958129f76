import { minBy, range, sumBy } from "es-toolkit";
import type { Database } from "../store/Database.ts";
import type { FileStore, StoredFile } from "../store/FileStore.ts";
import { SITTING_MS } from "./groupVersions.ts";

/** A note is uploaded at every pause in typing. Of the revisions before these, the last of each sitting stays. */
const RECENT_REVISIONS = 100;
/** Of one encrypted note: each version holds all its pictures once more. */
const MAX_PACKAGES_BYTES = 100 * 1024 * 1024;
/** However large they are: yesterday's text must be among them. */
const MIN_PACKAGES = 5;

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
  constructor(
    private readonly db: Database,
    private readonly files: FileStore,
  ) {}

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

  /** The marks of the present body and of those from which it was made, as far as they are known. */
  lineage(noteId: number): string[] {
    const sql = "SELECT dataMd5 FROM revisions WHERE noteId = ? AND dataMd5 IS NOT NULL";
    return this.db.all<{ dataMd5: string }>(sql, noteId).map(({ dataMd5 }) => dataMd5);
  }

  /** For a body that was made from none of the others. */
  endLineage(noteId: number): void {
    this.db.run("UPDATE revisions SET dataMd5 = NULL WHERE noteId = ? AND dataMd5 IS NOT NULL", noteId);
  }

  add(noteId: number, dataMd5: string, writer: Writer, { type, html, resources, packageHash }: Body): void {
    const version = Math.max(Date.now(), this.latestVersion(noteId) + 1);
    const row = { noteId, version, dataMd5, ...writer, type, html, packageHash, resources: JSON.stringify(resources) };
    this.db.insert("revisions", row);
    // A note that has been protected must not stay readable through its history.
    if (packageHash) {
      this.db.run("DELETE FROM revisions WHERE noteId = ? AND packageHash IS NULL", noteId);
      this.thinOutPackages(noteId);
    }
    this.thinOut(noteId);
  }

  /** 0 for a note without a body. */
  latestVersion(noteId: number): number {
    return this.db.number("SELECT max(version) AS n FROM revisions WHERE noteId = ?", noteId);
  }

  /** Looks at the one revision that has just ceased to be a recent one. */
  private thinOut(noteId: number): void {
    const older = "SELECT version AS n FROM revisions WHERE noteId = ? ORDER BY version DESC LIMIT 1 OFFSET ?";
    const version = this.db.number(older, noteId, RECENT_REVISIONS);
    const sql = `DELETE FROM revisions AS old WHERE noteId = ? AND version = ? AND EXISTS (
      SELECT 1 FROM revisions AS later WHERE later.noteId = old.noteId AND later.editorGuid = old.editorGuid
        AND later.version > old.version AND later.version / ${SITTING_MS} = old.version / ${SITTING_MS})`;
    this.db.run(sql, noteId, version);
  }

  /** The older versions are, the further apart are those that stay. The first and the present one are among them. */
  private thinOutPackages(noteId: number): void {
    const packages = this.list(noteId).map(({ version, packageHash }) => ({
      version,
      bytes: packageHash ? this.files.size(packageHash) : 0,
    }));
    const timeOf = (i: number) => packages[i]?.version ?? 0;
    const gapAround = (i: number) => (timeOf(i - 1) - timeOf(i + 1)) / (timeOf(0) - timeOf(i));
    while (sumBy(packages, ({ bytes }) => bytes) > MAX_PACKAGES_BYTES && packages.length > MIN_PACKAGES) {
      const dropped = minBy(range(1, packages.length - 1), gapAround) ?? 0;
      this.db.run("DELETE FROM revisions WHERE noteId = ? AND version = ?", noteId, timeOf(dropped));
      packages.splice(dropped, 1);
    }
  }
}
