/** What one page or worker takes from its surroundings. Tests hand in their own to run many devices side by side. */
export interface Platform {
  readonly indexedDB: IDBFactory;
  readonly IDBKeyRange: typeof IDBKeyRange;
  readonly caches: CacheStorage;
  fetch(url: string, init: RequestInit): Promise<Response>;
  /** What all databases and caches take together. */
  usedBytes(): Promise<number>;
  /** The key that protects the stored sign-in credential. */
  credentialKey(): Promise<CryptoKey>;
  /** Posts to the sync worker, also from the worker itself. Without a worker the message is dropped. */
  postToWorker(message: object): Promise<void>;
  /** In a page: listens, for the life of the page, to what the sync worker posts. */
  onWorkerMessage(listener: (message: unknown) => void): void;
  /** In the worker: posts to every page. */
  postToPages(message: object): Promise<void>;
}
