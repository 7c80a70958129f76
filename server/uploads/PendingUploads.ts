import { randomUUID } from "node:crypto";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Database } from "../store/Database.ts";
import type { FileStore, StoredFile } from "../store/FileStore.ts";

/** Clients allow 100 MB; packing and encrypting add a little. */
export const MAX_OBJECT_BYTES = 110 * 1024 * 1024;
const LIFE_MS = 86_400_000;

/** An upload is continued only by the user who began it, and only for that note. */
export interface UploadScope {
  userGuid: string;
  kbGuid: string;
  docGuid: string;
}

export interface Part {
  key: string;
  objType: string;
  objId: string;
  partIndex: number;
  partCount: number;
}

/**
 * Changes that wait for their files. Nobody sees a change before its last part is on disk, so a note never points
 * at a picture or a package that is missing, whenever a client or this server is cut off.
 */
export class PendingUploads<Change> {
  constructor(
    private readonly db: Database,
    private readonly files: FileStore,
  ) {}

  /** @returns the key with which the parts of the objects `objIds` are to be sent. */
  begin(scope: UploadScope, change: Change, objType: string, objIds: string[]): string {
    const key = randomUUID();
    this.db.transaction(() => {
      this.db.insert("uploads", { key, ...scope, created: Date.now(), change: JSON.stringify(change) });
      for (const objId of objIds) this.db.insert("uploadObjects", { key, objType, objId });
    });
    return key;
  }

  /**
   * Stores one part. Parts may come twice and in any order.
   * @param finish makes the change, inside the transaction that stores the very last part.
   */
  async receive(
    scope: UploadScope,
    part: Part,
    bytes: Uint8Array,
    finish: (change: Change, objects: Map<string, StoredFile>) => void,
  ): Promise<void> {
    if (!this.isAwaited(scope, part)) return;
    const object = await this.assemble(scope, part, await this.files.put(bytes));
    if (!object) return;

    const { key, objId } = part;
    this.db.transaction(() => {
      if (!this.isAwaited(scope, part)) return;
      this.db.run(
        "UPDATE uploadObjects SET hash = ?, size = ? WHERE key = ? AND objId = ?",
        object.hash,
        object.size,
        key,
        objId,
      );
      this.db.run("DELETE FROM uploadParts WHERE key = ? AND objId = ?", key, objId);
      if (this.db.get("SELECT 1 FROM uploadObjects WHERE key = ? AND hash IS NULL", key)) return;

      const objects = this.db.all<StoredFile & { objId: string }>("SELECT * FROM uploadObjects WHERE key = ?", key);
      const change = this.db.get<{ change: string }>("SELECT change FROM uploads WHERE key = ?", key)?.change ?? "";
      finish(JSON.parse(change) as Change, new Map(objects.map(({ objId: id, hash, size }) => [id, { hash, size }])));
      // The rows stay, so that a part whose answer was lost can be sent again.
      this.db.run("UPDATE uploads SET change = NULL WHERE key = ?", key);
    });
  }

  dropAbandoned(): void {
    this.db.run("DELETE FROM uploads WHERE created < ?", Date.now() - LIFE_MS);
  }

  /** The whole object, once all of its parts are here. */
  private async assemble(scope: UploadScope, part: Part, stored: StoredFile): Promise<StoredFile | undefined> {
    const { key, objId, partIndex, partCount } = part;
    if (partCount === 1) return stored;
    if (!this.isAwaited(scope, part)) return undefined;

    const sizeSql = "SELECT sum(size) AS n FROM uploadParts WHERE key = ? AND objId = ? AND partIndex != ?";
    if (this.db.number(sizeSql, key, objId, partIndex) + stored.size > MAX_OBJECT_BYTES) {
      throw ApiError.tooLarge("The file");
    }
    this.db.upsert("uploadParts", { key, objId, partIndex, ...stored });
    const sql = "SELECT hash FROM uploadParts WHERE key = ? AND objId = ? AND partIndex < ? ORDER BY partIndex";
    const hashes = this.db.all<StoredFile>(sql, key, objId, partCount).map(({ hash }) => hash);
    return hashes.length === partCount ? this.files.join(hashes) : undefined;
  }

  /** False for an object that is complete already. */
  private isAwaited({ userGuid, kbGuid, docGuid }: UploadScope, { key, objType, objId }: Part): boolean {
    const sql = `SELECT hash FROM uploads JOIN uploadObjects USING (key)
      WHERE key = ? AND userGuid = ? AND kbGuid = ? AND docGuid = ? AND objType = ? AND objId = ?`;
    const object = this.db.get<{ hash: string | null }>(sql, key, userGuid, kbGuid, docGuid, objType, objId);
    if (!object) throw new ApiError(CODE.missing, "No upload awaits this object", EXTERN.noteDataMissing);
    return object.hash === null;
  }
}
