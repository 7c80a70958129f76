/** Something that travels as a whole, so that of two changes to it the later upload wins. */
export interface Unit {
  /** What a sync must have finished to have sent it: a knowledge base's guid, or "account". */
  scope: string;
  name: string;
  /** It belongs to a note. Null is one of its values, and no deletion. */
  isPart?: true;
  /** What several devices have made of it at once is put together, or kept apart. */
  isMerged?: true;
}

/** Null stands for "doesn't exist". */
export type Value = string | null;

interface Change {
  device: string;
  value: Value;
  madeAt: number;
  /** When its device first said that it had synced after making it. It has reached the server in between. */
  sentBy: number;
  /** What others had sent by then, its device knew. */
  knewAll: number;
  /** It may have been dropped with a deleted object, so it is no proof that an older value is gone. */
  doubtful: boolean;
}

const NEVER_MADE: Change = { device: "", value: null, madeAt: 0, sentBy: 0, knewAll: 0, doubtful: false };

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
    const knewAll = this.caughtUpTo(device, unit);
    entry.changes.push({ device, value, madeAt: this.now(), sentBy: Infinity, knewAll, doubtful });
  }

  /** For a change that was made on the server itself. */
  recordOnServer(unit: Unit, value: Value): void {
    const [madeAt, sentBy] = [this.now(), this.now()];
    this.entry(unit).changes.push({ device: "server", value, madeAt, sentBy, knewAll: madeAt, doubtful: false });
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

  /**
   * @param isFrom Whether a change may have brought the value.
   * @throws When the device must not show this value.
   */
  check(unit: Unit, device: string, value: Value, isFrom = (made: Value) => made === value): void {
    const { changes, mayVanish } = this.entry(unit);
    if (mayVanish && value === null) return;
    const proofs = changes.filter((change) => !change.doubtful && !(mayVanish && change.value === null));
    const caughtUp = this.caughtUpTo(device, unit);
    const known = proofs.filter((change) => change.device === device || change.sentBy < caughtUp);
    // Of a line that one device has replaced while another wrote in it, all may stay.
    const isAlone = ({ device: writer, knewAll, sentBy }: Change) =>
      !changes.some((other) => other.device !== writer && other.sentBy > knewAll && other.madeAt < sentBy);
    const certain = unit.isMerged ? known.filter(isAlone) : known;
    const isReplaced = (old: Change) =>
      certain.some((change) => change.madeAt > (change.device === old.device ? old.madeAt : old.sentBy));
    if ([NEVER_MADE, ...changes].some((change) => isFrom(change.value) && !isReplaced(change))) return;

    const history = changes.map((change) => JSON.stringify(change)).join("\n");
    throw new Error(`${device}, caught up to ${caughtUp}, shows ${value} as ${unit.name} after:\n${history}`);
  }

  private caughtUpTo(device: string, { scope }: Unit): number {
    return this.caughtUp.get(`${device} ${scope}`) ?? 0;
  }

  private entry(unit: Unit) {
    const entry = this.units.get(unit.name) ?? { unit, changes: [], doubtful: false };
    this.units.set(unit.name, entry);
    return entry;
  }
}
