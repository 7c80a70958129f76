import { statSync } from "node:fs";
import Sqlite from "libsql";
import { isDamage } from "./explainFault.ts";
import { Flusher } from "./Flusher.ts";

/** No booleans: the driver ends the process when it meets one. */
type SqlValue = string | number | null | Uint8Array;

/** Calls are synchronous, so that everybody waits while another program holds the database. */
const MAX_WAIT_MS = 1000;
/** Pages that gather beside the database before they are moved into it, which takes longer than anything else here. */
const PAGES_BESIDE = 4000;

interface Turn {
  committed: Promise<void>;
  /** Without an error it has been committed. */
  end(error?: unknown): void;
}

/**
 * The server's SQLite database. Every call is synchronous. A commit survives the end of the process at once, and the
 * end of the machine's power when `flushed` has resolved: nobody is told before that their change is stored.
 */
export class Database {
  /** Names the file itself: its copy has another one. */
  readonly fileId: string;
  private readonly connection: Sqlite.Database;
  private readonly statements = new Map<string, Sqlite.Statement>();
  private readonly flusher: Flusher | undefined;
  private depth = 0;
  private closed = false;
  /** The open transaction that holds everything of this turn of the event loop: a commit costs more than most changes. */
  private turn: Turn | undefined;
  /** Called for an error that says that the file is damaged. Writing on would spread the damage. */
  onDamage: (error: unknown) => void = () => {};

  constructor(path: string) {
    this.connection = new Sqlite(path);
    this.connection.exec(`
      PRAGMA busy_timeout = ${MAX_WAIT_MS};
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      PRAGMA wal_autocheckpoint = ${PAGES_BESIDE};
      PRAGMA foreign_keys = ON;
      PRAGMA secure_delete = ON;
      PRAGMA cache_size = -32000;
      CREATE TABLE IF NOT EXISTS migrations (area TEXT PRIMARY KEY, steps INTEGER NOT NULL);`);
    const { ino, birthtimeMs } = statSync(path, { throwIfNoEntry: false }) ?? {};
    this.fileId = `${ino} ${birthtimeMs}`;
    if (path !== ":memory:") this.flusher = new Flusher(`${path}-wal`);
  }

  /** Resolves when the changes of this turn are committed. */
  async committed(): Promise<void> {
    await this.turn?.committed;
  }

  /** Resolves when everything committed until now is on the disk. */
  async flushed(): Promise<void> {
    await this.committed();
    await this.flusher?.flushed();
  }

  // oxlint-disable-next-line typescript/no-unnecessary-type-parameters -- only the caller knows what its SQL selects
  get<Row>(sql: string, ...params: SqlValue[]): Row | undefined {
    const row = this.attempt(() => this.prepare(sql).get(bindable(params))) as
      | (Row & { _metadata?: unknown })
      | undefined;
    delete row?.["_metadata"]; // The driver adds its timings to single rows.
    return row;
  }

  all<Row>(sql: string, ...params: SqlValue[]): Row[] {
    return this.attempt(() => this.prepare(sql).all(bindable(params))) as Row[];
  }

  /** The number that `sql` selects as `n`; 0 for no row or null. */
  number(sql: string, ...params: SqlValue[]): number {
    return this.get<{ n: number | null }>(sql, ...params)?.n ?? 0;
  }

  /** @returns how many rows changed. */
  run(sql: string, ...params: SqlValue[]): number {
    const { changes } = this.attempt(() => this.prepare(sql).run(bindable(params)));
    if (changes > 0) this.flusher?.noteChange();
    return changes;
  }

  /** Inserts `row`, whose keys are column names written in our code, never taken from a request. */
  insert<Row extends Record<keyof Row, SqlValue>>(table: string, row: Row, onConflict = ""): void {
    const columns = Object.keys(row);
    const sql = `INSERT INTO ${table} (${columns.join()}) VALUES (${columns.map(() => "?").join()}) ${onConflict}`;
    this.run(sql, ...Object.values<SqlValue>(row));
  }

  /** Like `insert`, but a row with the same key takes the given values and keeps its others. */
  upsert<Row extends Record<keyof Row, SqlValue>>(table: string, row: Row): void {
    const assignments = Object.keys(row).map((column) => `${column} = excluded.${column}`);
    this.insert(table, row, `ON CONFLICT DO UPDATE SET ${assignments.join()}`);
  }

  /** Runs `work` wholly or not at all. It must not await anything. Transactions nest. */
  transaction<T>(work: () => T): T {
    if (this.depth === 0 && !this.turn) this.beginTurn();
    this.exec("SAVEPOINT nested");
    this.depth++;
    try {
      const result = work();
      this.exec("RELEASE nested");
      return result;
    } catch (error) {
      // After some failures, a full disk for one, SQLite has rolled back everything by itself.
      if (this.turn) this.exec("ROLLBACK TO nested; RELEASE nested");
      throw error;
    } finally {
      this.depth--;
      if (this.depth === 0 && !this.flusher) this.endTurn();
    }
  }

  private beginTurn(): void {
    this.exec("BEGIN IMMEDIATE");
    let end: Turn["end"] = () => {};
    const committed = new Promise<void>((resolve, reject) => {
      end = (error) => (error === undefined ? resolve() : reject(error as Error));
    });
    committed.catch(() => {}); // Whoever waits for it hears of the failure.
    this.turn = { committed, end };
    setImmediate(() => this.endTurn());
  }

  private endTurn(): void {
    const { turn } = this;
    if (!turn) return;
    try {
      this.exec("COMMIT");
      this.turn = undefined;
      this.flusher?.noteChange();
      turn.end();
    } catch (error) {
      this.loseTurn(error);
    }
  }

  private loseTurn(error: unknown): void {
    if (this.connection.inTransaction) this.connection.exec("ROLLBACK");
    this.turn?.end(error);
    this.turn = undefined;
  }

  /** Runs those of an area's `steps` that this database has not seen. Steps are only ever appended. */
  migrate(area: string, steps: readonly string[]): void {
    this.transaction(() => {
      const done = this.number("SELECT steps AS n FROM migrations WHERE area = ?", area);
      if (done > steps.length) throw new Error("The database was written by a newer version of the server.");
      for (const step of steps.slice(done)) this.exec(step);
      if (done < steps.length) this.upsert("migrations", { area, steps: steps.length });
    });
  }

  /** Moves everything into the database's one file. Beside it, old pages would keep what has been deleted since. */
  clearLog(): void {
    this.endTurn();
    this.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  }

  /** Leaves the database whole in its one file, as a copy of that file needs it. */
  async close(): Promise<void> {
    if (this.closed) return;
    this.endTurn();
    this.closed = true;
    await this.flusher?.close();
    try {
      this.connection.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    } finally {
      this.statements.clear();
      this.connection.close();
    }
  }

  private exec(sql: string): void {
    this.assertOpen();
    this.attempt(() => this.connection.exec(sql));
  }

  private attempt<Result>(call: () => Result): Result {
    try {
      return call();
    } catch (error) {
      if (isDamage(error)) this.onDamage(error);
      if (this.turn && !this.connection.inTransaction) this.loseTurn(error);
      throw error;
    }
  }

  private prepare(sql: string): Sqlite.Statement {
    this.assertOpen();
    let statement = this.statements.get(sql);
    if (!statement) this.statements.set(sql, (statement = this.connection.prepare(sql)));
    return statement;
  }

  /** The driver would end the process instead of throwing. */
  private assertOpen(): void {
    if (this.closed) throw new Error("The database is closed.");
  }
}

function bindable(params: SqlValue[]): SqlValue[] {
  return params.map((value) => {
    // The driver reads a text only as far as its first NUL.
    if (typeof value === "string") return value.replaceAll("\0", "\uFFFD");
    if (value === null || typeof value === "number") return value;
    if (value instanceof Uint8Array) return Buffer.from(value.buffer, value.byteOffset, value.length);
    throw new TypeError(`A ${typeof value} can't be stored.`);
  });
}
