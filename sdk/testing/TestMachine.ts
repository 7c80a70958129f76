import { ContainerHelper } from "../core/ContainerHelper.ts";
import type { Platform } from "../core/Platform.ts";
import { sdkServiceRegistry } from "../sdkServiceRegistry.ts";
import { deviceStorage } from "./deviceStorage.ts";

export type Network = Platform["fetch"];

/** One computer: its storage, its credential key and its line to the servers, shared by its pages and its worker. */
export class TestMachine {
  /** False cuts the network. */
  online = true;
  usedBytes = 0;
  /** Replace it to watch, delay or fail requests. */
  network: Network = (url, init) => fetch(url, init);
  /** All that the pages have posted to the worker. */
  readonly workerRequests: object[] = [];
  /** Hears what the pages post, once a test has started a worker. */
  worker: ((message: object) => void) | undefined;

  private readonly pages = new Set<(message: unknown) => void>();
  private key = newKey();

  constructor(readonly storage = deviceStorage()) {}

  /** The containers of a newly opened page. */
  openPage(): ContainerHelper {
    return new ContainerHelper(this.platform(), sdkServiceRegistry);
  }

  /** As when the system's credential store has been wiped. */
  loseCredentialKey(): void {
    this.key = newKey();
  }

  platform(): Platform {
    return {
      ...this.storage,
      fetch: (url, init) => (this.online ? this.network(url, init) : Promise.reject(new TypeError("Failed to fetch"))),
      usedBytes: () => Promise.resolve(this.usedBytes),
      credentialKey: () => this.key,
      postToWorker: async (message) => {
        this.workerRequests.push(structuredClone(message));
        this.worker?.(structuredClone(message));
      },
      onWorkerMessage: (listener) => this.pages.add(listener),
      postToPages: async (message) => this.pages.forEach((page) => page(structuredClone(message))),
    };
  }
}

function newKey(): Promise<CryptoKey> {
  return crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
}
