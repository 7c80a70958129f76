/*
 * Simulates a device on which several pages can run at once and be killed at any moment. Each
 * started process gets its own host, through which its page reaches clock, disk, locks, network
 * and other pages. Database, locks, left steps and listeners belong to the machine, so they
 * outlast a process, while sockets and held locks are tracked per process for the kill. Delays
 * come from the network's shared clock and random source.
 */
import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import type { LeftSteps } from "../../../brindle/src/ot/offline/leftSteps.ts";
import { OfflineDb } from "../../../brindle/src/ot/offline/OfflineDb.ts";
import { createLocalLocks, type PageHost } from "../../../brindle/src/ot/PageHost.ts";
import { SimulatedSocket, type Network } from "./Network.ts";

const SLOWEST_DISK_MS = 30;
const never = new Promise<never>(() => {});

/** A page's share of the machine. */
export interface Process {
  host: PageHost;
  sockets: SimulatedSocket[];
  /** Tells the page that it is about to end. */
  announceEnd(): void;
  /** Stops it wherever it is: its locks come free, and nothing that it still tries has any effect. */
  kill(): void;
}

/** One device: an offline database, locks and a network switch that its pages share. */
export class Machine {
  isOnline = true;
  isDiskFull = false;
  /** The database can't even be read. */
  isDiskBroken = false;
  /**
   * One factory per machine: what a killed page has stored is there for the next one, and other
   * machines don't see it.
   */
  private readonly indexedDB = new IDBFactory();
  private readonly locks = createLocalLocks();
  /** By the page that has left them. */
  private readonly leftSteps = new Map<string, string>();
  private readonly leftStepsListeners = new Set<() => void>();
  private readonly networkListeners = new Set<() => void>();
  private readonly signalListeners = new Set<() => void>();

  constructor(
    readonly userId: string,
    readonly network: Network,
    private readonly clockErrorMs: number,
    /** Its application is of another age than the server. */
    private readonly hasOtherRules = false,
  ) {}

  openDb(): OfflineDb {
    return new OfflineDb({ indexedDB: this.indexedDB, IDBKeyRange });
  }

  /**
   * Open sockets stay as they are; only new connections and requests look at the flag. The
   * listeners are copied first because one may subscribe or unsubscribe while it is called.
   */
  setOnline(isOnline: boolean): void {
    this.isOnline = isOnline;
    for (const listener of Array.from(this.networkListeners)) listener();
  }

  startProcess(): Process {
    const { network, hasOtherRules } = this;
    const { clock, random } = network;
    const sockets: SimulatedSocket[] = [];
    const heldLocks = new Set<() => void>();
    const endListeners = new Set<() => void>();
    let isAlive = true;
    const isReachable = () => isAlive && this.isOnline;
    // A dead page's call never settles, so no code behind its `await` runs, not even a `catch`.
    const pause = async () => {
      await clock.sleep(random.below(SLOWEST_DISK_MS));
      if (!isAlive) await never;
    };
    // A kill in the first pause means that the work never starts. In the second, a write is
    // already stored but its page never learns of it.
    const onDisk = async <Result>(work: () => Promise<Result>) => {
      await pause();
      if (this.isDiskBroken) throw new Error("The disk cannot be read");
      const result = await clock.holdFor(work());
      await pause();
      return result;
    };

    const host: PageHost = {
      now: () => clock.now + this.clockErrorMs,
      isHidden: () => false,
      isOnline: () => this.isOnline,
      onNetworkChange: (listener) => {
        this.networkListeners.add(listener);
        return () => this.networkListeners.delete(listener);
      },
      // Reachability is passed as a function and asked after the request's delay, so going offline
      // meanwhile fails it. A socket takes the answer at its creation.
      fetch: (url, init) => network.fetch(url, init, isReachable),
      WebSocket: class extends SimulatedSocket {
        constructor() {
          super(network, isReachable());
          network.track(this);
          sockets.push(this);
        }

        override send(text: string): void {
          if (isAlive) super.send(hasOtherRules ? text.replace(/"mergeRules":\d+/, '"mergeRules":0') : text);
        }
      },
      openDb: () => {
        const db = this.openDb();
        // Other methods are inherited from `db` and run without these delays and failures.
        return Object.assign(Object.create(db) as OfflineDb, {
          getDoc: (id: string) => onDisk(() => db.getDoc(id)),
          getOps: (id: string) => onDisk(() => db.getOps(id)),
          updateDoc: (...args: Parameters<OfflineDb["updateDoc"]>) =>
            onDisk(() => (this.isDiskFull ? Promise.reject(new Error("The disk is full")) : db.updateDoc(...args))),
        });
      },
      locks: {
        heldNames: () => this.locks.heldNames(),
        // The lock may be granted after the kill, which then missed it. It is passed on at once,
        // or other pages would wait for it forever. The release works once: after a kill the set
        // is empty and it does nothing.
        acquire: async (name) => {
          const release = await this.locks.acquire(name);
          if (isAlive) {
            heldLocks.add(release);
            return () => heldLocks.delete(release) && release();
          }
          release();
          return never;
        },
      },
      leftSteps: {
        onPageEnd: (listener) => {
          endListeners.add(listener);
          return () => endListeners.delete(listener);
        },
        onLeft: (_id, listener) => {
          this.leftStepsListeners.add(listener);
          return () => this.leftStepsListeners.delete(listener);
        },
        // Kept as text, so later changes to the object don't reach it. A page that leaves steps
        // again replaces its earlier ones.
        leave: (_id, left) => {
          this.leftSteps.set(left.page, JSON.stringify(left));
          for (const listener of this.leftStepsListeners) clock.after(random.below(SLOWEST_DISK_MS), listener);
        },
        find: () => Array.from(this.leftSteps.values(), (left) => JSON.parse(left) as LeftSteps),
        remove: (_id, { page }) => this.leftSteps.delete(page),
      },
      openSignal: (_name, listener) => {
        this.signalListeners.add(listener);
        return {
          send: () => {
            for (const other of this.signalListeners)
              if (other !== listener) clock.after(random.below(SLOWEST_DISK_MS), other);
          },
          close: () => this.signalListeners.delete(listener),
        };
      },
    };

    // `isAlive` falls first because closing a socket calls the page's listeners, which must not
    // send any more. A socket silenced before it closes leaves the service uninformed; otherwise
    // the close arrives after all that was sent.
    const kill = () => {
      isAlive = false;
      for (const socket of sockets) {
        if (random.chance(50)) socket.goSilent();
        socket.close();
      }
      for (const release of heldLocks) release();
      heldLocks.clear();
    };
    return { host, sockets, kill, announceEnd: () => endListeners.forEach((listener) => listener()) };
  }
}
