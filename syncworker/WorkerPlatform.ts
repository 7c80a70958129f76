import { Emitter } from "../base/index.ts";
import { findStorageManager, OrvSdkError, PING_REQUEST, type Platform } from "../sdk/index.ts";

const KEY_WAIT_MS = 10_000;

/** The surroundings of the service worker. */
export class WorkerPlatform implements Platform {
  readonly indexedDB = indexedDB;
  readonly IDBKeyRange = IDBKeyRange;
  readonly caches = caches;
  private readonly events = new Emitter<{ key: [CryptoKey] }>();
  private key: CryptoKey | undefined;

  /** @param deliver Hands the worker a message as if a page had posted it. */
  constructor(
    private readonly clients: Clients,
    private readonly deliver: (message: object) => Promise<void>,
  ) {}

  fetch(url: string, init: RequestInit): Promise<Response> {
    return fetch(url, init);
  }

  async usedBytes(): Promise<number> {
    return (await findStorageManager()?.estimate())?.usage ?? 0;
  }

  /** The worker has no bridge, so a page brings the key with each ping. It is never stored. */
  setCredentialKey(key: CryptoKey): void {
    this.key = key;
    this.events.emit("key", key);
  }

  /** Without a page to ask it fails as an internal error, so the sync is tried again and nobody is signed out. */
  async credentialKey(): Promise<CryptoKey> {
    if (!this.key) await this.postToPages({ type: PING_REQUEST });
    return this.key ?? this.nextKey();
  }

  async postToPages(message: object): Promise<void> {
    for (const page of await this.clients.matchAll()) page.postMessage(message);
  }

  postToWorker(message: object): Promise<void> {
    return this.deliver(message);
  }

  onWorkerMessage(): void {
    // Only pages hear the worker.
  }

  private nextKey(): Promise<CryptoKey> {
    return new Promise((resolve, reject) => {
      const stop = this.events.on("key", (key) => {
        clearTimeout(timer);
        stop();
        resolve(key);
      });
      const timer = setTimeout(() => {
        stop();
        reject(OrvSdkError.internal("no page has brought the credential key"));
      }, KEY_WAIT_MS);
    });
  }
}
