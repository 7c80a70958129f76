import { composeOps, DocType, type DocData, type DocOp } from "../../../../commons/index.ts";
import type { DocStore, PageHost } from "../PageHost.ts";
import { isSameWrite, type WriteId } from "../service/records.ts";
import type { DocLock } from "./DocLock.ts";
import { baseMarkOf, baseOf, type CopyState, type DataChange, type Transition } from "./merge.ts";
import { countKnown, type LeftSteps } from "./leftSteps.ts";
import { decodeDocData, toUnownedId } from "./OfflineDb.ts";
import { type SetAside, tellTextSetAside } from "./setAside.ts";
import { SnapshotEncoder } from "./SnapshotEncoder.ts";
import { countSendable, isEdit, joinSteps, ownerOf, type Step } from "./steps.ts";

const NO_ROW = -1;

function composeChanges(changes: readonly DataChange[]): DataChange {
  return changes.includes("replaced") ? "replaced" : composeOps(changes as DocOp[]);
}

export function changeOf(steps: readonly Step[]): DataChange {
  return composeChanges(steps.map(({ data }) => (isEdit(data) ? data : "replaced")));
}

/**
 * Rows of earlier versions have no ids. They get the same ones from every page that reads them, until one writes them
 * again.
 */
function readSteps(rows: Awaited<ReturnType<DocStore["getOps"]>>, mtime: number): Step[] {
  const steps = rows.map(({ id: _id, ver, ...step }) => (step.src === undefined ? { ...step, seq: ver } : step));
  return joinSteps(steps).map((step) => (step.src === undefined ? { ...step, src: String(mtime) } : step));
}

/**
 * A page's picture of one document in the offline database, with the changes that it has yet to write. Everything but
 * reading `state` needs the document's lock, and the lock is not given back while something is unwritten.
 */
export class StoredDoc {
  state: CopyState = { data: null, syncVer: 0, steps: [] };
  /** No other page had the document open when we last looked. */
  isAlone = true;
  /** Of the last write. */
  snapshotBytes = 0;
  /** The step that this page has sent last. */
  sent: WriteId | undefined;
  /** The first step waits for the next write to go out. */
  isHoldingBack = false;
  /** The last write hasn't succeeded. */
  isRefusing = false;
  /** Of closed pages, and not taken over yet. */
  leftSteps: LeftSteps[] = [];

  private readonly offlineDb: DocStore;
  private readonly encoder = new SnapshotEncoder();
  private onDisk = this.state;
  private revision = NO_ROW;
  private lastSeq = 0;
  /** What the last write made of a first step that waited for it. */
  private prepared: WriteId | undefined;
  /** The changes of the stored row, and how many revisions of them other pages still need. */
  private storedChanges: DataChange[] = [];
  private oldestBookmark = Infinity;
  private unwrittenChanges: DataChange[] = [];
  private unwrittenAside: SetAside[] = [];
  /** Those that this page has taken over. Another may have yet to see that they are gone. */
  private readonly takenOver = new Set<string>();
  private unwrittenTakeovers: LeftSteps[] = [];

  /** @param page Names the steps that are made here. */
  constructor(
    private readonly dbId: string,
    private readonly page: string,
    private readonly lock: DocLock,
    private readonly host: PageHost,
  ) {
    this.offlineDb = host.openDb();
  }

  get isDirty(): boolean {
    return (this.state !== this.onDisk || this.hasUnwrittenAside) && this.state.data !== null;
  }

  get hasUnwrittenAside(): boolean {
    return this.unwrittenAside.length > 0;
  }

  /**
   * Whether the first step may go out before the next write. It waits for one that joins with it what is there by then, or
   * that tells the page which made it not to do so any more. A disk that takes nothing holds nothing back.
   */
  maySend(first: Step): boolean {
    const { state, onDisk } = this;
    const [, ...others] = state.steps;
    const needsMark = ownerOf(first) !== this.page;
    const isReady = needsMark
      ? onDisk.steps.some((step) => isSameWrite(step, first) && step.isSent)
      : isSameWrite(first, this.prepared) || !this.hasToJoin();
    this.isHoldingBack = !isReady && !this.isRefusing;
    if (!this.isHoldingBack) this.sent = { src: first.src, seq: first.seq };
    // This calls for a write, also when there is nothing new.
    if (!isReady) this.state = { ...state, steps: needsMark ? [{ ...first, isSent: true }, ...others] : state.steps };
    return !this.isHoldingBack;
  }

  hasOnDisk(lastStep: Step): boolean {
    return this.onDisk.steps.at(-1) === lastStep;
  }

  advance({ state, change, setAside: given }: Transition): void {
    this.state = { ...state, steps: this.name(state.steps) };
    if (change) this.unwrittenChanges.push(change);
    if (given) this.setAside(given);
  }

  /** It is stored by the very write that replaces what it was taken from. */
  setAside(given: SetAside): void {
    console.warn(`OfflineDoc - text set aside: ${given.reason}`);
    this.unwrittenAside.push(given);
  }

  /** Takes in what other pages have stored since we last looked, and tells how that changed the data. */
  async refresh(): Promise<DataChange> {
    if (this.revision === NO_ROW) await this.adoptUnownedCopy();
    this.findLeftSteps();
    const [row, bookmarks] = await Promise.all([this.offlineDb.getDoc(this.dbId), this.lock.otherBookmarks()]);
    this.isAlone = bookmarks.length === 0;
    this.oldestBookmark = Math.min(...bookmarks);
    const revision = row ? (row.revision ?? 0) : NO_ROW;
    if (!row || revision === this.revision) {
      // A row that has vanished under an open page, with the site's data for example, is written again.
      if (!row && this.revision !== NO_ROW) this.onDisk = { data: null, syncVer: 0, steps: [] };
      await this.lock.setBookmark(this.revision);
      return null;
    }

    const rows = await this.offlineDb.getOps(this.dbId);
    await this.lock.setBookmark(revision);
    const changes = row.changes ?? [];
    const missed = revision - this.revision;
    const { data: known } = this.state;
    const change =
      known && missed > 0 && missed <= changes.length ? composeChanges(changes.slice(-missed)) : "replaced";
    const data = change === "replaced" || !known ? decodeDocData(row.data) : DocType.apply(known, change);
    const steps = readSteps(
      rows.filter(({ ver }) => ver >= row.syncVer),
      row.mtime,
    );
    const base = row.syncVer === this.state.syncVer && known ? baseOf(this.state) : undefined;
    this.state = { data, syncVer: row.syncVer, steps, base, baseMark: row.baseMark };
    const isWrittenAsOurs = rows.every(({ ver, src }, index) => ver === row.syncVer + index && src !== undefined);
    this.onDisk = isWrittenAsOurs ? this.state : { ...this.state, syncVer: NO_ROW };
    this.revision = revision;
    this.storedChanges = changes;
    return change;
  }

  async write(data: DocData): Promise<void> {
    const { onDisk, unwrittenAside, unwrittenTakeovers } = this;
    const { syncVer } = this.state;
    if (this.isHoldingBack) this.noteStored();
    const steps = joinSteps(this.state.steps, this.findJoinable(this.isHoldingBack), this.page);
    const revision = this.revision + 1;
    const wanted = revision - this.oldestBookmark;
    const changes = wanted > 0 ? [...this.storedChanges, composeChanges(this.unwrittenChanges)].slice(-wanted) : [];
    let unchangedRows = 0;
    while (syncVer === onDisk.syncVer && steps[unchangedRows] && steps[unchangedRows] === onDisk.steps[unchangedRows])
      unchangedRows++;

    const bytes = this.encoder.encode(data);
    this.snapshotBytes = bytes.byteLength;
    const mtime = this.host.now();
    const baseMark = steps.length > 0 ? baseMarkOf(this.state) : undefined;
    const ver = syncVer + steps.length;
    const row = { id: this.dbId, ver, syncVer, baseMark, data: bytes, mtime, revision, changes };
    this.isRefusing = true;
    await this.offlineDb.updateDoc(row, steps, unchangedRows, unwrittenAside);
    this.isRefusing = false;
    this.state = this.onDisk = { ...this.state, steps };
    if (this.isHoldingBack) this.prepared = steps[0];
    this.revision = revision;
    this.storedChanges = changes;
    this.unwrittenChanges = [];
    this.unwrittenAside = [];
    this.unwrittenTakeovers = [];
    for (const left of unwrittenTakeovers) this.host.leftSteps.remove(this.dbId, left);
    await this.lock.setBookmark(revision);
    if (unwrittenAside.length > 0) tellTextSetAside();
  }

  /** Needs no lock. */
  findLeftSteps(): void {
    this.leftSteps = this.host.leftSteps.find(this.dbId).filter(({ page }) => !this.takenOver.has(page));
  }

  /** From the next write on, what the closed page has left is ours. */
  takeOver(left: LeftSteps): void {
    this.takenOver.add(left.page);
    this.unwrittenTakeovers.push(left);
    this.leftSteps = this.leftSteps.filter(({ page }) => page !== left.page);
  }

  /** For a page that ends, with the edits that have not had their turn. Tells whether it left any. Needs no lock. */
  leave(unstored: readonly Step[]): boolean {
    const { state, page, sent, unwrittenAside } = this;
    const steps = this.name([...state.steps, ...joinSteps(unstored)]);
    const last = steps.at(-1);
    const onDisk = this.offlineDb.isInMemory ? [] : this.onDisk.steps;
    if ((!last || last === onDisk.at(-1)) && unwrittenAside.length === 0) return false;
    const stored = countKnown(steps, onDisk);
    this.host.leftSteps.leave(this.dbId, {
      page,
      syncVer: state.syncVer,
      baseMark: baseMarkOf(state),
      steps,
      stored,
      sent,
      setAside: unwrittenAside,
    });
    return true;
  }

  close(): void {
    this.lock.removeBookmark();
    this.offlineDb.destroy();
  }

  /** A copy from the time when they had no owners goes, with its unconfirmed edits, to the first user who opens it. */
  private async adoptUnownedCopy(): Promise<void> {
    const { leftSteps } = this.host;
    const unownedId = toUnownedId(this.dbId);
    if (unownedId === this.dbId || !(await this.offlineDb.moveDoc(unownedId, this.dbId))) return;
    for (const left of leftSteps.find(unownedId)) {
      leftSteps.leave(this.dbId, left);
      leftSteps.remove(unownedId, left);
    }
  }

  /**
   * Only a page's own steps, and none that may be on its way: it would arrive a second time under the other's id. When steps
   * go out, those of several pages are joined, too: what was merged as a whole must arrive as a whole.
   */
  private findJoinable(isSending: boolean): (step: Step, index: number) => boolean {
    const { steps } = this.onDisk;
    const sendable = isSending ? countKnown(this.state.steps, steps.slice(0, countSendable(steps))) : Infinity;
    return (step, index) =>
      (ownerOf(step) === this.page || index >= sendable) &&
      isEdit(step.data) &&
      !step.isSent &&
      !isSameWrite(step, this.sent);
  }

  /** A closed page's last write may have come through. Once its steps are joined with others, their ids don't tell. */
  private noteStored(): void {
    for (const left of this.leftSteps) {
      const stored = countKnown(left.steps, this.onDisk.steps);
      if (stored > (left.stored ?? 0)) this.host.leftSteps.leave(this.dbId, { ...left, stored });
    }
    this.findLeftSteps();
  }

  private hasToJoin(): boolean {
    const { steps } = this.state;
    const joinable = steps.map(this.findJoinable(true));
    return steps.some((step, index) => joinable[index] && (joinable[index + 1] || ownerOf(step) !== this.page));
  }

  private name(steps: readonly Step[]): readonly Step[] {
    return steps.map((step) => (step.src === undefined ? { ...step, src: this.page, seq: ++this.lastSeq } : step));
  }
}
