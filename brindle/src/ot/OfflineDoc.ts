import { withTimeout } from "es-toolkit";
import { Emitter, Owner, toErrorMessage } from "../../../base/index.ts";
import { genId, getAllResources, type DocData, type DocOp } from "../../../commons/index.ts";
import type { LocalDataUpdate } from "./DocContainer.ts";
import { LocalCopy } from "./offline/LocalCopy.ts";
import type { CopyState } from "./offline/merge.ts";
import { toCopyId } from "./offline/OfflineDb.ts";
import { creationOf } from "./offline/steps.ts";
import { withoutDisk } from "./offline/withoutDisk.ts";
import type { OfflineConnection } from "./OfflineConnection.ts";
import type { PageHost } from "./PageHost.ts";
import { ServerSession, type SessionEnd } from "./ServerSession.ts";
import { isSameWrite, type WriteId } from "./service/records.ts";
import { baseUrlHeader, getBaseURL } from "./service/request.ts";
import { getFileUrlByHash } from "./service/uploads.ts";
import { retryDelayMs } from "./waiting.ts";

/** Another page that keeps the database for longer than this cannot write to it either. */
const OPEN_TIMEOUT_MS = 15_000;
const MOST_OPEN_FAILURES = 3;
const REMOTE_FETCH_TIMEOUT_MS = 20_000;
const SMALL_ANSWER_TIMEOUT_MS = 10_000;
/** Until the link itself would have given up. */
const MOST_FETCH_TIMEOUTS = 8;
const LAST_WRITES_TIMEOUT_MS = 10_000;
/** The name of a file that the service holds: its hash and its ending. */
const SERVICE_FILE = /^[\w-]+\.\w+$/;

interface OfflineDocEvents {
  /** `data` was replaced as a whole. */
  create: [];
  /** `data` has changed by this operation; `isOwn` when it came through `submitOp`. */
  op: [op: DocOp, isOwn: boolean];
  /** The service has confirmed every edit of this device. */
  "nothing pending": [];
  "local doc updated": [record: LocalDataUpdate];
  /** The disk takes nothing now. */
  "not stored": [];
  /** A document that was created on this device has reached the service. */
  "created online doc": [];
}

/**
 * - offline: edits are stored and wait for a merge.
 * - merging: the link is up and the service's history is being read; edits are stored as before.
 * - online: edits are stored and sent, and the others' arrive.
 */
type OfflineDocState = "offline" | "merging" | "online" | "destroyed";

/**
 * The document that the editor works on. It opens from this device at once, stores every edit until the service has
 * confirmed it, and merges with the service whenever the link comes up.
 */
export class OfflineDoc extends Emitter<OfflineDocEvents> {
  /** The same for every user and device. */
  readonly dbId: string;
  private copy: LocalCopy;
  private readonly listening = new Owner();
  /** Exists while merging and online. */
  private session: ServerSession | undefined;
  /** The next merge drops this write. One that it can't drop goes out again, and the service may take it by then. */
  private refused: WriteId | undefined;
  /** A write that was forbidden, and for which the link has since got a fresh token. */
  private renewedFor: WriteId | undefined;
  private failedMerges = 0;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private hasReportedNothingPending = false;
  private hasReportedNotStored = false;
  private openFailures = 0;
  private destruction: Promise<boolean> | undefined;
  private readonly waiters = new Set<() => void>();

  constructor(
    readonly collection: string,
    readonly id: string,
    readonly connection: OfflineConnection,
  ) {
    super();
    this.dbId = `${collection}:${id}`;
    this.copy = this.openCopy(connection.host, connection.clientId);
    const followLink = () => this.followLink();
    this.listening.own(connection.events.on("connected", followLink));
    this.listening.own(connection.events.on("disconnected", followLink));
    this.listening.own(connection.host.onNetworkChange(followLink));
  }

  get state(): OfflineDocState {
    if (this.listening.disposed) return "destroyed";
    if (!this.session) return "offline";
    return this.session.isMerged ? "online" : "merging";
  }

  /** Null until it is fetched, and when there is no such document. */
  get data(): DocData | null {
    return this.copy.data;
  }

  /** The number of writes that the document has had, as far as this page knows. */
  get version(): number {
    return this.copy.state.syncVer + this.copy.unconfirmedCount;
  }

  /** Edits that wait for a merge. */
  get opsInDbCount(): number {
    return this.state === "online" ? 0 : this.copy.unconfirmedCount;
  }

  /** Waits for the service only when this device has no copy. `data` stays null when the service has none either. */
  async fetch(): Promise<void> {
    const isGone = () => this.destruction !== undefined;
    const isOpen = () => this.copy.isOpen || isGone();
    await this.until(() => isOpen() || this.openFailures >= MOST_OPEN_FAILURES, OPEN_TIMEOUT_MS);
    if (!isOpen()) {
      console.warn(`OfflineDoc - goes on without the offline database ${this.dbId}`);
      void this.copy.close();
      this.copy = this.openCopy(withoutDisk(this.connection.host), genId());
      this.connection.events.emit("notStored");
      await this.until(isOpen);
    }
    const isKnown = () => this.data !== null || this.state === "online";
    const isSettled = () => isKnown() || !this.connection.isReachable || isGone();
    await this.until(isSettled, REMOTE_FETCH_TIMEOUT_MS);
    // A long document arrives as a whole: over a slow line nothing is heard of it for minutes.
    const { session } = this;
    const isWaiting = () => session && session === this.session && !isSettled();
    for (let timeouts = 1; timeouts < MOST_FETCH_TIMEOUTS && isWaiting() && (await this.isAnswering()); timeouts++)
      await this.until(isSettled, REMOTE_FETCH_TIMEOUT_MS);
    if (isKnown()) return;
    throw new Error(this.session ? "data is null after remote fetch" : "no local doc, cannot fetch remote doc");
  }

  /** Applies the operation at once. One that does not fit is thrown back, and the editor, which shows it, reloads. */
  submitOp(op: DocOp): void {
    if (!op) return;
    try {
      this.copy.submit(op);
    } catch (error) {
      const conflict = new Error(`the edit does not fit the document: ${toErrorMessage(error)}`, { cause: error });
      queueMicrotask(() => this.connection.events.emit("writeConflictError", conflict));
      throw conflict;
    }
    this.hasReportedNothingPending = false;
    this.tell("op", op, true);
  }

  create(data: DocData): void {
    this.copy.submit(creationOf(data));
    this.hasReportedNothingPending = false;
  }

  /** Only as the first half of creating the document again. */
  del(): void {
    this.copy.submit({ del: true });
  }

  /** For a page that is about to close. The caller can't help a disk that is full or slow, so it waits only so long. */
  async whenStored(timeoutMs: number): Promise<void> {
    this.copy.requestTurn(true);
    await this.until(() => this.copy.isStored, timeoutMs);
  }

  /** Tells whether the service has confirmed every edit. Without a network it waits for nothing. */
  async whenConfirmed(timeoutMs: number): Promise<boolean> {
    await this.until(() => this.copy.isConfirmed || !this.connection.isReachable, timeoutMs);
    return this.copy.isConfirmed;
  }

  /**
   * Listeners hear nothing more. Edits are stored and, while the link is up, given some time to be confirmed. Tells
   * whether this was the last page that had the document open.
   */
  destroy(): Promise<boolean> {
    this.removeAllListeners();
    return (this.destruction ??= this.destroyAll());
  }

  private openCopy(host: PageHost, page: string): LocalCopy {
    const { connection } = this;
    /** One that was given up may still get its turn. */
    const whileUsed =
      <Args extends unknown[]>(listener: (...args: Args) => void) =>
      (...args: Args) => {
        if (this.copy === copy) listener(...args);
      };
    const copy: LocalCopy = new LocalCopy(toCopyId(this.collection, this.id, connection.owner), page, host, {
      onChange: whileUsed((change) => (change === "replaced" ? this.tell("create") : this.tell("op", change, false))),
      onTurn: whileUsed(() => this.takeTurn()),
      onStored: whileUsed((state) => this.onStored(state)),
      onStoringFailed: whileUsed(() => this.tell("not stored")),
      onOpenFailed: () => {
        this.openFailures++;
        this.checkWaiters();
      },
    });
    return copy;
  }

  private async destroyAll(): Promise<boolean> {
    // Lets a `fetch` that is still waiting see the destruction.
    queueMicrotask(() => this.checkWaiters());
    await this.until(() => !this.session || this.copy.isConfirmed, LAST_WRITES_TIMEOUT_MS);
    this.listening.dispose();
    this.followLink();
    return this.copy.close();
  }

  /** Tells whether the service still answers anything. */
  private isAnswering(): Promise<boolean> {
    const askForNothing = () => this.connection.actualConnection.getOps(0, 0);
    return withTimeout(askForNothing, SMALL_ANSWER_TIMEOUT_MS).then(
      () => true,
      () => false,
    );
  }

  /** Starts a merge when the link is up and ends the session when it is not. */
  private followLink(): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
    const { connection } = this;
    if (!connection.connected || !connection.isReachable || this.listening.disposed) this.onDisconnected();
    else if (!this.session && this.copy.isOpen) this.onConnected();
    this.checkWaiters();
  }

  private onConnected(): void {
    console.debug(`OfflineDoc - onConnected ${this.dbId}`);
    this.hasReportedNothingPending = false;
    const { actualConnection: link } = this.connection;
    this.session = new ServerSession(link.get(this.collection, this.id), link, this.copy, this.refused, {
      onCreatedOnline: () => {
        this.bringFiles();
        this.tell("created online doc");
      },
      onEnd: (end) => this.clearConnectedProcessing(end),
    });
  }

  /**
   * A service that didn't know the note lacks its files too, if it has come back from a backup. The sync worker hears each
   * question for one, and sends what the service hasn't got.
   */
  private bringFiles(): void {
    const { url, token } = this.connection;
    const api = getBaseURL(url);
    for (const name of this.data ? getAllResources(this.data) : [])
      if (SERVICE_FILE.test(name))
        void getFileUrlByHash(`${api}/resources`, { token }, name, "", 0, baseUrlHeader(api));
  }

  private onDisconnected(): void {
    this.session?.dispose();
    this.session = undefined;
  }

  /** The session has ended early. The edits stay where they are, and the merge is tried again. */
  private clearConnectedProcessing(end: SessionEnd): void {
    console.warn(`OfflineDoc - merge ended early ${this.dbId} - ${end.reason}`);
    this.session = undefined;
    this.refused = end.refused;
    if (end.forbidden) this.handleForbidden(end.forbidden);
    this.retryTimer = setTimeout(() => this.followLink(), retryDelayMs(++this.failedMerges));
    this.checkWaiters();
  }

  /** A cached token may date from before the user was allowed to write: only a fresh one's refusal costs the edits. */
  private handleForbidden(write: WriteId): void {
    if (isSameWrite(write, this.renewedFor)) {
      this.refused = write;
      this.renewedFor = undefined;
      this.connection.events.emit("writeForbidden");
      return;
    }
    this.connection.actualConnection.renewToken().then(
      () => (this.renewedFor = write),
      (error: unknown) => console.warn(`OfflineDoc - no fresh token ${this.dbId} - ${toErrorMessage(error)}`),
    );
  }

  /** While we are online, what the disk doesn't take is at the service a moment later. */
  private reportNotStored(): void {
    if (!this.copy.isDiskRefusing) this.hasReportedNotStored = false;
    if (!this.copy.isDiskRefusing || this.hasReportedNotStored) return;
    if (this.state === "online" || this.copy.unconfirmedCount === 0) return;
    this.hasReportedNotStored = true;
    queueMicrotask(() => this.connection.events.emit("notStored"));
  }

  private takeTurn(): void {
    if (!this.session && this.retryTimer === undefined) this.followLink();
    this.session?.takeTurn();
    if (this.state === "online" && this.copy.isConfirmed) {
      this.failedMerges = 0;
      if (!this.hasReportedNothingPending) {
        this.hasReportedNothingPending = true;
        this.tell("nothing pending");
      }
    }
    this.reportNotStored();
    this.checkWaiters();
  }

  private onStored({ data, syncVer, steps }: CopyState): void {
    if (data) this.tell("local doc updated", { id: this.dbId, ver: syncVer + steps.length, syncVer, data });
    this.checkWaiters();
  }

  /** A listener that fails must not stop the document from being stored and sent. */
  private tell<Name extends keyof OfflineDocEvents>(name: Name, ...args: OfflineDocEvents[Name]): void {
    try {
      this.emit(name, ...args);
    } catch (error) {
      console.warn(`OfflineDoc - a listener of "${name}" failed`, error);
    }
  }

  /** Never fails: the caller tests the condition again to learn whether the time ran out. */
  private until(condition: () => boolean, timeoutMs?: number): Promise<void> {
    if (condition()) return Promise.resolve();
    return new Promise((resolve) => {
      const stop = () => {
        clearTimeout(timer);
        this.waiters.delete(check);
        resolve();
      };
      const check = () => condition() && stop();
      const timer = timeoutMs === undefined ? undefined : setTimeout(stop, timeoutMs);
      this.waiters.add(check);
    });
  }

  private checkWaiters(): void {
    for (const check of this.waiters) check();
  }
}
