import type { Database } from "./Database.ts";

/** Numbers that this database has never given, both ends excluded. */
export interface NumberGap {
  after: number;
  before: number;
}

/**
 * Numbers the changes that clients follow, by their time. So no number comes twice, not even after an older database
 * was put back from a backup; and a device that has seen one that this database never gave knows more than we do.
 */
export class ChangeClock {
  private readonly start: number;

  constructor(private readonly db: Database) {
    const last = db.number(
      "SELECT max(n) AS n FROM (SELECT max(version) AS n FROM counters UNION SELECT max(version) FROM keyValues)",
    );
    this.start = Math.max(Date.now(), last + 1);
    db.upsert("numberGaps", { lastGiven: last, nextGiven: this.start });
  }

  next(previous: number): number {
    return Math.max(Date.now(), this.start, previous + 1);
  }

  gapAround(number: number): NumberGap | undefined {
    const sql = `SELECT lastGiven AS "after", nextGiven AS "before" FROM numberGaps WHERE lastGiven < ? AND nextGiven > ?`;
    return this.db.get(sql, number, number);
  }
}
