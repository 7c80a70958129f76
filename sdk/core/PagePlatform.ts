import { delay } from "../../base/index.ts";
import type { OrvApp } from "../../main/bridge/index.ts";
import { OrvSdkError } from "./OrvSdkError.ts";
import type { Platform } from "./Platform.ts";

/** How long a message waits for a worker that is still being installed. */
const WORKER_WAIT_MS = 5000;

/** Missing outside secure contexts. */
export function findServiceWorkers(): ServiceWorkerContainer | undefined {
  return typeof navigator === "undefined" ? undefined : navigator.serviceWorker;
}

/** Missing outside secure contexts, and in Safari's engine on Linux. */
export function findStorageManager(): StorageManager | undefined {
  return navigator.storage;
}

/** The surroundings of a page. */
export class PagePlatform implements Platform {
  private key: CryptoKey | undefined;
  private workerWait: Promise<void> | undefined;

  get indexedDB(): IDBFactory {
    return globalThis.indexedDB;
  }

  get IDBKeyRange(): typeof IDBKeyRange {
    return globalThis.IDBKeyRange;
  }

  get caches(): CacheStorage {
    return caches;
  }

  fetch(url: string, init: RequestInit): Promise<Response> {
    return fetch(url, init);
  }

  async usedBytes(): Promise<number> {
    return (await findStorageManager()?.estimate())?.usage ?? 0;
  }

  async credentialKey(): Promise<CryptoKey> {
    this.key ??= await importCredentialKey();
    return this.key;
  }

  async postToWorker(message: object): Promise<void> {
    const workers = findServiceWorkers();
    if (!workers) return;
    // One wait for the page's life: where no worker ever comes, later messages are dropped at once.
    this.workerWait ??= delay(WORKER_WAIT_MS);
    const registration = await Promise.race([workers.ready, this.workerWait]);
    // The active worker also hears a page that it doesn't control yet, such as one that was force-reloaded.
    registration?.active?.postMessage(message);
  }

  onWorkerMessage(listener: (message: unknown) => void): void {
    findServiceWorkers()?.addEventListener("message", (event) => listener(event.data));
  }

  postToPages(): Promise<void> {
    return Promise.reject(OrvSdkError.internal("only the worker posts to pages"));
  }
}

async function importCredentialKey(): Promise<CryptoKey> {
  const bridge = (globalThis as { orvApp?: OrvApp }).orvApp;
  OrvSdkError.assert(bridge, "no orv app on window");
  const key = await bridge.crypto.getCredentialKey();
  return key instanceof CryptoKey ? key : crypto.subtle.importKey("raw", key, "AES-GCM", false, ["encrypt", "decrypt"]);
}
