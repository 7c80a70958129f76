import type { Database } from "./Database.ts";

/** Numbers that this database has never given, both ends excluded. */
export interface NumberGap {
  after: number;
  before: number;
}

/** More than can lie between a backup's last change and the last one that was lost. */
const LONGEST_LOSS_MS = 365 * 86_400_000;

/**
 * Numbers the changes that clients follow, by their time. So no number comes twice, not even after an older database
 * was put back from a backup; and a device that has seen one that this database never gave knows more than we do.
 */
export class ChangeClock {
  private readonly start: number;
  /** A whole number of longest losses. */
  private readonly ahead: number;

  constructor(private readonly db: Database) {
    const last = db.number(
      "SELECT max(n) AS n FROM (SELECT max(version) AS n FROM counters UNION SELECT max(version) FROM keyValues)",
    );
    // A clock that stands behind our own last change can't tell which numbers were given after it, and then lost. The
    // numbers then run ahead of the time, but still with it: a backup from such a day may be put back, too.
    const now = Date.now();
    this.ahead = now > last ? 0 : (Math.floor((last - now) / LONGEST_LOSS_MS) + 1) * LONGEST_LOSS_MS;
    this.start = now + this.ahead;
    db.upsert("numberGaps", { lastGiven: last, nextGiven: this.start });
  }

  next(previous: number): number {
    return Math.max(Date.now() + this.ahead, this.start, previous + 1);
  }

  gapAround(number: number): NumberGap | undefined {
    const sql = `SELECT lastGiven AS "after", nextGiven AS "before" FROM numberGaps WHERE lastGiven < ? AND nextGiven > ?`;
    return this.db.get(sql, number, number);
  }
}
