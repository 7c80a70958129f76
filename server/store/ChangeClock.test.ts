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
