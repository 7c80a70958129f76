import { Locker, type Disposer } from "../../../base/index.ts";
import { browserLeftSteps, type LeftStepsStore } from "./offline/leftSteps.ts";
import { OfflineDb } from "./offline/OfflineDb.ts";

/** Locks that all pages of one browser profile share. A page that dies loses those it holds. */
export interface PageLocks {
  /** Waits for the lock, first come first served, and gives the function that releases it. */
  acquire(name: string): Promise<Disposer>;
  heldNames(): Promise<string[]>;
}

/** Tells the other pages that listen under the same name that there is something to look at. */
export interface PageSignal {
  send(): void;
  close(): void;
}

/** What one open document needs of the offline database. */
export type DocStore = Pick<OfflineDb, "getDoc" | "getOps" | "updateDoc" | "moveDoc" | "setAside" | "destroy"> & {
  /** What it holds goes with the page. */
  isInMemory?: true;
};

/** Everything that the collaboration client takes from the browser, so that a simulation can stand in for it. */
export interface PageHost {
  now(): number;
  isHidden(): boolean;
  /** Whether it is any use to ask the server at this address. */
  isOnline(url: string): boolean;
  onNetworkChange(listener: () => void): Disposer;
  fetch(url: string, init: RequestInit): Promise<Response>;
  /** A class with the interface of the browser's. */
  WebSocket: unknown;
  openDb(): DocStore;
  locks: PageLocks;
  leftSteps: LeftStepsStore;
  openSignal(name: string, listener: () => void): PageSignal;
}

const webLocks: PageLocks = {
  acquire: (name) =>
    new Promise((resolve, reject) => {
      navigator.locks.request(name, () => new Promise<void>((release) => resolve(release))).catch(reject);
    }),
  heldNames: async () => ((await navigator.locks.query()).held ?? []).map((lock) => lock.name ?? ""),
};

/** Locks that reach no further than the object itself. */
export function createLocalLocks(): PageLocks {
  const lockers = new Map<string, Locker>();
  return {
    async acquire(name) {
      const locker = lockers.get(name) ?? new Locker();
      lockers.set(name, locker);
      await locker.acquireAsync();
      return () => {
        locker.release();
        if (!locker.acquired()) lockers.delete(name);
      };
    },
    heldNames: () => Promise.resolve([...lockers.keys()]),
  };
}

export const browserHost: PageHost = {
  now: () => Date.now(),
  isHidden: () => document.hidden,
  // Without any network the browser still reaches the machine it runs on.
  isOnline: (url) => navigator.onLine || /^(.+\.)?localhost$|^127\.|^\[::1\]$/.test(new URL(url).hostname),
  onNetworkChange(listener) {
    addEventListener("online", listener);
    addEventListener("offline", listener);
    return () => {
      removeEventListener("online", listener);
      removeEventListener("offline", listener);
    };
  },
  fetch: (url, init) => fetch(url, init),
  WebSocket: globalThis.WebSocket,
  openDb: () => new OfflineDb(),
  leftSteps: browserLeftSteps,
  // Browsers offer their locks only to pages that are served securely.
  locks: globalThis.isSecureContext ? webLocks : createLocalLocks(),
  openSignal(name, listener) {
    const channel = new BroadcastChannel(name);
    channel.onmessage = listener;
    return { send: () => channel.postMessage(null), close: () => channel.close() };
  },
};
