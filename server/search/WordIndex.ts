import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, rmSync, statfsSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as rest } from "node:timers/promises";
import type { Log } from "../Log.ts";
import { Database } from "../store/Database.ts";
import { spaced } from "./unspaced.ts";

const TABLES = `
CREATE VIRTUAL TABLE noteWords USING fts5 (
  kb, title, text, content = '', contentless_delete = 1,
  tokenize = "unicode61 remove_diacritics 2 categories 'L* M* N* Co'");
CREATE TABLE state (mark TEXT NOT NULL, hasLostNotes INTEGER NOT NULL DEFAULT 0);`;
/** Of the index's file. It changes with the form that words have in there: no server, older or newer, takes another's. */
const FILE_ENDING = ".db4";
/** From this number on, SQLite keeps in the index's table "data" which notes are deleted whose words are still there. */
const FIRST_DELETION = 2 ** 53;
/** Of a knowledge base, a title and a text. */
const WEIGHTS = "0.0, 10.0, 1.0";

/** Who writes changes a note again and again. A search doesn't wait for this. */
const FOLLOW_DELAY_MS = 10_000;
const NOTES_PER_BATCH = 1000;
/** Between two parts of any longer work the server answers others, for as long as the part took. */
const PART_MS = 10;
const PAGES_PER_MERGE = 16;
const ROWS_PER_DELETION = 50;
/** While the index lacks more than that, a search goes over the texts. */
const MAX_AWAITED_NOTES = 200;
const MAX_AWAITED_BYTES = 4_000_000;
const MAX_CLOSE_MS = 8000;
/** An index may become as large as the texts, and needs as much again while it is merged. */
const ROOM_PER_BYTE = 3;

/**
 * The words of all notes. They lie in a file of their own, which holds nothing that the notes' database lacks: whatever
 * happens to that file, it is thrown away and made anew, and searches go over the texts meanwhile.
 *
 * Triggers list in `textChanges` which notes have changed, and one leaves that list when its words are on the disk. So
 * the end of the process or of the power costs nothing. The file bears one of the marks in `wordMarks`, by which it is
 * known to belong to these notes, and not to an older or newer copy of them. When a new one is made, all notes are listed.
 */
export class WordIndex {
  private file: Database | undefined;
  /** Since the index was complete, or since the last tidying. */
  private failures = 0;
  private timer: NodeJS.Timeout | undefined;
  private following: Promise<unknown> = Promise.resolve();
  private completing: Promise<unknown> = Promise.resolve();
  /** By `performance.now()`. Set when the server stops. */
  private deadline = Infinity;
  /** How many notes have lost their words since the start. */
  private losses = 0;

  constructor(
    private readonly db: Database,
    private readonly folder: string,
    private readonly log: Log,
  ) {}

  followSoon(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      void this.follow();
    }, FOLLOW_DELAY_MS);
  }

  /**
   * The notes that hold all `phrases`, as the JSON of pairs of an id and a rank, of which the lowest is the best.
   * @returns Nothing when only the texts can tell.
   */
  async find(kbGuid: string, phrases: string[]): Promise<string | undefined> {
    if (await this.attempt(() => this.hasMuchToFollow())) return undefined;
    await this.follow();
    const query = `kb : ${kbWord(kbGuid)} AND {title text} : (${phrases.join(" AND ")})`;
    const sql = `SELECT json_group_array(json_array(rowid, rank)) AS hits FROM noteWords
      WHERE noteWords MATCH ? AND rank MATCH 'bm25(${WEIGHTS})'`;
    return this.attempt((file) => file.get<{ hits: string }>(sql, query)?.hits);
  }

  /** Makes the index complete, and takes the words of deleted texts off the disk. */
  tidy(): Promise<unknown> {
    this.failures = 0;
    return this.complete();
  }

  /**
   * Backups are made now, and must not hold the words of notes that are gone. An index that can't lose them in time is
   * removed. Everything else has time until the next start.
   */
  async close(): Promise<void> {
    clearTimeout(this.timer);
    this.deadline = 0; // Whatever is running ends with its part.
    await Promise.all([this.completing, this.following]);
    this.deadline = performance.now() + MAX_CLOSE_MS;
    await this.attempt(async (file) => {
      const lost = this.db.all<{ noteId: number }>(`SELECT DISTINCT noteId FROM textChanges
        LEFT JOIN noteTexts USING (noteId) WHERE ifnull(octet_length(text), 0) = 0`);
      if (lost.length > 0) await this.renewMark(file);
      file.transaction(() => lost.forEach(({ noteId }) => this.put(file, noteId)));
      await file.committed();
      if (hasLostNotes(file)) await this.merge(file);
      if (hasLostNotes(file)) this.giveUp();
      else await file.close();
    });
  }

  private complete(): Promise<unknown> {
    return (this.completing = this.completing.then(async () => {
      await this.dropFormerIndex().catch((error: unknown) => this.log.error("dropping the former index failed", error));
      await this.follow();
      await this.attempt(async (file) => {
        await this.merge(file);
        this.failures = 0;
      });
    }));
  }

  /** Takes over what has changed until now. */
  private follow(): Promise<unknown> {
    return (this.following = this.following.then(() => this.attempt((file) => this.takeOver(file))));
  }

  private async takeOver(file: Database): Promise<void> {
    const last = this.db.number("SELECT max(id) AS n FROM textChanges");
    const nextBatch = `SELECT max(id) AS end, json_group_array(DISTINCT noteId) AS noteIds
      FROM (SELECT id, noteId FROM textChanges WHERE id <= ? ORDER BY id LIMIT ${NOTES_PER_BATCH})`;
    for (;;) {
      const batch = this.db.get<{ end: number | null; noteIds: string }>(nextBatch, last);
      if (!batch?.end) return;
      const waiting = JSON.parse(batch.noteIds) as number[];
      const mark = await this.renewMark(file);
      const isDone = await this.inParts(file, () => {
        const noteId = waiting.pop();
        if (noteId !== undefined) this.put(file, noteId);
        return waiting.length > 0;
      });
      // Also the texts themselves, which may have changed since.
      await Promise.all([file.flushed(), this.db.flushed()]);
      if (!isDone || file !== this.file) return;
      this.db.transaction(() => {
        this.db.run("DELETE FROM textChanges WHERE id <= ?", batch.end);
        this.db.run("DELETE FROM wordMarks WHERE mark != ?", mark);
      });
    }
  }

  /** Comes before each change, so that an older copy of the notes doesn't take the file for its own. */
  private async renewMark(file: Database): Promise<string> {
    const mark = randomUUID();
    this.db.insert("wordMarks", { mark });
    await this.db.flushed();
    file.run("UPDATE state SET mark = ?", mark);
    return mark;
  }

  private put(file: Database, noteId: number): void {
    const sql = "SELECT kbGuid, title, text FROM noteTexts JOIN notes ON id = noteId WHERE noteId = ?";
    const note = this.db.get<{ kbGuid: string; title: string; text: string }>(sql, noteId);
    // "sz" holds the numbers of words: of the knowledge base, the title and the text.
    const indexed = "SELECT substr(sz, 3) != x'00' AS hasText FROM noteWords_docsize WHERE id = ?";
    const former = file.get<{ hasText: number }>(indexed, noteId);
    // Deleted, or encrypted.
    if (note ? former?.hasText && !note.text : former) {
      file.run("UPDATE state SET hasLostNotes = 1");
      this.losses++;
    }
    file.run("DELETE FROM noteWords WHERE rowid = ?", noteId);
    if (!note) return;
    const { kbGuid, title, text } = note;
    file.insert("noteWords", { rowid: noteId, kb: kbWord(kbGuid), title: spaced(title), text: spaced(text) });
  }

  /**
   * Writes the index anew, without the words that are deleted by now. What people delete meanwhile waits for the next
   * tidying: there is always some more.
   */
  private async merge(file: Database): Promise<void> {
    const changes = () => file.number("SELECT total_changes() AS n");
    const { losses } = this;
    // The parts of the index that are there now. A new one may get the number of one that has just gone.
    let segments = file.all<{ segid: number }>("SELECT DISTINCT segid FROM noteWords_idx");
    let pages = -PAGES_PER_MERGE; // A negative number begins, and a positive one goes on.
    await this.inParts(file, () => {
      if (segments.length === 0 || !hasDeletions(file)) {
        if (losses === this.losses) file.run("UPDATE state SET hasLostNotes = 0 WHERE hasLostNotes");
        return false;
      }
      const before = changes();
      file.run("INSERT INTO noteWords (noteWords, rank) VALUES ('merge', ?)", pages);
      const hasWorked = changes() - before > 1;
      const isStuck = !hasWorked && pages < 0;
      pages = hasWorked ? PAGES_PER_MERGE : -PAGES_PER_MERGE;
      segments = segments.filter(({ segid }) => file.get("SELECT 1 FROM noteWords_idx WHERE segid = ?", segid));
      return !isStuck;
    });
    file.clearLog();
  }

  /** @returns false when the server stops before the work is done. */
  private async inParts(db: Database, work: () => boolean): Promise<boolean> {
    for (let goesOn = true; goesOn;) {
      const start = performance.now();
      if (start > this.deadline) return false;
      db.transaction(() => {
        do goesOn = work();
        while (goesOn && performance.now() < start + PART_MS);
      });
      await db.committed();
      if (goesOn && this.deadline === Infinity) await rest(performance.now() - start);
    }
    return true;
  }

  private hasMuchToFollow(): boolean {
    const sql = `SELECT count(*) = ${MAX_AWAITED_NOTES} OR total(octet_length(text)) > ${MAX_AWAITED_BYTES} AS n
      FROM (SELECT noteId FROM textChanges LIMIT ${MAX_AWAITED_NOTES}) LEFT JOIN noteTexts USING (noteId)`;
    return this.db.number(sql) === 1;
  }

  /** Whatever goes wrong with the index, a search takes longer, and nothing else fails. */
  private async attempt<Result>(work: (file: Database) => Result | Promise<Result>): Promise<Result | undefined> {
    if (this.failures > 1) return undefined;
    let { file } = this;
    try {
      file = this.file ??= this.open();
      return await work(file);
    } catch (error) {
      if (file !== this.file) return undefined; // It has been given up meanwhile.
      this.log.error("the search's index failed", error);
      this.giveUp();
      // Once. On a full disk, say, it would fail again and again, and take the room that the notes need.
      if (++this.failures === 1 && this.deadline === Infinity) void this.complete();
      return undefined;
    }
  }

  private giveUp(): void {
    void this.file?.close().catch(() => {}); // Nothing in it is needed.
    this.file = undefined;
    try {
      this.removeFiles();
    } catch (error) {
      this.log.error("removing the search's index failed", error);
    }
  }

  private removeFiles(): void {
    // The driver may keep a closed file open for long, and with it its room on the disk.
    for (const name of this.listFiles()) if (!name.endsWith("-shm")) truncateSync(join(this.folder, name));
    try {
      rmSync(this.folder, { recursive: true, force: true });
    } catch (error) {
      // There, an open file can't be deleted. It is empty now, and goes with the next index.
      if (process.platform !== "win32") throw error;
    }
  }

  private open(): Database {
    const [name, ...others] = this.listFiles().filter((file) => file.endsWith(FILE_ENDING));
    const file = name && others.length === 0 ? this.openOurs(join(this.folder, name)) : undefined;
    return file ?? this.makeAnew();
  }

  private openOurs(path: string): Database | undefined {
    try {
      const file = new Database(path);
      const { mark = "" } = file.get<{ mark: string }>("SELECT mark FROM state") ?? {};
      if (this.db.get("SELECT 1 FROM wordMarks WHERE mark = ?", mark)) return file;
      void file.close().catch(() => {});
    } catch {
      // It is damaged.
    }
    return undefined;
  }

  /** Under a name of its own: the driver may keep the former file open, and delete its log by name when it closes it. */
  private makeAnew(): Database {
    this.removeFiles();
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const { bavail, bsize } = statfsSync(this.folder);
    const bytes = this.db.number("SELECT total(octet_length(text)) AS n FROM noteTexts");
    if (bavail * bsize < bytes * ROOM_PER_BYTE) throw Object.assign(new Error(), { code: "ENOSPC" });
    const file = new Database(join(this.folder, randomUUID() + FILE_ENDING));
    file.migrate("words", [TABLES]);
    const mark = randomUUID();
    this.db.transaction(() => {
      this.db.insert("wordMarks", { mark });
      const unlisted = "SELECT noteId FROM noteTexts WHERE noteId NOT IN (SELECT noteId FROM textChanges)";
      this.db.run(`INSERT INTO textChanges (noteId) ${unlisted}`);
    });
    file.insert("state", { mark });
    return file;
  }

  private listFiles(): string[] {
    try {
      return readdirSync(this.folder);
    } catch {
      return []; // There is no such folder.
    }
  }

  /** Earlier versions had it in the notes' database. Dropping all at once would hold up everybody. */
  private async dropFormerIndex(): Promise<void> {
    const tables = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name LIKE 'noteWords%'";
    for (const { name } of this.db.all<{ name: string }>(tables)) {
      const isLarge = /_(?:content|data)$/.test(name);
      const part = `DELETE FROM ${name} WHERE id IN (SELECT id FROM ${name} LIMIT ${ROWS_PER_DELETION})`;
      if (isLarge) await this.inParts(this.db, () => this.deadline === Infinity && this.db.run(part) > 0);
      if (this.deadline < Infinity) return;
      this.db.run(`DROP TABLE ${name}`);
    }
  }
}

/** Deleted or encrypted ones, whose words are still in the file. */
function hasLostNotes(file: Database): boolean {
  return file.number("SELECT hasLostNotes AS n FROM state") === 1;
}

function hasDeletions(file: Database): boolean {
  return file.get("SELECT 1 FROM noteWords_data WHERE id >= ?", FIRST_DELETION) !== undefined;
}

/** One word for the index. */
function kbWord(kbGuid: string): string {
  return `kb${kbGuid.replaceAll(/[^\da-z]/gi, "")}`;
}
