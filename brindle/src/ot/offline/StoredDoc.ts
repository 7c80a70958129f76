import { toErrorMessage } from "../../../../base/index.ts";
import { composeOps, DocType, type DocData, type DocOp } from "../../../../commons/index.ts";
import type { DocStore, PageHost } from "../PageHost.ts";
import { isSameWrite } from "../service/records.ts";
import type { DocLock } from "./DocLock.ts";
import type { LastState } from "./lastState.ts";
import { baseOf, type CopyState, type DataChange, type Transition } from "./merge.ts";
import { decodeDocData, type DocRow, type OpRow, toUnownedId } from "./OfflineDb.ts";
import { setAside, type SetAside } from "./setAside.ts";
import { SnapshotEncoder } from "./SnapshotEncoder.ts";
import { applySteps, crossSteps, isEdit, isSent, type Step } from "./steps.ts";

const NO_ROW = -1;
const TOO_LATE = "a closed page left it too late";

function composeChanges(changes: readonly DataChange[]): DataChange {
  return changes.includes("replaced") ? "replaced" : composeOps(changes as DocOp[]);
}

export function changeOf(steps: readonly Step[]): DataChange {
  return composeChanges(steps.map(({ data }) => (isEdit(data) ? data : "replaced")));
}

function toSteps(rows: readonly OpRow[], { syncVer }: DocRow): Step[] {
  return rows.filter(({ ver }) => ver >= syncVer).map(({ id: _id, ver: _ver, ...step }) => step);
}

interface StoredDocOwner {
  /** Other pages have something to read. */
  onLastStateStored(): void;
  /** Text that was set aside is on disk, and waits for a note of its own. */
  onSetAside(): void;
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

  private readonly offlineDb: DocStore;
  private readonly encoder = new SnapshotEncoder();
  private onDisk = this.state;
  private revision = NO_ROW;
  /** The `mtime` of the row that is being written. */
  private writeTime: number | undefined;
  /** The changes of the stored row, and how many revisions of them other pages still need. */
  private storedChanges: DataChange[] = [];
  private oldestBookmark = Infinity;
  private leftAt: number | undefined;
  private unwrittenChanges: DataChange[] = [];
  private unwrittenAside: SetAside[] = [];

  constructor(
    private readonly dbId: string,
    private readonly lock: DocLock,
    private readonly host: PageHost,
    private readonly owner: StoredDocOwner,
  ) {
    this.offlineDb = host.openDb();
  }

  get isDirty(): boolean {
    return (this.state !== this.onDisk || this.unwrittenAside.length > 0) && this.state.data !== null;
  }

  /**
   * Whether a step that has just got its id may go out before the next write. It may not while the disk holds the same
   * edit without that id: after a kill it would be sent a second time under another.
   */
  maySend(step: Step): boolean {
    return isSameWrite(this.onDisk.steps[0], step) || this.onDisk.steps.every(isSent);
  }

  hasOnDisk(lastStep: Step): boolean {
    return this.onDisk.steps.at(-1) === lastStep;
  }

  advance({ state, change, setAside: given }: Transition): void {
    this.state = state;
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
    await this.storeLastState();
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
    const steps = toSteps(rows, row);
    const base = row.syncVer === this.state.syncVer && known ? baseOf(this.state) : undefined;
    this.state = { data, syncVer: row.syncVer, steps, base };
    const isNumberedAsOurs = rows.every(({ ver }, index) => ver === row.syncVer + index);
    this.onDisk = isNumberedAsOurs ? this.state : { ...this.state, syncVer: NO_ROW };
    this.revision = revision;
    this.storedChanges = changes;
    this.leftAt = row.leftAt;
    return change;
  }

  async write(data: DocData): Promise<void> {
    const { state, onDisk, unwrittenAside } = this;
    const { syncVer, steps } = state;
    const revision = this.revision + 1;
    const wanted = revision - this.oldestBookmark;
    const changes = wanted > 0 ? [...this.storedChanges, composeChanges(this.unwrittenChanges)].slice(-wanted) : [];
    let unchangedRows = 0;
    while (syncVer === onDisk.syncVer && steps[unchangedRows] && steps[unchangedRows] === onDisk.steps[unchangedRows])
      unchangedRows++;

    const bytes = this.encoder.encode(data);
    this.snapshotBytes = bytes.byteLength;
    const mtime = (this.writeTime = this.host.now());
    const { dbId: id, leftAt } = this;
    const row = { id, ver: syncVer + steps.length, syncVer, data: bytes, mtime, revision, changes, leftAt };
    try {
      await this.offlineDb.updateDoc(row, steps, unchangedRows, unwrittenAside);
    } finally {
      this.writeTime = undefined;
    }
    this.onDisk = state;
    this.revision = revision;
    this.storedChanges = changes;
    this.unwrittenChanges = [];
    this.unwrittenAside = [];
    await this.lock.setBookmark(revision);
    if (unwrittenAside.length > 0) this.owner.onSetAside();
  }

  /**
   * For a page that ends, with the edits that have not had their turn and the data that they lead to. Tells whether
   * there was anything to leave. Needs no lock.
   */
  leaveLastState(data: DocData | null, unstored: readonly Step[]): boolean {
    const steps = [...this.state.steps, ...unstored];
    if (steps.length === 0 || (unstored.length === 0 && !this.isDirty)) return false;
    this.host.lastStates.set(this.dbId, {
      state: { data, syncVer: this.state.syncVer, steps },
      leftAt: this.host.now(),
      revision: this.revision,
      writeTime: this.writeTime,
      changes: [composeChanges(this.unwrittenChanges), changeOf(unstored)],
      setAside: this.unwrittenAside,
    });
    return true;
  }

  close(): void {
    this.lock.removeBookmark();
    this.offlineDb.destroy();
  }

  /** A copy from the time when they had no owners goes, with its unconfirmed edits, to the first user who opens it. */
  private async adoptUnownedCopy(): Promise<void> {
    const { lastStates } = this.host;
    const unownedId = toUnownedId(this.dbId);
    if (unownedId === this.dbId || !(await this.offlineDb.moveDoc(unownedId, this.dbId))) return;
    const last = lastStates.get(unownedId);
    lastStates.remove(unownedId);
    if (last) lastStates.set(this.dbId, last);
  }

  /** What a page left that others have overtaken since its last turn, as if it had left it after their last write. */
  private async passLaterWrites(last: LastState, row: DocRow): Promise<LastState | undefined> {
    const { state, revision, changes } = last;
    const [unwritten, edit] = changes;
    const missed = (row.revision ?? 0) - revision;
    const later = row.changes ?? [];
    const theirs = decodeDocData(row.data);
    if (unwritten || last.setAside?.length || last.leftAt === undefined || !theirs) return undefined;
    if (missed <= 0 || missed > later.length) return undefined;
    const other = composeChanges(later.slice(-missed));
    if (edit === "replaced" || other === "replaced") return undefined;
    try {
      const { steps } = crossSteps([{ data: edit }], other);
      const data = applySteps(theirs, steps);
      const rows = await this.offlineDb.getOps(this.dbId);
      // Text that was moved meanwhile can't be followed without the document that both sides have changed.
      const lost = setAside(state.data, data, TOO_LATE, [{ data: edit }]);
      return {
        state: { data, syncVer: row.syncVer, steps: [...toSteps(rows, row), ...steps] },
        revision: revision + missed,
        changes: [null, changeOf(steps)],
        setAside: lost && [lost],
      };
    } catch (error) {
      console.error(`OfflineDoc - cannot transform the last edits - ${toErrorMessage(error)}`);
      return undefined;
    }
  }

  /** Makes the write that an ended page could not. */
  private async storeLastState(): Promise<void> {
    const { dbId: id, host } = this;
    const left = host.lastStates.get(id);
    if (!left) return;
    const row = await this.offlineDb.getDoc(id);
    const { leftAt } = left;
    if (leftAt !== undefined && leftAt === row?.leftAt) return host.lastStates.remove(id);
    const last = (row && (await this.passLaterWrites(left, row))) ?? left;
    const revision = row ? (row.revision ?? 0) : NO_ROW;
    const hasLanded = revision === last.revision + 1 && row?.mtime === last.writeTime;
    const { data, syncVer, steps } = last.state;
    if (data && (hasLanded || revision === last.revision)) {
      const changes = [...(row?.changes ?? []), composeChanges(last.changes.slice(hasLanded ? 1 : 0))];
      // Never the time of the write that was under way, or this row would pass for that one.
      const mtime = Math.max(host.now(), (last.writeTime ?? 0) + 1);
      const stored = { id, ver: syncVer + steps.length, syncVer, data: this.encoder.encode(data), mtime, leftAt };
      const given = hasLanded ? [] : last.setAside;
      await this.offlineDb.updateDoc({ ...stored, revision: revision + 1, changes }, steps, 0, given);
      this.owner.onLastStateStored();
      if (given?.length) this.owner.onSetAside();
    } else {
      console.warn("OfflineDoc - the last state of a closed page is out of date");
      const given = setAside(data, row ? decodeDocData(row.data) : null, TOO_LATE, steps);
      if (given) await this.offlineDb.setAside(id, given);
      if (given) this.owner.onSetAside();
    }
    host.lastStates.remove(id);
  }
}
