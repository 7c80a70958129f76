import { Logger, toErrorMessage } from "../base/index.ts";
import { findServiceWorkers, findStorageManager } from "./core/PagePlatform.ts";
import { isMessageOfType, PING_REQUEST, WORKER_PING, type WorkerPing } from "./core/workerPing.ts";
import { containerHelper } from "./rendererSdk.ts";

const WORKER_SCRIPT = "/sw.js";
/** Browsers stop a worker after 30 s without an event. */
const PING_INTERVAL_MS = 20_000;

/**
 * Registers the sync worker and keeps it running for the life of this page. Call it once, when the page starts.
 *
 * @param onUntrusted Called when the browser takes no worker because it doesn't trust the server's certificate. Chromium
 * still shows the page to who has gone on past its warning.
 */
export function startSyncWorker(onUntrusted?: () => void): void {
  const workers = findServiceWorkers();
  if (!workers) {
    Logger.error("this page can't run a service worker, so nothing will be synchronised");
    return;
  }
  register(workers).catch((err: unknown) => {
    Logger.warn("failed to register the sync worker", { err });
    // Only its text tells this failure from others. It names the server, too.
    if (/certificate error/i.test(toErrorMessage(err))) onUntrusted?.();
  });

  const ping = () => logFailure("ping the sync worker", sendPing());
  workers.addEventListener("controllerchange", ping);
  workers.addEventListener("message", ({ data }) => {
    if (isMessageOfType(data, PING_REQUEST)) ping();
  });
  setInterval(ping, PING_INTERVAL_MS);
  ping();
}

/**
 * Unsent notes live in the response cache, which a browser may otherwise empty when space is short. Some browsers ask the
 * user, who has to know by then what for.
 */
export function keepStorage(): void {
  const persisted = findStorageManager()?.persist();
  if (persisted) logFailure("ask for persistent storage", persisted);
}

async function register(workers: ServiceWorkerContainer): Promise<void> {
  const registration = await workers.register(WORKER_SCRIPT, { scope: "/" });
  await registration.update();
}

async function sendPing(): Promise<void> {
  const { platform } = containerHelper;
  const credentialKey = await platform.credentialKey();
  const ping: WorkerPing = { type: WORKER_PING, credentialKey, deviceId: containerHelper.getDeviceId() };
  await platform.postToWorker(ping);
}

function logFailure(what: string, work: Promise<unknown>): void {
  work.catch((err: unknown) => Logger.warn(`failed to ${what}`, { err }));
}
