import { setImmediate as nextTurn } from "node:timers/promises";
import { chunk } from "es-toolkit";
import { toLine } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import { APOSTROPHE, type Highlight, highlight } from "./highlight.ts";

const MAX_HITS = 50;
const MAX_TERMS = 16;
const MAX_QUERY_LENGTH = 256;
/** Of a run of Chinese characters, say. The index goes through all places of each, and few notes share so many. */
const MAX_INDEXED_CHARACTERS = 16;
const TITLE_WEIGHT = 10;
/** Of a pass over the texts. Between two parts the server answers others. */
const NOTES_PER_PART = 100;

/** Scripts that put no blanks between words. */
const UNSPACED = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}ー]+`;
const UNSPACED_RUN = new RegExp(UNSPACED, "gu");
const IS_UNSPACED = new RegExp(`^${UNSPACED}$`, "u");
/** Quotation marks, brackets and the signs of a sentence around a word. "C++" and "#1" keep theirs. */
const AROUND_WORD = /^[\p{Ps}\p{Pe}\p{Pi}\p{Pf}"'¿¡]+|[\p{Ps}\p{Pe}\p{Pi}\p{Pf}"'.,:;!?…、。，：；！？]+$/gu;
const DASH = /^\p{Pd}+$/u;
/** One word, or several that signs join, as in "and/or": the index has them side by side. */
const JOINED_WORDS = /^[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?$/u;
const JOINING_SIGNS = /[^\p{L}\p{M}\p{N}]+/gu;
/** A word of its own that no query holds. It ends a run, so that a phrase is not found across a comma. */
const RUN_END = "\uE000";

interface Hit {
  noteId: number;
  highlight: Highlight;
}

/**
 * Finds notes by the words of their titles and texts, and by the beginnings of words. Every Chinese character is
 * indexed as a word and a run of them is searched as a phrase, so that one or two are found as well as ten.
 */
export class SearchIndex {
  constructor(private readonly db: Database) {}

  put(noteId: number, title: string, text: string): void {
    if (this.db.get("SELECT 1 FROM noteTexts WHERE noteId = ? AND title = ? AND text = ?", noteId, title, text)) return;
    this.db.run("DELETE FROM noteTexts WHERE noteId = ?", noteId); // A trigger drops its words.
    this.db.insert("noteTexts", { noteId, title, text });
    this.db.insert("noteWords", { rowid: noteId, title: spaced(title), text: spaced(text) });
  }

  /** The notes that hold every term of the query, best first. */
  async search(kbGuid: string, query: string): Promise<Hit[]> {
    const separated = query.slice(0, MAX_QUERY_LENGTH).replaceAll(UNSPACED_RUN, " $& ");
    const typed = separated.match(/[^\s\p{C}]+/gu) ?? [];
    const words = typed.map((word) => word.replaceAll(AROUND_WORD, "")).filter((word) => word && !DASH.test(word));
    const all = [...new Set(words.length > 0 ? words : typed)].slice(0, MAX_TERMS);
    const isWithin = (term: string) => all.some((other) => other !== term && other.includes(term));
    const terms = all.filter((term) => !IS_UNSPACED.test(term) || !isWithin(term));
    if (terms.length === 0) return [];

    // The index knows neither signs at an end ("C++") nor the inside of words. Those need a pass over the texts, for
    // which only plain Latin letters are the same in upper and lower case.
    const byWords = terms.every((term) => JOINED_WORDS.test(term)) ? this.findWords(kbGuid, terms) : [];
    return (byWords.length > 0 ? byWords : await this.scan(kbGuid, terms)).flatMap(({ noteId }) => {
      // None when the note has been deleted since it was found.
      const row = this.db.get<{ title: string; text: string }>("SELECT * FROM noteTexts WHERE noteId = ?", noteId);
      return row ? { noteId, highlight: highlight(toLine(row.title), row.text, all) } : [];
    });
  }

  private findWords(kbGuid: string, terms: string[]): { noteId: number }[] {
    const phrases = terms.map(
      (term) => `"${term.replaceAll(JOINING_SIGNS, " ").replaceAll(UNSPACED_RUN, beginning)}"*`,
    );
    const long = terms.filter((term) => IS_UNSPACED.test(term) && term.length > MAX_INDEXED_CHARACTERS);
    const holdsTerm = `AND EXISTS (SELECT 1 FROM noteTexts WHERE noteId = id AND instr(title || char(10) || text, ?))`;
    const sql = `SELECT id AS noteId FROM noteWords CROSS JOIN notes ON id = noteWords.rowid
      WHERE noteWords MATCH ? AND kbGuid = ? AND NOT trashed ${holdsTerm.repeat(long.length)}
      ORDER BY bm25(noteWords, ${TITLE_WEIGHT}, 1), version DESC LIMIT ${MAX_HITS}`;
    return this.db.all(sql, phrases.join(" "), kbGuid, ...long);
  }

  private async scan(kbGuid: string, terms: string[]): Promise<{ noteId: number }[]> {
    const patterns = terms.map((term) => `%${term.replaceAll(/[!%_]/g, "!$&").replaceAll(APOSTROPHE, "_")}%`);
    const holdsTerms = terms.map((_, i) => `(title LIKE ?${i + 2} ESCAPE '!' OR text LIKE ?${i + 2} ESCAPE '!')`);
    const sql = `SELECT noteId, title LIKE ?2 ESCAPE '!' AS isInTitle
      FROM json_each(?1) JOIN notes ON notes.id = value JOIN noteTexts ON noteId = notes.id
      WHERE NOT trashed AND ${holdsTerms.join(" AND ")} ORDER BY key`;
    const hits: { noteId: number; isInTitle: number }[] = [];
    for (const part of chunk(this.idsOf(kbGuid), NOTES_PER_PART)) {
      hits.push(...this.db.all<(typeof hits)[number]>(sql, JSON.stringify(part), ...patterns));
      await nextTurn();
    }
    return hits.sort((a, b) => b.isInTitle - a.isInTitle).slice(0, MAX_HITS);
  }

  /** The notes that have changed last come first. */
  private idsOf(kbGuid: string): number[] {
    const sql = "SELECT json_group_array(id ORDER BY version DESC) AS ids FROM notes WHERE kbGuid = ?";
    return JSON.parse(this.db.get<{ ids: string }>(sql, kbGuid)?.ids ?? "[]") as number[];
  }
}

function spaced(text: string): string {
  return text.replaceAll(UNSPACED_RUN, (run) => ` ${characters(run)} ${RUN_END} `);
}

function beginning(run: string): string {
  return characters(Array.from(run).slice(0, MAX_INDEXED_CHARACTERS).join(""));
}

function characters(run: string): string {
  return run.replaceAll(/./gu, "$& ").trimEnd();
}
