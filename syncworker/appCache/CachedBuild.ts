import { bytesToHex } from "@noble/hashes/utils.js";
import { z } from "zod";

/** Every cache whose name begins so belongs to us. */
export const CACHE_PREFIX = "xapp";
export const FILE_LIST_PATH = "/files.json";

const COMPLETE_KEY = "/~complete";
const LANES = 5;

/** What the build writes: the SHA-256 digest of each file by its path, and a name that changes with any of them. */
export const fileListSchema = z.object({
  version: z.string(),
  build: z.string(),
  files: z.record(z.string(), z.string()),
});
type FileList = z.infer<typeof fileListSchema>;

const clientKey = (clientId: string) => `/~client/${clientId}`;

/** The files of one build in a cache of their own, which also records the pages that run on them. */
export class CachedBuild {
  private constructor(
    readonly name: string,
    private readonly cache: Cache,
    private readonly files: FileList["files"],
  ) {}

  static nameOf({ version, build }: FileList): string {
    return `${CACHE_PREFIX}_${version.replaceAll(".", "_")}_${build}`;
  }

  static async create(list: FileList): Promise<CachedBuild> {
    const name = CachedBuild.nameOf(list);
    const cache = await caches.open(name);
    await cache.put(FILE_LIST_PATH, Response.json(list));
    return new CachedBuild(name, cache, list.files);
  }

  /** Nothing for a cache that was not made by `create`. */
  static async open(name: string): Promise<CachedBuild | undefined> {
    const cache = await caches.open(name);
    const list = fileListSchema.safeParse(await (await cache.match(FILE_LIST_PATH))?.json()).data;
    return list && new CachedBuild(name, cache, list.files);
  }

  has(path: string): boolean {
    return Object.hasOwn(this.files, path);
  }

  /** @throws when the file is in no cache, and the server can't be reached or has another build by now. */
  async read(path: string): Promise<Response> {
    const key = `${path}?${this.files[path]}`;
    const own = await this.cache.match(key);
    if (own) return own;
    // An unchanged file has the same key in the build before.
    const response = (await caches.match(key)) ?? (await this.download(path));
    await this.cache.put(key, response.clone()).catch(() => {
      // With the storage full the page still gets its file, and the build never counts as complete.
    });
    return response;
  }

  /** Fetches whatever is missing. A failure ends its lane; the others go on. */
  async cacheAllFiles(): Promise<void> {
    const paths = Object.keys(this.files);
    const waiting = [...paths];
    const lane = async () => {
      for (let path = waiting.shift(); path; path = waiting.shift()) await (await this.read(path)).body?.cancel();
    };
    const failed = (await Promise.allSettled(Array.from({ length: LANES }, lane))).find(
      (end) => end.status === "rejected",
    );
    if (failed) throw failed.reason;
    const stored = new Set((await this.cache.keys()).map(({ url }) => new URL(url).pathname));
    if (!paths.every((path) => stored.has(path))) throw new Error("not every file could be stored");
    await this.cache.put(COMPLETE_KEY, new Response());
  }

  async isComplete(): Promise<boolean> {
    return (await this.cache.match(COMPLETE_KEY)) !== undefined;
  }

  /** From now on it only serves the pages that have begun with it. */
  async retire(): Promise<void> {
    await this.cache.delete(COMPLETE_KEY);
  }

  /** Kept in the cache, because the worker is stopped and started while pages live on. */
  addClient(clientId: string): Promise<void> {
    return this.cache.put(clientKey(clientId), new Response());
  }

  async hasClient(clientId: string): Promise<boolean> {
    return (await this.cache.match(clientKey(clientId))) !== undefined;
  }

  private async download(path: string): Promise<Response> {
    const response = await fetch(path, { cache: "no-cache" });
    const bytes = await response.arrayBuffer();
    const digest = bytesToHex(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
    if (digest !== this.files[path]) throw new Error(`the server no longer has this build's ${path}`);
    const headers = new Headers(response.headers);
    // These describe the bytes on the wire.
    for (const name of ["content-encoding", "content-length", "vary"]) headers.delete(name);
    return new Response(bytes, { headers });
  }
}
