import { accessSync, constants, existsSync, mkdirSync, readdirSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import Sqlite from "libsql";
import { explainFault, isDamage } from "./explainFault.ts";
import { FORGET_FORMER_INDEX } from "./schema.ts";

/**
 * The folder that holds everything of a server, in that server's hands alone until it closes or its process ends.
 * @throws Error with a line for whoever runs the server when it would show less than is in the folder.
 */
export class DataFolder {
  private readonly databasePath: string;
  private readonly filesPath: string;
  /** An open transaction keeps other servers away. What it stores at the end is how the database looked then. */
  private readonly lock: Sqlite.Database;

  constructor(private readonly path: string) {
    this.databasePath = join(path, "orvella.db");
    this.filesPath = join(path, "files");
    try {
      mkdirSync(path, { recursive: true, mode: 0o700 });
      // The driver doesn't say why it can't open a file: somebody else may have put back a backup, which is theirs then.
      accessSync(path, constants.W_OK);
      this.lock = takeLock(join(path, "server.lock"));
    } catch (error) {
      const isTaken = (error as { code?: string }).code === "SQLITE_BUSY";
      throw new Error(isTaken ? `Another server is using ${path}.` : this.refusal(error), { cause: error });
    }
    this.use(() => this.check());
  }

  /** @param isClean The database has been closed in good order. */
  release(isClean: boolean): void {
    if (isClean) {
      this.lock.prepare("INSERT OR REPLACE INTO cleanStop VALUES (1, ?)").run(this.databaseState());
    }
    // Closing alone would not do: the driver's prepared statements keep a connection alive.
    this.lock.exec("COMMIT");
    this.lock.close();
  }

  /** Gives what `open` makes of the folder's content, or says why that can't be. */
  use<Content>(open: () => Content): Content {
    try {
      return open();
    } catch (error) {
      this.release(false);
      throw new Error(this.refusal(error), { cause: error });
    }
  }

  refusal(error: unknown): string {
    return `The server can't use ${this.path}: ${explainFault(error) ?? (error as Error).message}.`;
  }

  private check(): void {
    const { size = 0 } = statSync(this.databasePath, { throwIfNoEntry: false }) ?? {};
    if (size > 0 && this.isFilled()) return;
    if (existsSync(this.filesPath) && readdirSync(this.filesPath).length > 0)
      throw new Error("its database is empty or missing, but there are files. Put the database back from a backup");
  }

  private isFilled(): boolean {
    accessSync(this.databasePath, constants.R_OK | constants.W_OK);
    const database = new Sqlite(this.databasePath);
    try {
      const [last] = this.lock.prepare("SELECT state FROM cleanStop").all() as { state: string }[];
      // Reading it all takes seconds in a large one, and is needed only after something else than a clean stop.
      if (last?.state !== this.databaseState()) checkNotes(database);
      return database.prepare("SELECT 1 FROM sqlite_master LIMIT 1").all().length > 0;
    } finally {
      database.close();
    }
  }

  private databaseState(): string {
    const { size, mtimeMs } = statSync(this.databasePath);
    return `${size} ${mtimeMs}`;
  }
}

/** Takes out what is damaged when it is nothing of the notes: the former index of the search, or an unused page. */
function checkNotes(database: Sqlite.Database): void {
  database.exec(`BEGIN; ${FORGET_FORMER_INDEX}`);
  const isAllSound = isSound(database);
  database.exec("ROLLBACK");
  if (isAllSound) return;

  const tables = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'noteWords%'";
  const names = (database.prepare(tables).all() as { name: string }[]).map(({ name }) => name);
  if (!names.every((name) => isSound(database, name))) throw Object.assign(new Error(), { code: "SQLITE_CORRUPT" });
  database.exec(`
    PRAGMA secure_delete = ON;
    ${FORGET_FORMER_INDEX}
    PRAGMA writable_schema = ON;
    DELETE FROM sqlite_schema WHERE tbl_name LIKE 'noteWords%';
    PRAGMA writable_schema = RESET;
    VACUUM;`);
}

function isSound(database: Sqlite.Database, table = "1"): boolean {
  try {
    const [result] = database.prepare(`PRAGMA quick_check(${table})`).all() as { quick_check: string }[];
    return result?.quick_check === "ok";
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  }
}

function takeLock(path: string): Sqlite.Database {
  const lock = new Sqlite(path);
  try {
    lock.exec(`PRAGMA busy_timeout = 0;
      CREATE TABLE IF NOT EXISTS cleanStop (id INTEGER PRIMARY KEY, state TEXT NOT NULL);
      BEGIN EXCLUSIVE;
      SELECT state FROM cleanStop;`);
    return lock;
  } catch (error) {
    lock.close();
    if (!isDamage(error)) throw error;
    // Nothing in it would be missed, and no backup is needed for it.
    truncateSync(path);
    return takeLock(path);
  }
}
