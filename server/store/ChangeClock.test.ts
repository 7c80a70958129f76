import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { ChangeClock } from "./ChangeClock.ts";
import { Database } from "./Database.ts";
import { KeyValues } from "./KeyValues.ts";
import { SCHEMA_STEPS } from "./schema.ts";

const HOUR_MS = 3_600_000;

/** Hours on the server's clock since the first start. At "backup" and "restore" the stopped server's file is copied. */
type Life = (number | "backup" | "restore")[];

test.each<{ name: string; life: Life }>([
  { name: "with a right clock", life: [0, "backup", 2, "restore", 5] },
  { name: "with a clock behind the backup's last change", life: [0, "backup", 2, "restore", -5] },
  { name: "from before a start whose clock stood behind", life: [0, "backup", -1, 24, 48, "restore", 72] },
  { name: "from after a start whose clock stood behind", life: [0, -1, "backup", 24, 48, "restore", 72] },
  {
    name: "after one that was put back with a clock behind",
    life: [0, "backup", 2, "restore", -5, 24, "backup", 48, "restore", 72],
  },
])("a backup is noticed that is put back $name", async ({ life }) => {
  const folder = mkdtempSync(join(tmpdir(), "orvella-clock-"));
  const [path, backupPath] = [join(folder, "orvella.db"), join(folder, "backup.db")];
  onTestFinished(() => {
    vi.useRealTimers();
    rmSync(folder, { recursive: true });
  });
  vi.useFakeTimers({ toFake: ["Date"] });
  const day = Date.now();
  let lost = 0;
  let [backedUp, given] = [0, 0];
  for (const event of life) {
    if (event === "backup") {
      copyFileSync(path, backupPath);
      backedUp = given;
    } else if (event === "restore") {
      lost = given;
      rmSync(path);
      copyFileSync(backupPath, path);
    } else {
      vi.setSystemTime(day + event * HOUR_MS);
      const db = new Database(path);
      db.migrate("server", SCHEMA_STEPS);
      const clock = new ChangeClock(db);
      given = new KeyValues(db, clock).set("user", "folders", String(event));
      if (life.indexOf(event) === life.length - 1) {
        expect(given).toBeGreaterThan(lost);
        expect([clock.gapAround(lost), clock.gapAround(backedUp)]).toEqual([expect.anything(), undefined]);
      }
      await db.close();
    }
  }
});
