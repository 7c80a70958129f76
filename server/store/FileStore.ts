import { createHash, randomUUID } from "node:crypto";
import { createReadStream, existsSync, mkdirSync, rmSync, statSync } from "node:fs";
import { mkdir, open, readdir, readFile, rename, rm, utimes } from "node:fs/promises";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { finished } from "node:stream/promises";
import type { Database } from "./Database.ts";
import { syncFolder } from "./syncFolder.ts";

export interface StoredFile {
  /** SHA-256 of the content, in hexadecimal. */
  hash: string;
  size: number;
}

/** A file is stored before the row that names it; the sweep leaves it alone for this long. */
const GRACE_MS = 120_000;
const DRAFT = "draft-";

/** Files named by the hash of their content. A file appears whole or not at all, and never changes. */
export class FileStore {
  private readonly keepQueries: string[] = [];
  /** Those that are being written. A slow disk may take minutes over the end of a large one. */
  private readonly drafts = new Set<string>();
  /** Much of it may have replaced older files, which stay until the next sweep. */
  bytesSinceSweep = 0;

  constructor(
    private readonly folder: string,
    private readonly db: Database,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  path(hash: string): string {
    if (!/^[\da-f]{64}$/.test(hash)) throw new Error("Not the hash of a stored file.");
    return join(this.folder, hash.slice(0, 2), hash);
  }

  /** False for a file that somebody has removed from the folder, though the database names it. */
  has(hash: string): boolean {
    return existsSync(this.path(hash));
  }

  /** 0 for such a file. */
  size(hash: string): number {
    return statSync(this.path(hash), { throwIfNoEntry: false })?.size ?? 0;
  }

  read(hash: string): Promise<Buffer> {
    return readFile(this.path(hash));
  }

  /** Resolves when the file is on disk. What can't be stored is read to its end all the same: its sender waits for that. */
  async put(content: Uint8Array | Readable): Promise<StoredFile> {
    const draft = DRAFT + randomUUID();
    const draftPath = join(this.folder, draft);
    this.drafts.add(draft);
    const chunks = content instanceof Uint8Array ? [content] : content.iterator({ destroyOnReturn: false });
    try {
      const stored = await writeDurably(draftPath, chunks);
      const path = this.path(stored.hash);
      if (await mkdir(dirname(path), { recursive: true })) await syncFolder(this.folder);
      await rename(draftPath, path).catch(async (error: unknown) => {
        // Windows replaces no file that is being read. The one that is there has the same content.
        if (!this.has(stored.hash)) throw error;
        await utimes(path, new Date(), new Date());
        await rm(draftPath);
      });
      await syncFolder(dirname(path));
      this.db.run("INSERT OR IGNORE INTO storedFiles VALUES (?)", stored.hash);
      this.bytesSinceSweep += stored.size;
      return stored;
    } catch (error) {
      await rm(draftPath, { force: true });
      if (content instanceof Readable) await finished(content.resume()).catch(() => {}); // Its sender may have gone.
      throw error;
    } finally {
      this.drafts.delete(draft);
    }
  }

  /** Stores the given files as one, without holding them in memory. */
  join(hashes: string[]): Promise<StoredFile> {
    return this.put(Readable.from(readInTurn(hashes.map((hash) => this.path(hash)))));
  }

  /** Declares a query whose column `hash` names files that are in use. */
  keep(sql: string): void {
    this.keepQueries.push(sql);
  }

  /**
   * Removes the files that nothing names any more, and drafts that a killed server left. Files that this database has
   * never held stay: it may be an older one, put back from a backup, and the newer ones may follow.
   * @returns how many of those there are.
   */
  async sweep(now = Date.now()): Promise<number> {
    this.bytesSinceSweep = 0;
    // Without their types, Node would look at each file, and hold everybody up.
    const entries = await readdir(this.folder, { recursive: true, withFileTypes: true });
    // No await between the look and the removals: an upload may store the same content again.
    const rows = this.keepQueries.flatMap((sql) => this.db.all<{ hash: string | null }>(sql));
    const inUse = new Set(rows.flatMap(({ hash }) => hash ?? []));
    const known = new Set(this.db.all<{ hash: string }>("SELECT hash FROM storedFiles").map(({ hash }) => hash));
    this.db.transaction(() => {
      for (const hash of inUse) if (!known.has(hash)) this.db.run("INSERT OR IGNORE INTO storedFiles VALUES (?)", hash);
    });
    let strangers = 0;
    for (const { parentPath, name: hash } of entries) {
      if (inUse.has(hash) || this.drafts.has(hash)) continue;
      const path = join(parentPath, hash);
      const stats = statSync(path, { throwIfNoEntry: false });
      if (!stats?.isFile() || stats.mtimeMs >= now - GRACE_MS) continue;
      if (!known.has(hash) && !hash.startsWith(DRAFT)) {
        strangers++;
        continue;
      }
      rmSync(path, { force: true });
      this.db.run("DELETE FROM storedFiles WHERE hash = ?", hash);
    }
    return strangers;
  }
}

async function writeDurably(path: string, chunks: Uint8Array[] | AsyncIterable<Uint8Array>): Promise<StoredFile> {
  const digest = createHash("sha256");
  let size = 0;
  const file = await open(path, "wx", 0o600);
  try {
    for await (const chunk of chunks) {
      digest.update(chunk);
      size += chunk.length;
      await file.appendFile(chunk);
    }
    await file.sync();
    // That may have taken minutes, and the sweep goes by this time.
    await file.utimes(new Date(), new Date());
  } finally {
    await file.close();
  }
  return { hash: digest.digest("hex"), size };
}

async function* readInTurn(paths: string[]): AsyncGenerator<Uint8Array> {
  for (const path of paths) yield* createReadStream(path, { highWaterMark: 1024 * 1024 }) as AsyncIterable<Buffer>;
}
