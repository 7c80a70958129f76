import { afterEach, expect, test, vi } from "vitest";
import { ChangeClock } from "./ChangeClock.ts";
import { Database } from "./Database.ts";
import { KeyValues } from "./KeyValues.ts";
import { SCHEMA_STEPS } from "./schema.ts";

const HOUR_MS = 3_600_000;

afterEach(() => void vi.useRealTimers());

test.each([
  { clock: "right", hours: 5 },
  { clock: "behind the backup's last change", hours: -5 },
])("no number that was lost with a newer database comes twice, whose clock is $clock", ({ hours }) => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const db = new Database(":memory:");
  db.migrate("server", SCHEMA_STEPS);
  const backedUp = new KeyValues(db, new ChangeClock(db)).set("user", "folders", "");
  const lost = backedUp + 2 * HOUR_MS;

  vi.setSystemTime(backedUp + hours * HOUR_MS);
  const clock = new ChangeClock(db);
  expect(new KeyValues(db, clock).set("user", "folders", "")).toBeGreaterThan(lost);
  expect([clock.gapAround(lost), clock.gapAround(backedUp)]).toEqual([expect.anything(), undefined]);
});

test("a backup from after a start whose clock stood behind can be put back, too", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const day = Date.now();
  const startAt = (hours: number, db: Database) => {
    vi.setSystemTime(day + hours * HOUR_MS);
    const clock = new ChangeClock(db);
    return { clock, given: new KeyValues(db, clock).set("user", "folders", "") };
  };
  const [lost, backup] = [new Database(":memory:"), new Database(":memory:")];
  for (const db of [lost, backup]) {
    db.migrate("server", SCHEMA_STEPS);
    for (const hours of [0, -1]) startAt(hours, db);
  }
  startAt(24, lost);
  const seen = startAt(48, lost).given;

  const { clock, given } = startAt(72, backup);
  expect(given).toBeGreaterThan(seen);
  expect(clock.gapAround(seen)).toBeDefined();
});
