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
  /** The first number that this start may give. */
  private readonly start: number;
  /** How far the numbers run before the time. */
  private readonly ahead: number;

  constructor(private readonly db: Database) {
    const last = db.number(
      "SELECT max(n) AS n FROM (SELECT max(version) AS n FROM counters UNION SELECT max(version) FROM keyValues)",
    );
    const lastStart = "SELECT ahead, file FROM numberGaps ORDER BY lastGiven DESC LIMIT 1";
    const before = db.get<{ ahead: number; file: string | null }>(lastStart);
    let ahead = before?.ahead ?? 0;
    const behind = last - (Date.now() + ahead);
    // A clock that stands behind our own last change doesn't matter, unless this file is a copy: it can't tell which
    // numbers were given after the copy was made, and then lost.
    if (behind >= 0 && before?.file !== db.fileId)
      ahead += (Math.floor(behind / LONGEST_LOSS_MS) + 1) * LONGEST_LOSS_MS;
    this.ahead = ahead;
    this.start = Math.max(Date.now() + ahead, last + 1);
    db.upsert("numberGaps", { lastGiven: last, nextGiven: this.start, ahead, file: db.fileId });
  }

  next(previous: number): number {
    return Math.max(Date.now() + this.ahead, this.start, previous + 1);
  }

  gapAround(number: number): NumberGap | undefined {
    const sql = `SELECT lastGiven AS "after", nextGiven AS "before" FROM numberGaps WHERE lastGiven < ? AND nextGiven > ?`;
    return this.db.get(sql, number, number);
  }
}
