import mime from "mime";
import type { Database } from "../store/Database.ts";
import type { NoteKey } from "./DocStorage.ts";

export const THUMBNAIL_NAME = "thumbnail.png";

/** A look-up asks after the user's rights in at most this many notes that hold the file. */
const MOST_CANDIDATES = 50;
const RESOURCE_NAME = /^([\w-]{43})(\.[a-z\d]{1,10})?$/;

interface Resource {
  /** SHA-256 in hexadecimal, as the file store names it. */
  hash: string;
  type: string;
}

/** With its dot, in lower case; "" when the name has none that is safe in an address. */
export function extensionOf(fileName: string): string {
  return /\.[a-z\d]{1,10}$/.exec(fileName.toLowerCase())?.[0] ?? "";
}

/** The hash as clients write it: URL-safe Base64. */
export function toClientHash(hash: string): string {
  return Buffer.from(hash, "hex").toString("base64url");
}

/** Which files belong to which note. A file is named by its hash and extension; the bytes lie in the file store. */
export class Resources {
  constructor(private readonly db: Database) {}

  find({ kbGuid, docGuid }: NoteKey, name: string): Resource | undefined {
    return this.db.get(
      "SELECT hash, type FROM editorResources WHERE kbGuid = ? AND docGuid = ? AND name = ?",
      kbGuid,
      docGuid,
      name,
    );
  }

  /** @returns the resource's name. */
  add(note: NoteKey, hash: string, extension: string): string {
    const name = toClientHash(hash) + extension;
    this.db.upsert("editorResources", {
      ...note,
      name,
      hash,
      type: mime.getType(extension) ?? "application/octet-stream",
    });
    return name;
  }

  setThumbnail(note: NoteKey, name: string): void {
    const resource = this.find(note, name);
    if (resource) this.db.upsert("editorResources", { ...note, name: THUMBNAIL_NAME, ...resource });
  }

  /**
   * Gives the note a file that the server already holds, by its hash or by a resource name. Only a file that the user
   * can read anyway counts: otherwise a hash would be a key to other people's files.
   */
  adopt(
    note: NoteKey,
    hashOrName: string,
    fileName: string,
    mayRead: (holder: NoteKey) => boolean,
  ): string | undefined {
    const [, clientHash, extension = extensionOf(fileName)] = RESOURCE_NAME.exec(hashOrName) ?? [];
    if (!clientHash) return undefined;
    if (this.find(note, clientHash + extension)) return clientHash + extension;
    const hash = Buffer.from(clientHash, "base64url").toString("hex");
    const sql = `SELECT DISTINCT kbGuid, docGuid FROM editorResources WHERE hash = ? ORDER BY kbGuid = ? DESC LIMIT ${MOST_CANDIDATES}`;
    return this.db.all<NoteKey>(sql, hash, note.kbGuid).some(mayRead) ? this.add(note, hash, extension) : undefined;
  }

  copy(from: NoteKey, to: NoteKey): void {
    const sql = `INSERT OR IGNORE INTO editorResources SELECT ?, ?, name, hash, type FROM editorResources
                 WHERE kbGuid = ? AND docGuid = ? AND name != '${THUMBNAIL_NAME}'`;
    this.db.run(sql, to.kbGuid, to.docGuid, from.kbGuid, from.docGuid);
  }

  remove({ kbGuid, docGuid }: NoteKey): void {
    this.db.run("DELETE FROM editorResources WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }
}
