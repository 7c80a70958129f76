// What the worker keeps of the editor's files: their bytes, and the list of those that the service may still lack.
import { Dexie, type Table } from "dexie";
import type { Platform } from "../../sdk/index.ts";

const KEY_PREFIX = "http://orvella.localhost/resources/";

/** One file of one note at the editing service. */
export interface ResourceRef {
  /** The service's origin. */
  baseURL: string;
  /** The knowledge base's guid. */
  appId: string;
  /** The note's guid. */
  docId: string;
  /** The name under which the note knows the file: its hash and its extension. */
  hash: string;
}

export interface QueueRow extends ResourceRef {
  id: number;
  addedMs: number;
}

interface CacheRow {
  /** A bare hash, or a diagram's id. */
  hash: string;
  contentType: string;
  /** Of a diagram: the digest of the text that was drawn. */
  meta?: { md5: string };
}

/** The key of a resource's bytes: its name without the extension. */
export function nameOfPath(name: string): string {
  return name.slice(name.lastIndexOf("/") + 1).replace(/(?<=.)\.[^.]*$/, "");
}

export function openResourceDb(platform: Platform) {
  const db = new Dexie("orv-editor-ot-res", { indexedDB: platform.indexedDB, IDBKeyRange: platform.IDBKeyRange });
  db.version(1).stores({ "res-queue": "++id", cache: "hash" });
  db.version(2).stores({ wanted: "hash" });
  return {
    cacheDb: new CacheDb(db.table("cache"), platform.caches),
    resQueueDb: new ResQueueDb(db.table("res-queue")),
    wanted: db.table<ResourceRef, string>("wanted"),
    close: () => db.close(),
  };
}

/** The bytes lie in the response cache, which takes them as a stream and gives them as a file on the disk. */
export class CacheDb {
  private cache: Promise<Cache> | undefined;

  constructor(
    private readonly rows: Table<CacheRow, string>,
    private readonly caches: CacheStorage,
  ) {}

  async put(key: string, contentType: string, bytes: BodyInit | null, meta?: CacheRow["meta"]): Promise<void> {
    const stored = new Response(bytes, { headers: { "Content-Type": contentType } });
    await (await this.initCache()).put(KEY_PREFIX + encodeURIComponent(key), stored);
    await this.rows.put({ hash: key, contentType, meta });
  }

  /** Nothing, too, when the browser has cleared the bytes. */
  async get(key: string): Promise<(CacheRow & { data: Blob }) | undefined> {
    const row = await this.rows.get(key);
    const stored = row && (await (await this.initCache()).match(KEY_PREFIX + encodeURIComponent(key)));
    return row && stored && { ...row, data: await stored.blob() };
  }

  async delete(key: string): Promise<void> {
    await this.rows.delete(key);
    await (await this.initCache()).delete(KEY_PREFIX + encodeURIComponent(key));
  }

  private initCache(): Promise<Cache> {
    return (this.cache ??= this.caches.open("orv-ot-resource"));
  }
}

export class ResQueueDb {
  constructor(private readonly rows: Table<QueueRow, number, Omit<QueueRow, "id">>) {}

  /** Answers the row that the file has already, if it has one. */
  async add(ref: ResourceRef): Promise<QueueRow> {
    const isSame = ({ appId, docId, hash }: QueueRow) =>
      hash === ref.hash && docId === ref.docId && appId === ref.appId;
    const row = { ...ref, addedMs: Date.now() };
    return (await this.rows.filter(isSame).first()) ?? { ...row, id: await this.rows.add({ ...row }) };
  }

  getAll(): Promise<QueueRow[]> {
    return this.rows.toArray();
  }

  delete(id: number): Promise<void> {
    return this.rows.delete(id);
  }
}
