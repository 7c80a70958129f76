import { delay, toErrorMessage, type Disposer } from "../../../../base/index.ts";
import { isSoundDocument, type DocData } from "../../../../commons/index.ts";
import type { PageHost, PageSignal } from "../PageHost.ts";
import { isSameWrite } from "../service/records.ts";
import { retryDelayMs } from "../waiting.ts";
import { DocLock } from "./DocLock.ts";
import { continuationOf, type LeftSteps } from "./leftSteps.ts";
import { baseOf, type CopyState, type DataChange, type Transition } from "./merge.ts";
import { docOf, setAside } from "./setAside.ts";
import { applySteps, crossSteps, followMovedText, joinSteps, type Step, type StepData } from "./steps.ts";
import { changeOf, StoredDoc } from "./StoredDoc.ts";

/** What the service has can be fetched again, so it is gathered for this long before it is written. */
const GATHER_MS = 400;
/** An edit that has gone out may wait this long for its confirmation, which saves the write of its row. */
const ANSWER_MS = 50;
/** A page that is alone with the document keeps the lock for this long, and saves reading the row at every key. */
const LEASE_MS = 5000;
/** A write copies the whole note, so a pause follows that grows with it: typing in a long note stays quick. */
const BYTES_PER_PAUSE_MS = 8000;
const LONGEST_PAUSE_MS = 400;
/** A long note gathers for this many pauses, so that its writes cost a key no more than those of a short one. */
const GATHER_PAUSES = 10;

interface LocalCopyOwner {
  /** The data has changed, and not through `submit`. */
  onChange(change: DataChange): void;
  /** The copy is up to date and ours alone: the one moment at which `advance` may be called. */
  onTurn(): void;
  /** The disk has caught up. */
  onStored(state: CopyState): void;
  /** The disk takes nothing now. It is tried again. */
  onStoringFailed(): void;
  /** After each try. */
  onOpenFailed(): void;
}

/**
 * The document as one page shows it, kept in step with the offline database that all pages share.
 *
 * The database is to the pages what the service is to the devices: the one place that puts edits in order. An edit
 * shows at once and waits for the page's next turn under the document's lock. There it is transformed over what other
 * pages have stored meanwhile and joins the stored steps. The service's operations enter only in a turn as well, so
 * every page sees them in the same order and the same form.
 */
export class LocalCopy {
  /** The stored data with `unstored` applied. Replaced by each change, never changed in place. */
  data: DocData | null = null;
  /** The database has been read. */
  isOpen = false;

  private readonly lock: DocLock;
  private readonly stored: StoredDoc;
  private readonly signal: PageSignal;
  private readonly stopWatchingPages: Disposer[];
  /** Made on this page since its last turn. */
  private unstored: readonly Step[] = [];
  /** What `unstored` was made on. */
  private storedData: DocData | null = null;
  private isTurnWanted = false;
  /** The next write is not to be put off for gathering. */
  private isUrgent = false;
  /** Another page has signalled since we last gave the lock back. */
  private isLockWanted = false;
  private isClosing = false;
  private isClosed = false;
  /** The page is ending and has left its edits to others. If it still sent or stored them, they would stand twice. */
  private hasLeft = false;
  private pausedUntil = 0;
  /** Since when anything, and since when an unconfirmed edit, has been waiting for a write. */
  private dirtySince: number | undefined;
  private unsafeSince: number | undefined;
  private running: Promise<void> | undefined;
  private wake = () => {};

  /** @param page Names the steps that are made here. No other copy may have had it. */
  constructor(
    dbId: string,
    page: string,
    private readonly host: PageHost,
    private readonly owner: LocalCopyOwner,
  ) {
    this.lock = new DocLock(dbId, host.locks);
    this.stored = new StoredDoc(dbId, page, this.lock, host);
    this.stopWatchingPages = [
      host.leftSteps.onPageEnd((isPutAside) => this.leave(isPutAside)),
      host.leftSteps.onLeft(dbId, () => {
        this.stored.findLeftSteps();
        this.requestTurn();
      }),
    ];
    this.signal = host.openSignal(this.lock.name, () => {
      this.isLockWanted = true;
      this.requestTurn();
    });
    // A page that was alone until now may be keeping the lock; this makes it write and let go.
    this.signal.send();
    this.requestTurn();
  }

  get state(): CopyState {
    return this.stored.state;
  }

  get isAlone(): boolean {
    return this.stored.isAlone;
  }

  get unconfirmedCount(): number {
    return this.state.steps.length + this.unstored.length;
  }

  /** The service has every edit, also those that closed pages have left. */
  get isConfirmed(): boolean {
    return this.unconfirmedCount === 0 && this.leftSteps.length === 0;
  }

  /** In a turn: the disk didn't take the last write. */
  get isDiskRefusing(): boolean {
    return this.stored.isRefusing;
  }

  /** Every edit is on disk. */
  get isStored(): boolean {
    const last = this.state.steps.at(-1);
    return this.unstored.length === 0 && (!last || this.stored.hasOnDisk(last));
  }

  /** Throws, and keeps nothing, when the step does not fit the data. */
  submit(data: StepData): void {
    if (this.isClosed) throw new Error("The document is closed");
    const step = { data };
    const edited = applySteps(this.data, [step]);
    // The service would refuse it, and everything that is written after it.
    if (edited && !isSoundDocument(edited, this.data ?? undefined))
      throw new Error("The result is not a valid document");
    this.data = edited;
    this.unstored = [...this.unstored, step];
    this.requestTurn();
  }

  /** Only in a turn. Edits that the owner's listeners make in answer wait for the next one. */
  advance(transition: Transition): void {
    this.stored.advance(transition);
    this.show(transition.change);
  }

  /** Only in a turn. Tells whether the first step may go out now. If not, a turn follows as soon as it may. */
  maySend(first: Step): boolean {
    const mayGo = this.stored.maySend(first);
    this.isUrgent ||= !mayGo;
    return mayGo;
  }

  /** Of closed pages, as long as it can't be told where they belong. */
  get leftSteps(): readonly LeftSteps[] {
    return this.stored.leftSteps;
  }

  /** Only in a turn. Puts what a closed page has left behind our steps, if that is where it belongs. */
  takeOver(left: LeftSteps): void {
    const { state } = this;
    const steps = left.steps.length > 0 ? continuationOf(state, left) : [];
    if (!steps) return;
    const given = (left.setAside ?? []).map(({ data, reason }) => setAside(data, state.data, reason));
    this.stored.takeOver(left);
    try {
      const data = applySteps(state.data, steps);
      const change = changeOf(steps);
      this.advance({ state: { ...state, data, steps: [...state.steps, ...steps], base: baseOf(state) }, change });
    } catch {
      given.push(setAside(docOf(steps), state.data, "the edits of a closed page do not fit"));
    }
    for (const each of given) if (each) this.stored.setAside(each);
  }

  /** Never runs the turn at once: a change from outside must not fall into the middle of an edit. */
  requestTurn(isUrgent = false): void {
    if (this.isClosed || this.hasLeft) return;
    this.isTurnWanted = true;
    this.isUrgent ||= isUrgent;
    this.wake();
    this.running ??= this.run();
  }

  /** Writes what is left. Tells whether no other page has the document open. */
  async close(): Promise<boolean> {
    this.isClosing = true;
    this.wake();
    while (this.running) await this.running;
    // A page without a disk, or with one that can't be read any more, still has its edits.
    this.leave();
    this.isClosed = true;
    for (const stop of this.stopWatchingPages) stop();
    this.signal.close();
    this.stored.close();
    return (await this.lock.otherBookmarks()).length === 0;
  }

  private async run(): Promise<void> {
    for (let failures = 0; this.isTurnWanted && !this.hasLeft;) {
      try {
        await this.lock.run(() => this.holdLock());
        failures = 0;
      } catch (error) {
        console.error(`OfflineDoc - cannot use the offline database - ${toErrorMessage(error)}`);
        if (!this.isOpen) this.owner.onOpenFailed();
        if (this.isClosing) break;
        this.isTurnWanted = true;
        await delay(retryDelayMs(++failures));
      }
    }
    this.running = undefined;
  }

  private async holdLock(): Promise<void> {
    if (this.hasLeft) return;
    const change = await this.stored.refresh();
    this.isOpen = true;
    this.show(change);
    const leaseEnd = this.host.now() + LEASE_MS;
    for (let failures = 0; !this.hasLeft;) {
      this.takeTurn();
      const now = this.host.now();
      const mustLetGo = !this.isAlone || this.isLockWanted || this.isClosing || now >= leaseEnd;
      const data = this.stored.isDirty ? this.state.data : null;
      if (!data) {
        if (mustLetGo) break;
        await this.sleep(Math.min(leaseEnd - now, LEASE_MS));
        continue;
      }

      const waitMs = Math.max(this.pausedUntil, mustLetGo ? 0 : this.getWriteDeadline(now)) - now;
      // A longer wait than any that we set means that the clock was put back.
      if (waitMs > 0 && waitMs <= Math.max(LEASE_MS, retryDelayMs(failures + 1)) && !this.isClosing) {
        await this.sleep(waitMs);
      } else if (await this.write(data)) {
        failures = 0;
        if (mustLetGo) break;
      } else if (this.isClosing) {
        // Nobody is left here to try again, so whoever takes the lock next makes this write. What others store from then on
        // doesn't lead on from what this page has, so it takes no further turn.
        this.leave();
        this.hasLeft = true;
        break;
      } else {
        // The lock stays ours: what others stored on top of the old row could no longer be ordered with what we have.
        this.pausedUntil = this.host.now() + retryDelayMs(++failures);
      }
    }
    this.isLockWanted = false;
  }

  /** An edit that only this page has is written at once. */
  private getWriteDeadline(now: number): number {
    const last = this.state.steps.at(-1);
    const unsafe = last && !this.stored.hasOnDisk(last) ? last : undefined;
    if (this.isUrgent || this.stored.hasUnwrittenAside || (unsafe && !isSameWrite(unsafe, this.stored.sent)))
      return now;
    this.dirtySince ??= now;
    this.unsafeSince = unsafe && (this.unsafeSince ?? now);
    return Math.min(
      this.dirtySince + Math.max(GATHER_MS, GATHER_PAUSES * this.pauseMs),
      (this.unsafeSince ?? Infinity) + Math.max(ANSWER_MS, this.pauseMs),
    );
  }

  private get pauseMs(): number {
    return Math.min(Math.floor(this.stored.snapshotBytes / BYTES_PER_PAUSE_MS), LONGEST_PAUSE_MS);
  }

  private takeTurn(): void {
    this.isTurnWanted = false;
    for (const left of this.leftSteps) this.takeOver(left);
    const { unstored, state } = this;
    if (unstored.length > 0) {
      this.unstored = [];
      this.stored.advance({
        state: { ...state, data: this.data, steps: [...state.steps, ...joinSteps(unstored)], base: baseOf(state) },
        change: changeOf(unstored),
      });
      this.storedData = this.data;
    }
    this.owner.onTurn();
  }

  /** Brings a change of the stored data onto the page, past the edits that are not stored yet. */
  private show(change: DataChange): void {
    if (!change) return;
    let shown: DataChange = "replaced";
    const { unstored, data: seen, storedData } = this;
    this.unstored = [];
    this.data = this.storedData = this.state.data;
    try {
      if (change !== "replaced") {
        const crossing = crossSteps(unstored, change);
        const crossed = followMovedText(storedData, { steps: unstored, mine: seen }, change, crossing);
        this.data = applySteps(this.data, crossed.steps);
        this.unstored = crossed.steps;
        shown = crossed.other;
      }
    } catch (error) {
      console.error(`OfflineDoc - cannot transform the last edits - ${toErrorMessage(error)}`);
    }
    if (shown === "replaced" && unstored.length > 0) {
      const given = setAside(seen, this.data, "the document was replaced", unstored);
      if (given) this.stored.setAside(given);
    }
    if (shown) this.owner.onChange(shown);
  }

  /** For a page that ends. Whoever has the document next goes on from what it leaves. */
  private leave(isPutAside = false): void {
    try {
      // One that was put aside comes back for a moment, and without its lock.
      this.hasLeft ||= this.stored.leave(this.unstored) || isPutAside;
    } catch (error) {
      console.error(`OfflineDoc - no room for the last edits - ${toErrorMessage(error)}`);
    }
  }

  private async write(data: DocData): Promise<boolean> {
    this.isUrgent = false;
    try {
      await this.stored.write(data);
    } catch (error) {
      console.warn(`OfflineDoc - cannot store the document - ${toErrorMessage(error)}`);
      this.owner.onStoringFailed();
      return false;
    }
    // The timers of a hidden page run late, and it would keep the lock from the page on which somebody types.
    this.pausedUntil = this.host.now() + (this.host.isHidden() && !this.isAlone ? 0 : this.pauseMs);
    this.dirtySince = this.unsafeSince = undefined;
    if (!this.isAlone) this.signal.send();
    this.isTurnWanted ||= this.stored.isHoldingBack;
    if (this.unstored.length === 0) this.owner.onStored(this.state);
    return true;
  }

  /** Ends early when a turn is requested. */
  private sleep(ms: number): Promise<void> {
    if (this.isTurnWanted) return Promise.resolve();
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, ms);
      this.wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }
}
