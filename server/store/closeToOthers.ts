import { chmodSync, existsSync, lstatSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Leaves the notes to their owner alone where every user of the machine can enter the data folder. In one that is closed
 * to others a group keeps its rights.
 */
export function closeToOthers(dataDir: string): void {
  if ((statSync(dataDir).mode & 0o001) === 0) return;
  const database = join(dataDir, "orvella.db");
  // SQLite gives the files beside it the same rights. One that is there isn't opened: closing it would end its locks.
  if (!existsSync(database)) writeFileSync(database, "", { flag: "a", mode: 0o600 });
  for (const name of ["orvella.db", "orvella.db-wal", "orvella.db-shm", "search", "files"]) {
    const path = join(dataDir, name);
    const stats = lstatSync(path, { throwIfNoEntry: false });
    // Where a link leads, there may be more than ours.
    if (!stats || stats.isSymbolicLink() || (stats.mode & 0o007) === 0) continue;
    try {
      chmodSync(path, stats.mode & 0o7700);
    } catch {
      // Only its owner can, and not every disk knows rights.
    }
  }
}
