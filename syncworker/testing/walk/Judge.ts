/** Something that travels as a whole, so that of two changes to it the later upload wins. */
export interface Unit {
  /** What a sync must have finished to have sent it: a knowledge base's guid, or "account". */
  scope: string;
  name: string;
  /** It belongs to a note. Null is one of its values, and no deletion. */
  isPart?: true;
}

/** Null stands for "doesn't exist". */
export type Value = string | null;

interface Change {
  device: string;
  value: Value;
  madeAt: number;
  /** When its device first said that it had synced after making it. It has reached the server in between. */
  sentBy: number;
  /** It may have been dropped with a deleted object, so it is no proof that an older value is gone. */
  doubtful: boolean;
}

const NEVER_MADE: Change = { device: "", value: null, madeAt: 0, sentBy: 0, doubtful: false };

/**
 * A list of all that was changed, which knows nothing of the code under test. It allows a device to show any value
 * but one that a change known to that device has certainly replaced. Times are its own count, not a device's clock.
 */
export class Judge {
  private time = 0;
  private readonly units = new Map<string, { unit: Unit; changes: Change[]; doubtful: boolean; mayVanish?: true }>();
  /** By device and scope: the start of the last successful sync. */
  private readonly caughtUp = new Map<string, number>();

  now(): number {
    return ++this.time;
  }

  record(unit: Unit, device: string, value: Value, doubtful = false): void {
    const entry = this.entry(unit);
    doubtful ||= entry.doubtful && (value !== null || unit.isPart === true);
    entry.changes.push({ device, value, madeAt: this.now(), sentBy: Infinity, doubtful });
  }

  /** For a change that was made on the server itself. */
  recordOnServer(unit: Unit, value: Value): void {
    this.entry(unit).changes.push({ device: "server", value, madeAt: this.now(), sentBy: this.now(), doubtful: false });
  }

  /** A deletion is about: every unsent and every later change of the unit may go with it. */
  doubt(unit: Unit): void {
    this.entry(unit).doubtful = true;
    this.withdraw(unit);
  }

  /** The unit belongs to a note that some device has deleted, so it may go with that note, or come back with it. */
  mayVanish(unit: Unit): void {
    this.doubt(unit);
    this.entry(unit).mayVanish = true;
  }

  /** The unsent changes of one device, or of all, may never be sent. */
  withdraw(unit: Unit, device?: string): void {
    for (const change of this.entry(unit).changes) {
      const unsent = change.sentBy === Infinity && (change.value !== null || unit.isPart);
      if (unsent && (device ?? change.device) === change.device) change.doubtful = true;
    }
  }

  hasUnsent(unit: Unit, device: string): boolean {
    return this.entry(unit).changes.some((change) => change.device === device && change.sentBy === Infinity);
  }

  lastValue(unit: Unit): Value {
    return this.entry(unit).changes.at(-1)?.value ?? null;
  }

  /** The device says that a sync of the scope, begun at `startedAt`, has succeeded. */
  synced(device: string, scope: string, startedAt: number): void {
    this.caughtUp.set(`${device} ${scope}`, startedAt);
    const now = this.now();
    for (const change of this.unitsOf(scope).flatMap((unit) => this.entry(unit).changes)) {
      if (change.device === device && change.madeAt < startedAt) change.sentBy = Math.min(change.sentBy, now);
    }
  }

  unitsOf(scope: string): Unit[] {
    return [...this.units.values()].map(({ unit }) => unit).filter((unit) => unit.scope === scope);
  }

  /** @throws When the device must not show this value. */
  check(unit: Unit, device: string, value: Value): void {
    const { changes, mayVanish } = this.entry(unit);
    if (mayVanish && value === null) return;
    const proofs = changes.filter((change) => !change.doubtful && !(mayVanish && change.value === null));
    const caughtUp = this.caughtUp.get(`${device} ${unit.scope}`) ?? 0;
    const known = proofs.filter((change) => change.device === device || change.sentBy < caughtUp);
    const isReplaced = (old: Change) =>
      known.some((change) => change.madeAt > (change.device === old.device ? old.madeAt : old.sentBy));
    if ([NEVER_MADE, ...changes].some((change) => change.value === value && !isReplaced(change))) return;

    const history = changes.map((change) => JSON.stringify(change)).join("\n");
    throw new Error(`${device}, caught up to ${caughtUp}, shows ${value} as ${unit.name} after:\n${history}`);
  }

  private entry(unit: Unit) {
    const entry = this.units.get(unit.name) ?? { unit, changes: [], doubtful: false };
    this.units.set(unit.name, entry);
    return entry;
  }
}
