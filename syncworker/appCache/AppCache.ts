import { delay, Logger } from "../../base/index.ts";
import { CACHE_PREFIX, CachedBuild, FILE_LIST_PATH, fileListSchema } from "./CachedBuild.ts";

/** How long a starting page waits to hear of a newer build before it takes the cached one. */
const LIST_TIMEOUT_MS = 2000;
/** Lets the page that has just started load its own files and notes first. */
const FILL_DELAY_MS = 5000;

/** The server's own routes, some of which end like a file. */
const SERVER_PATHS = /^\/(?:as|ks|api|editor|share)\//;
const NOTE_URL = `${location.origin}/ks/note/view/`;

function filePathOf({ method, url }: Request): string | undefined {
  const { origin, pathname } = new URL(url);
  if (method !== "GET" || origin !== location.origin || SERVER_PATHS.test(pathname)) return undefined;
  if (pathname === "/") return "/index.html";
  return /\.\w+$/.test(pathname) ? pathname : undefined;
}

/**
 * Lets the pages of the browser deployment start without a network. A page is tied to one build when it is opened, the
 * server's or else the last one that was cached whole, and gets every file from that build for as long as it lives.
 */
export class AppCache {
  /** By the name of their cache, read when first needed. */
  private builds: Promise<Map<string, CachedBuild>> | undefined;
  private serverBuild: CachedBuild | undefined;
  private tying: Promise<CachedBuild> | undefined;
  private filling: Promise<void> | undefined;

  constructor(private readonly clients: Clients) {}

  /** @returns Nothing for a request that can't be for a file of the application. */
  cacheFetchListener(event: FetchEvent): Promise<Response> | undefined {
    const path = filePathOf(event.request);
    return path === undefined ? undefined : this.answer(event, path);
  }

  /** Caches the server's build, unless that is done or under way. Never fails: the next call tries again. */
  async cacheAllFiles(): Promise<void> {
    try {
      // One at a time: of a server that hangs each call would ask again, until the browser has no connection left for it.
      const build = await (this.tying ??= this.tieNewPages().finally(() => (this.tying = undefined)));
      await (this.filling ??= this.fill(build).finally(() => (this.filling = undefined)));
    } catch (err) {
      Logger.debug("failed to cache the application's files", { err });
    }
  }

  /** Deletes the builds that no page runs on or could start with. */
  async removeExpiredCache(): Promise<void> {
    const builds = await this.openBuilds();
    const clients = await this.clients.matchAll({ type: "all", includeUncontrolled: true });
    const isNeeded = async (build: CachedBuild) =>
      (await build.isComplete()) || (await Promise.all(clients.map(({ id }) => build.hasClient(id)))).includes(true);

    for (const name of await caches.keys()) {
      const build = builds.get(name);
      if (!name.startsWith(CACHE_PREFIX) || (build && (await isNeeded(build))) || name === this.serverBuild?.name)
        continue;
      builds.delete(name);
      await caches.delete(name);
    }
  }

  private async answer({ request, clientId, resultingClientId }: FetchEvent, path: string): Promise<Response> {
    let own: CachedBuild | undefined;
    let build: CachedBuild | undefined;
    try {
      // A frame belongs to the page around it, as a worker does.
      if (request.destination !== "document") own = await this.buildOf(clientId);
      build = own ?? (await (request.mode === "navigate" ? this.chooseBuild() : this.buildAround(clientId)));
      if (resultingClientId) await build?.addClient(resultingClientId);
    } catch (err) {
      Logger.error(`[Service Worker] Failed to fetch cache file from cache : ${path}`, { err });
    }
    if (build?.has(path)) {
      const reading = build.read(path);
      // A damaged cache, or a proxy that rewrites pages, must not keep the application from ever starting.
      return own ? reading : reading.catch(() => fetch(request));
    }

    return fetch(request).catch(async (failure: unknown) => {
      // Such as a shared note's web page, which was not ours to answer.
      const cached = await this.findBuild((candidate) => candidate.isComplete());
      if (build || !cached?.has(path)) throw failure;
      return cached.read(path);
    });
  }

  private async chooseBuild(): Promise<CachedBuild | undefined> {
    const cached = await this.findBuild((build) => build.isComplete());
    return this.askServer(cached && AbortSignal.timeout(LIST_TIMEOUT_MS)).catch(() => cached);
  }

  private async askServer(signal?: AbortSignal): Promise<CachedBuild> {
    const response = await fetch(FILE_LIST_PATH, { cache: "no-cache", signal });
    const list = fileListSchema.parse(await response.json());
    const builds = await this.openBuilds();
    this.serverBuild = builds.get(CachedBuild.nameOf(list)) ?? (await CachedBuild.create(list));
    builds.set(this.serverBuild.name, this.serverBuild);
    return this.serverBuild;
  }

  /** Also while files are being copied, which may take minutes. Gives the build that the server has now. */
  private async tieNewPages(): Promise<CachedBuild> {
    const pages = await this.clients.matchAll({ type: "window" });
    const ties = await Promise.all(pages.map(({ id }) => this.buildOf(id)));
    // These came past us, at a first visit or by a forced reload, so they have what the server has now.
    const untied = pages.filter((_page, index) => !ties[index]);
    const build = this.serverBuild && untied.length === 0 ? this.serverBuild : await this.askServer();
    await Promise.all(untied.map(({ id }) => build.addClient(id)));
    return build;
  }

  private async fill(build: CachedBuild): Promise<void> {
    if (!(await build.isComplete())) {
      await delay(FILL_DELAY_MS);
      await build.cacheAllFiles();
    }
    for (const other of (await this.openBuilds()).values()) if (other !== build) await other.retire();
    await this.removeExpiredCache();
  }

  /** For the frame of a stored note, whose own page was not ours to answer. No browser says in which page it is. */
  private async buildAround(clientId: string): Promise<CachedBuild | undefined> {
    const client = await this.clients.get(clientId);
    if (!client?.url.startsWith(NOTE_URL)) return undefined;
    const windows = await this.clients.matchAll({ type: "window" });
    const pages = windows.filter(({ frameType }) => frameType !== "nested");
    return this.findBuild(async (build) =>
      (await Promise.all(pages.map(({ id }) => build.hasClient(id)))).includes(true),
    );
  }

  private async buildOf(clientId: string): Promise<CachedBuild | undefined> {
    return clientId ? this.findBuild((build) => build.hasClient(clientId)) : undefined;
  }

  private async findBuild(isWanted: (build: CachedBuild) => Promise<boolean>): Promise<CachedBuild | undefined> {
    for (const build of [...(await this.openBuilds()).values()].toReversed()) if (await isWanted(build)) return build;
    return undefined;
  }

  private openBuilds(): Promise<Map<string, CachedBuild>> {
    this.builds ??= caches.keys().then(async (names) => {
      const opened = await Promise.all(
        names.filter((name) => name.startsWith(CACHE_PREFIX)).map((name) => CachedBuild.open(name)),
      );
      return new Map(opened.flatMap((build) => (build ? [[build.name, build]] : [])));
    });
    return this.builds;
  }
}
