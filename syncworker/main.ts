// The service worker that all pages share: the only place that synchronises. This file ties it to the browser's events.
import "../scripts/polyfills.mjs";
import { delay } from "../base/index.ts";
import { isMessageOfType, WORKER_PING, type WorkerPing } from "../sdk/index.ts";
import { AppCache } from "./appCache/AppCache.ts";
import { SyncWorker } from "./SyncWorker.ts";
import { WorkerPlatform } from "./WorkerPlatform.ts";

declare const self: ServiceWorkerGlobalScope;

/** A hidden window pings only once a minute, and the browser stops a worker 30 s after its last event has ended. */
const MAX_PING_LIFE_MS = 90_000;
const BUSY_CHECK_MS = 1000;

/** The desktop shell has its files on disk. */
const DESKTOP_HOST = "orvella.localhost";

const appCache = location.hostname === DESKTOP_HOST ? undefined : new AppCache(self.clients);
const platform = new WorkerPlatform(self.clients, (message) => worker.onMessage(message));
const worker: SyncWorker = new SyncWorker(platform);

self.addEventListener("install", (event) => event.waitUntil(Promise.all([self.skipWaiting(), bypassForPages(event)])));

self.addEventListener("activate", (event) => event.waitUntil(Promise.all([self.clients.claim(), worker.resume()])));

self.addEventListener("message", (event) => {
  const { data, source } = event;
  event.waitUntil(worker.onMessage(data, source ? (answer) => source.postMessage(answer) : undefined));
  if (isMessageOfType<WorkerPing>(data, WORKER_PING)) event.waitUntil(onPing(data));
});

self.addEventListener("fetch", (event) => {
  const answer = worker.onFetch(event.request) ?? appCache?.cacheFetchListener(event);
  if (answer) event.respondWith(answer);
});

Object.assign(self, { sdk: { getEditorToken: worker.getEditorToken.bind(worker) } });

/** On the desktop the application's own files never come from here, so a window needn't wait for this worker to start. */
async function bypassForPages(event: ExtendableEvent & { addRoutes?(routes: object[]): Promise<void> }): Promise<void> {
  if (appCache) return;
  const paths = ["/:name", "/brindle/*"];
  await event.addRoutes?.(
    paths.map((path) => ({ condition: { urlPattern: location.origin + path }, source: "network" })),
  );
}

async function onPing({ credentialKey }: WorkerPing): Promise<void> {
  if (credentialKey) platform.setCredentialKey(credentialKey);
  // A page that was force-reloaded is not controlled, and would hear no notice.
  await self.clients.claim();
  const caching = appCache?.cacheAllFiles();
  // The event stays open while there is work, so that a long upload isn't cut off between two pings.
  const end = Date.now() + MAX_PING_LIFE_MS;
  while (Date.now() < end && (await worker.isBusy())) await delay(BUSY_CHECK_MS);
  await caching;
}
