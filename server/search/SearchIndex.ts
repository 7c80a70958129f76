import { setImmediate as nextTurn } from "node:timers/promises";
import { chunk } from "es-toolkit";
import { toLine } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import { APOSTROPHE, type Highlight, highlight } from "./highlight.ts";
import { beginning, IS_UNSPACED, MAX_INDEXED_CHARACTERS, UNSPACED_RUN } from "./unspaced.ts";
import { composeLetters, toUsualForm } from "./usualForm.ts";
import type { WordIndex } from "./WordIndex.ts";

const MAX_HITS = 50;
const MAX_TERMS = 16;
const MAX_QUERY_LENGTH = 256;
/** Of a pass over the texts. Between two parts the server answers others. */
const NOTES_PER_PART = 100;
const BYTES_PER_PART = 1_000_000;

/** Quotation marks, brackets and the signs of a sentence around a word. "C++" and "#1" keep theirs. */
const AROUND_WORD = /^[\p{Ps}\p{Pe}\p{Pi}\p{Pf}"'¿¡]+|[\p{Ps}\p{Pe}\p{Pi}\p{Pf}"'.,:;!?…、。，：；！？]+$/gu;
const DASH = /^\p{Pd}+$/u;
/** One word, or several that signs join, as in "and/or": the index has them side by side. */
const JOINED_WORDS = /^[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?$/u;
const JOINING_SIGNS = /[^\p{L}\p{M}\p{N}]+/gu;

interface Hit {
  noteId: number;
  highlight: Highlight;
}

/**
 * Finds notes by the words of their titles and texts, and by the beginnings of words. Every Chinese character is
 * indexed as a word and a run of them is searched as a phrase, so that one or two are found as well as ten.
 */
export class SearchIndex {
  constructor(
    private readonly db: Database,
    private readonly words: WordIndex,
  ) {}

  put(noteId: number, title: string, text: string): void {
    if (this.db.get("SELECT 1 FROM noteTexts WHERE noteId = ? AND title = ? AND text = ?", noteId, title, text)) return;
    this.db.upsert("noteTexts", { noteId, title, text });
    this.words.followSoon();
  }

  /** The notes that hold every term of the query, best first. */
  async search(kbGuid: string, query: string): Promise<Hit[]> {
    const separated = composeLetters(query.slice(0, MAX_QUERY_LENGTH)).replaceAll(UNSPACED_RUN, " $& ");
    const typed = separated.match(/[^\s\p{C}]+/gu) ?? [];
    const words = typed.map((word) => word.replaceAll(AROUND_WORD, "")).filter((word) => word && !DASH.test(word));
    const all = [...new Set(words.length > 0 ? words : typed)].slice(0, MAX_TERMS);
    const isWithin = (term: string) => all.some((other) => other !== term && other.includes(term));
    const terms = all.filter((term) => !IS_UNSPACED.test(term) || !isWithin(term));
    if (terms.length === 0) return [];

    // The index knows neither signs at an end ("C++") nor the inside of words. Those need a pass over the texts, for
    // which only plain Latin letters are the same in upper and lower case.
    const byWords = terms.every((term) => JOINED_WORDS.test(term)) ? await this.findWords(kbGuid, terms) : [];
    return (byWords.length > 0 ? byWords : await this.scan(kbGuid, terms)).flatMap(({ noteId }) => {
      // None when the note has been deleted since it was found.
      const row = this.db.get<{ title: string; text: string }>("SELECT * FROM noteTexts WHERE noteId = ?", noteId);
      return row
        ? { noteId, highlight: highlight(composeLetters(toLine(row.title)), composeLetters(row.text), all) }
        : [];
    });
  }

  private async findWords(kbGuid: string, terms: string[]): Promise<{ noteId: number }[]> {
    const phrases = terms.map(
      (term) => `"${toUsualForm(term).replaceAll(JOINING_SIGNS, " ").replaceAll(UNSPACED_RUN, beginning)}"*`,
    );
    const long = terms.filter((term) => IS_UNSPACED.test(term) && term.length > MAX_INDEXED_CHARACTERS);
    const sql = `SELECT notes.id AS noteId FROM json_each(?) AS hits CROSS JOIN notes ON notes.id = hits.value ->> 0
      WHERE kbGuid = ? AND NOT trashed
      ORDER BY hits.value ->> 1, version DESC LIMIT ${long.length > 0 ? -1 : MAX_HITS}`;
    const hits = await this.words.find(kbGuid, phrases);
    const notes = hits ? this.db.all<{ noteId: number }>(sql, hits, kbGuid) : [];
    return long.length > 0 ? this.withWhole(long, notes) : notes;
  }

  /** The index goes only by the beginnings of long runs. */
  private async withWhole(runs: string[], notes: { noteId: number }[]): Promise<{ noteId: number }[]> {
    const holding: { noteId: number }[] = [];
    const sql = "SELECT title || char(10) || text AS text FROM noteTexts WHERE noteId = ?";
    for (const note of notes) {
      const text = toUsualForm(this.db.get<{ text: string }>(sql, note.noteId)?.text ?? "");
      if (runs.every((run) => text.includes(run))) holding.push(note);
      if (holding.length === MAX_HITS) break;
      await nextTurn();
    }
    return holding;
  }

  private async scan(kbGuid: string, terms: string[]): Promise<{ noteId: number }[]> {
    const patterns = terms.map((term) => `%${term.replaceAll(/[!%_]/g, "!$&").replaceAll(APOSTROPHE, "_")}%`);
    const holdsTerms = terms.map((_, i) => `(title LIKE ?${i + 2} ESCAPE '!' OR text LIKE ?${i + 2} ESCAPE '!')`);
    const sql = `SELECT noteId, title LIKE ?2 ESCAPE '!' AS isInTitle
      FROM json_each(?1) JOIN notes ON notes.id = value JOIN noteTexts ON noteId = notes.id
      WHERE NOT trashed AND ${holdsTerms.join(" AND ")} ORDER BY key`;
    const hits: { noteId: number; isInTitle: number }[] = [];
    for (const ids of chunk(this.idsOf(kbGuid), NOTES_PER_PART)) {
      for (const part of this.partsOf(ids)) {
        hits.push(...this.db.all<(typeof hits)[number]>(sql, part, ...patterns));
        await nextTurn();
      }
    }
    return hits.sort((a, b) => b.isInTitle - a.isInTitle).slice(0, MAX_HITS);
  }

  /** The notes that have changed last come first. */
  private idsOf(kbGuid: string): number[] {
    const sql = "SELECT json_group_array(id ORDER BY version DESC) AS ids FROM notes WHERE kbGuid = ?";
    return JSON.parse(this.db.get<{ ids: string }>(sql, kbGuid)?.ids ?? "[]") as number[];
  }

  /** By the length of their texts, as JSON. */
  private partsOf(ids: number[]): string[] {
    const sql = `SELECT json_group_array(noteId ORDER BY key) AS part FROM (
        SELECT key, noteId, sum(octet_length(text)) OVER (ORDER BY key) / ${BYTES_PER_PART} AS number
        FROM json_each(?) JOIN noteTexts ON noteId = value)
      GROUP BY number ORDER BY number`;
    return this.db.all<{ part: string }>(sql, JSON.stringify(ids)).map(({ part }) => part);
  }
}
