import { setImmediate as nextTurn } from "node:timers/promises";
import { delay, isEqual } from "es-toolkit";
import { FrontMatter } from "../../commons/index.ts";
import type { Log } from "../Log.ts";
import type { Reminders } from "../reminders/Reminders.ts";
import { documentLines } from "../search/documentLines.ts";
import { markdownText } from "../search/markdownText.ts";
import { pageText } from "../search/pageText.ts";
import type { SearchIndex } from "../search/SearchIndex.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import type { Documents } from "./Documents.ts";
import { freshMark, isCoEdited, type NoteFields, noteFields } from "./noteFields.ts";
import type { Revisions } from "./Revisions.ts";

const ABSTRACT_LENGTH = 128;
/** Search covers this many characters of a note. */
const MAX_INDEXED_LENGTH = 2_000_000;
/** Who writes sends the note's record after a pause, and with it the text is read anyway. */
const READ_DELAY_MS = 10_000;
/** How long we wait for it. Its date is by the writer's clock, and would jump if we put ours in between. */
const RECORD_PATIENCE_MS = 30_000;

interface ReadableNote {
  id: number;
  kbGuid: string;
  docGuid: string;
  fields: NoteFields;
}

interface NoteLines {
  lines: string[];
  startsWithTitle: boolean;
  /** Can be found, but is no part of the abstract. */
  unread?: string[];
}

/** Keeps what lists, search and reminders know of the notes' texts in step with what is written in them. */
export class NoteTexts {
  /** The notes in whose documents somebody has written lately, with the mark that the record had then. */
  private readonly written = new Map<number, string>();
  /** The notes whose records came since the last reading, with another title than the text has. */
  private readonly unsettled = new Set<number>();
  private timer: NodeJS.Timeout | undefined;
  private reading: Promise<void> = Promise.resolve();
  private isClosed = false;

  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly revisions: Revisions,
    private readonly documents: Documents,
    private readonly index: SearchIndex,
    private readonly reminders: Reminders,
    private readonly log: Log,
  ) {}

  /** Cheap enough for every keystroke: the text is read later, or when somebody searches. */
  documentChanged(kbGuid: string, docGuid: string): void {
    this.db.run("UPDATE notes SET textStale = 1 WHERE kbGuid = ? AND docGuid = ? AND textStale != 1", kbGuid, docGuid);
    const sql = "SELECT id, fields ->> 'dataMd5' AS dataMd5 FROM notes WHERE kbGuid = ? AND docGuid = ?";
    const note = this.db.get<{ id: number; dataMd5: string }>(sql, kbGuid, docGuid);
    if (note) this.written.set(note.id, note.dataMd5);
    this.readSoon();
  }

  /** Reads what nobody has read since it was changed. */
  readSoon(): void {
    if (this.isClosed || this.timer) return;
    this.timer = setTimeout(() => {
      // What is changed from now on may be behind the reading, and needs the next one.
      this.timer = undefined;
      this.reading = this.reading
        .then(() => this.readStale())
        .then(() => this.renewRecords())
        .catch((error: unknown) => this.log.error("reading notes for the search failed", error));
    }, READ_DELAY_MS);
  }

  /**
   * Reads what was changed in the knowledge base, or in all also what an update has marked with 2, and resolves when search
   * knows it. One note at a time, with turns for others in between.
   */
  async readStale(kbGuid?: string): Promise<void> {
    const condition = kbGuid === undefined ? "textStale != 0" : "kbGuid = ? AND textStale = 1";
    const sql = `SELECT id, kbGuid, docGuid, fields FROM notes WHERE ${condition} AND id > ? ORDER BY id LIMIT 1`;
    // In order, since somebody may go on writing in those that were read.
    for (let last = 0; !this.isClosed;) {
      const start = performance.now();
      const params = kbGuid === undefined ? [last] : [kbGuid, last];
      const note = this.db.get<Omit<ReadableNote, "fields"> & { fields: string }>(sql, ...params);
      if (!note) return;
      // Somebody else's writing may have us read when the record has only just come.
      if (this.unsettled.delete(note.id) && kbGuid === undefined) this.readSoon();
      else this.readApart({ ...note, fields: JSON.parse(note.fields) as NoteFields });
      last = note.id;
      // Nobody waits for all notes, and a search may be going over the texts.
      await (kbGuid === undefined ? delay(performance.now() - start) : nextTurn());
    }
  }

  /** A note whose document is damaged keeps what was last read of it, and doesn't hold up the others. */
  private readApart(note: ReadableNote): void {
    try {
      this.db.transaction(() => this.read(note, true));
    } catch (error) {
      this.log.error(`reading the note ${note.docGuid} for the search failed`, error);
      this.db.run("UPDATE notes SET textStale = 0 WHERE id = ? AND textStale = 2", note.id);
    }
  }

  /**
   * The note's text as it is now goes into its abstract and the search. Several people may have written in a co-edited
   * note's title, and the record of each has only what they typed, so that comes from the text too.
   * @param isSettled False for a record that has just come: its writer's edit of the title may still be on its way.
   */
  read(note: ReadableNote, isSettled: boolean): void {
    const { id, kbGuid } = note;
    const { lines, startsWithTitle, unread = [] } = this.linesOf(note);
    const isPage = !isCoEdited(note.fields);
    const heading = (!isPage && startsWithTitle && lines[0]) || note.fields.title;
    // Also cuts what was stored before the texts of records had a limit.
    const fields = noteFields.parse({ ...note.fields, title: heading });
    const isOther = !isEqual(fields, note.fields);
    if (isOther && isSettled) this.store(id, kbGuid, fields);
    else if (isOther) {
      this.unsettled.add(id);
      this.readSoon();
    }

    const textOf = (wanted: string[]) => wanted.join(" ").slice(0, MAX_INDEXED_LENGTH).replaceAll(/\s+/g, " ").trim();
    const body = startsWithTitle ? lines.slice(1) : lines;
    const abstractText = textOf(body)
      .slice(0, ABSTRACT_LENGTH)
      .replace(/[\uD800-\uDBFF]$/, "");
    const isStale = Number(isOther && !isSettled);
    this.db.run("UPDATE notes SET abstractText = ?, textStale = ? WHERE id = ?", abstractText, isStale, id);
    // The first heading of a page may be another than its title.
    this.index.put(id, isStale ? note.fields.title : heading, textOf([...(isPage ? lines : body), ...unread]));
    if (!isPage) this.reminders.follow(note);
  }

  /** A co-edited note's text, a line per block, without the first block when that is the title. */
  bodyLines({ kbGuid, docGuid }: Pick<ReadableNote, "kbGuid" | "docGuid">): string[] {
    const { lines, startsWithTitle } = documentLines(this.documents.read(kbGuid, docGuid));
    return startsWithTitle ? lines.slice(1) : lines;
  }

  /**
   * Who writes and closes their device at once sends no record before its next start. Until then the others' lists and
   * copies would stay old.
   */
  private renewRecords(): void {
    const unchanged = `SELECT kbGuid, docGuid, fields FROM notes
      WHERE id = ? AND fields ->> 'dataMd5' = ? AND fields ->> 'type' LIKE 'collaboration%' AND NOT trashed`;
    for (const [id, dataMd5] of this.written) {
      const note = this.db.get<{ kbGuid: string; docGuid: string; fields: string }>(unchanged, id, dataMd5);
      const dataModified = note ? this.documents.lastChange(note.kbGuid, note.docGuid) : 0;
      if (Date.now() - dataModified < RECORD_PATIENCE_MS) {
        this.readSoon();
        continue;
      }
      this.written.delete(id);
      if (!note) continue;
      const fields = { ...(JSON.parse(note.fields) as NoteFields), dataModified, dataMd5: freshMark() };
      this.db.transaction(() => this.store(id, note.kbGuid, fields));
    }
  }

  /** Under the next version, so that devices fetch the record again. */
  private store(id: number, kbGuid: string, fields: NoteFields): void {
    const version = this.kbs.nextVersion(kbGuid, "docVersion");
    this.db.run("UPDATE notes SET fields = ?, version = ? WHERE id = ?", JSON.stringify(fields), version, id);
  }

  async close(): Promise<void> {
    this.isClosed = true;
    clearTimeout(this.timer);
    await this.reading;
  }

  private linesOf({ id, kbGuid, docGuid, fields }: ReadableNote): NoteLines {
    if (isCoEdited(fields)) return documentLines(this.documents.read(kbGuid, docGuid));
    const text = pageText(this.revisions.latest(id)?.html ?? "");
    if (fields.type !== "lite/markdown") return { lines: [text], startsWithTitle: false };
    const source = text.trimStart().slice(0, MAX_INDEXED_LENGTH);
    const { text: frontMatter } = new FrontMatter(source);
    return { ...markdownText(source.slice(frontMatter.length)), unread: markdownText(frontMatter).lines };
  }
}
