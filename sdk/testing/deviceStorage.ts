import { IDBFactory as MemoryFactory, IDBKeyRange as MemoryKeyRange } from "fake-indexeddb";
import { GuidTools } from "../core/GuidTools.ts";
import type { Platform } from "../core/Platform.ts";

type DeviceStorage = Pick<Platform, "indexedDB" | "IDBKeyRange" | "caches">;

/** Empty databases and caches that no other device sees: the browser's own under a prefix, in Node in memory. */
export function deviceStorage(): DeviceStorage {
  if (typeof window === "undefined") {
    return { indexedDB: new MemoryFactory(), IDBKeyRange: MemoryKeyRange, caches: memoryCaches() };
  }
  const prefix = `${GuidTools.gen()}:`;
  const factory: IDBFactory = {
    open: (name, version) => indexedDB.open(prefix + name, version),
    deleteDatabase: (name) => indexedDB.deleteDatabase(prefix + name),
    cmp: (a, b) => indexedDB.cmp(a, b),
    databases: async () =>
      (await indexedDB.databases()).flatMap(({ name, version }) =>
        name?.startsWith(prefix) ? { name: name.slice(prefix.length), version } : [],
      ),
  };
  return { indexedDB: factory, IDBKeyRange, caches: { open: (name) => caches.open(prefix + name) } as CacheStorage };
}

function memoryCaches(): CacheStorage {
  const opened = new Map<string, MemoryCache>();
  const open = async (name: string) => opened.get(name) ?? opened.set(name, new MemoryCache()).get(name);
  return { open } as unknown as CacheStorage;
}

class MemoryCache {
  private readonly entries = new Map<string, { body: Blob; headers: Headers }>();

  async put(request: RequestInfo | URL, response: Response): Promise<void> {
    this.entries.set(keyOf(request), { body: await response.blob(), headers: response.headers });
  }

  async match(request: RequestInfo | URL): Promise<Response | undefined> {
    const entry = this.entries.get(keyOf(request));
    return entry && new Response(entry.body, { headers: entry.headers });
  }

  async delete(request: RequestInfo | URL): Promise<boolean> {
    return this.entries.delete(keyOf(request));
  }

  async keys(): Promise<Request[]> {
    return [...this.entries.keys()].map((url) => new Request(url));
  }
}

function keyOf(request: RequestInfo | URL): string {
  const url = new URL(request instanceof Request ? request.url : request, "http://localhost");
  url.hash = "";
  return url.href;
}
