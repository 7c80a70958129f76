import { setImmediate as nextTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { deflateRaw, deflateRawSync, inflateRawSync } from "node:zlib";
import { takeWhile } from "es-toolkit";
import ShareDB from "sharedb";
import { DocType, MOST_FOLLOWED_EDITS, type DocData, type DocOp } from "../../commons/index.ts";
import type { Database } from "../store/Database.ts";
import { fixups } from "./fixups.ts";
import { EDITING_SCHEMA } from "./editingSchema.ts";
import { MAX_NOTE_LENGTH } from "./maxNoteLength.ts";

/** Any version of a document is at most this many operations away from a stored state. */
const STATE_OPS = 500;
/** Who writes has seen all but the last few edits, as a rule. */
const REMEMBERED_VERSIONS = 10;
/** Who writes among thirty people has missed more. For them each so many-th version is kept, to make others from. */
const LONG_REMEMBERED_STEP = 40;
const FASTEST = 1;
/** Others wait while so many are read and deleted. More of them would hardly take less space each. */
const MAX_PACKED_STEPS = 200;
/** Of a search through a history. Others come in between: it may be years of them. */
export const STEPS_PER_TURN = 1000;
/** No further step is added to so many. */
const FULL_PACK_BYTES = 200_000;
/** Of notes that nobody has open. As text; in memory they take some times as much. */
const MAX_CACHED_LENGTH = 50_000_000;

const deflate = promisify<string, Uint8Array>(deflateRaw);

export interface NoteKey {
  kbGuid: string;
  docGuid: string;
}

export interface Author {
  userId: string;
  displayName: string;
}

/** One write, in the library's form: it led from version `v` to `v + 1`. */
export interface StoredOp {
  v: number;
  src?: string;
  seq?: number;
  op?: DocOp;
  create?: { type: string; data: DocData };
  del?: true;
  m?: { ts?: number; createdBy?: Author; fixup?: { op: DocOp }[] };
}

export interface Snapshot {
  id: string;
  v: number;
  /** Null when there is no document. Its version goes on counting through a deletion. */
  type: string | null;
  data: DocData | undefined;
  m: object | null;
}

interface Version {
  v: number;
  data: DocData;
}

type Callback<Result> = (error: unknown, result?: Result) => void;

function answer<Result>(callback: Callback<Result>, work: () => Result): void {
  let result: Result;
  try {
    result = work();
  } catch (error) {
    process.nextTick(callback, error);
    return;
  }
  process.nextTick(callback, null, result);
}

/** JSON, as it is or deflated. */
function readText(stored: string | Uint8Array): string {
  return typeof stored === "string" ? stored : inflateRawSync(stored).toString();
}

function parseState(stored: string | Uint8Array): DocData | undefined {
  return (JSON.parse(readText(stored)) as { data?: DocData }).data;
}

function isRemembered(v: number, present: number): boolean {
  const missed = present - v;
  if (v % LONG_REMEMBERED_STEP === 0) return missed <= MOST_FOLLOWED_EDITS + LONG_REMEMBERED_STEP;
  return missed <= REMEMBERED_VERSIONS;
}

/** The document after the writes; undefined when it is deleted then. */
export function replay(start: DocData | undefined, ops: readonly StoredOp[]): DocData | undefined {
  let data = start;
  for (const { op, create, del } of ops) {
    if (create || del) data = create?.data;
    else if (data && op) data = DocType.apply(data, op);
  }
  return data;
}

/**
 * Documents and their operations in the server's database, as the shared-document library expects them.
 *
 * A keystroke stores its operation, not the note. The data of notes in use stays in memory, where it can be shared
 * freely because our type never changes its input; on disk it is a state now and then, and the operations in between.
 */
export class DocStorage extends ShareDB.DB {
  /** Least recently used first. An entry counts only while its version is the stored one. */
  private readonly cache = new Map<string, { v: number; data: DocData; length: number; past: Version[] }>();
  private cachedLength = 0;

  /** @param isOpen Whether somebody is connected to the note: it stays in memory then. */
  constructor(
    private readonly db: Database,
    private readonly isOpen: (note: string) => boolean = () => false,
  ) {
    super();
    db.migrate("editing", EDITING_SCHEMA);
  }

  override commit(
    kbGuid: string,
    docGuid: string,
    op: StoredOp,
    snapshot: Snapshot,
    _options: unknown,
    callback: Callback<boolean>,
  ): void {
    answer(callback, () => {
      const isStored = this.db.transaction(() => this.write({ kbGuid, docGuid }, op, snapshot));
      if (isStored) this.remember({ kbGuid, docGuid }, snapshot);
      return isStored;
    });
  }

  override getSnapshot(
    kbGuid: string,
    docGuid: string,
    fields: { $submit?: boolean } | null,
    options: { metadata?: boolean } | null,
    callback: Callback<Snapshot>,
  ): void {
    answer(callback, () => {
      const snapshot = this.read({ kbGuid, docGuid });
      return fields?.$submit || options?.metadata ? snapshot : { ...snapshot, m: null };
    });
  }

  override getOps(
    kbGuid: string,
    docGuid: string,
    from: number | null,
    to: number | null,
    options: { metadata?: boolean } | null,
    callback: Callback<StoredOp[]>,
  ): void {
    answer(callback, () => {
      const ops = this.readOps({ kbGuid, docGuid }, from ?? 0, to ?? Infinity);
      if (to !== null && ops.length < to - (from ?? 0)) throw new Error("Missing ops");
      if (!options?.metadata) for (const op of ops) delete op.m;
      return ops;
    });
  }

  has(note: NoteKey): boolean {
    return this.readHead(note)?.type != null;
  }

  /** The version number alone, for which no document has to be loaded. */
  latest(note: NoteKey): number {
    return this.readHead(note)?.v ?? 0;
  }

  read(note: NoteKey): Snapshot {
    const { docGuid } = note;
    const head = this.readHead(note);
    if (!head?.type) return { id: docGuid, v: head?.v ?? 0, type: null, data: undefined, m: null };
    const cached = this.cache.get(noteId(note));
    const data = cached?.v === head.v ? cached.data : this.dataAt(note, head.v);
    const snapshot = { id: docGuid, v: head.v, type: head.type, data, m: JSON.parse(head.meta) as object | null };
    this.remember(note, snapshot);
    return snapshot;
  }

  /** The document at any of its version numbers; undefined when it did not exist then. */
  dataAt(note: NoteKey, v: number): DocData | undefined {
    const cached = this.cache.get(noteId(note));
    const past = cached && cached.v > v ? cached.past.findLast((version) => version.v <= v) : undefined;
    if (past) return past.v === v ? past.data : replay(past.data, this.readOps(note, past.v, v));
    const sql = "SELECT v, data FROM editorStates WHERE kbGuid = ? AND docGuid = ? AND v <= ? ORDER BY v DESC LIMIT 1";
    const state = this.db.get<{ v: number; data: string | Uint8Array }>(sql, note.kbGuid, note.docGuid, v);
    return replay(state && parseState(state.data), this.readOps(note, state?.v ?? 0, v));
  }

  /** The writes from version `from` up to, not including, `to`. */
  readOps({ kbGuid, docGuid }: NoteKey, from: number, to: number): StoredOp[] {
    const where = "WHERE kbGuid = ?1 AND docGuid = ?2 AND v >=";
    // The last of them may be packed with later ones.
    const sql = `SELECT record FROM editorOps ${where} ?3
      AND v <= coalesce((SELECT min(v) FROM editorOps ${where} ?4 - 1), ?4) ORDER BY v`;
    const ops = this.db
      .all<{ record: string | Uint8Array }>(sql, kbGuid, docGuid, from, Math.min(to, Number.MAX_SAFE_INTEGER))
      .flatMap(({ record }) => JSON.parse(readText(record)) as StoredOp | StoredOp[])
      .filter(({ v }) => v >= from && v < to);
    for (const { op, m } of ops) if (op && m?.fixup) fixups.set(op, m.fixup);
    return ops;
  }

  /** Those of the writes whose rows lie there that hold `text`, and some others. Each row lies in one such range. */
  findOps({ kbGuid, docGuid }: NoteKey, from: number, to: number, text: string): StoredOp[] {
    const sql = `SELECT record FROM editorOps WHERE kbGuid = ? AND docGuid = ? AND v >= ? AND v < ?
      AND (typeof(record) = 'blob' OR instr(record, ?)) ORDER BY v`;
    return this.db
      .all<{ record: string | Uint8Array }>(sql, kbGuid, docGuid, from, to, text)
      .map(({ record }) => readText(record))
      .flatMap((stored) => (stored.includes(text) ? (JSON.parse(stored) as StoredOp | StoredOp[]) : []));
  }

  /** The guids of who has put the inline boxes of that type into the document, by the boxes' ids. */
  async boxAuthors(note: NoteKey, type: string, boxIds: string[]): Promise<Map<string, string>> {
    const authors = new Map<string, string>();
    for (let v = 0; v < this.latest(note) && authors.size < boxIds.length; v += STEPS_PER_TURN) {
      for (const step of this.findOps(note, v, v + STEPS_PER_TURN, JSON.stringify(type))) {
        const written = JSON.stringify(step);
        for (const boxId of boxIds) {
          if (!authors.has(boxId) && written.includes(JSON.stringify(boxId)))
            authors.set(boxId, step.m?.createdBy?.userId ?? "");
        }
      }
      await nextTurn();
    }
    return authors;
  }

  /** In ms since 1970. */
  lastChange({ kbGuid, docGuid }: NoteKey): number {
    return this.db.number("SELECT changed AS n FROM editorDocs WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  hasOtherAuthors({ kbGuid, docGuid }: NoteKey, userGuid: string): boolean {
    const sql = "SELECT 1 FROM editorOps WHERE kbGuid = ? AND docGuid = ? AND userGuid != ? LIMIT 1";
    return this.db.get(sql, kbGuid, docGuid, userGuid) !== undefined;
  }

  /**
   * Puts the oldest steps that have a row of their own into one, where each takes a fraction of the space. Others may write
   * in the note meanwhile.
   */
  async pack({ kbGuid, docGuid }: NoteKey): Promise<void> {
    const where = "WHERE kbGuid = ? AND docGuid = ?";
    const head = this.db.get<{ v: number; packed: number }>(
      `SELECT v, packed FROM editorDocs ${where}`,
      kbGuid,
      docGuid,
    );
    if (!head) return;
    const oldest = `SELECT v, octet_length(record) AS length FROM editorOps ${where} AND v >= ?
      ORDER BY v LIMIT ${MAX_PACKED_STEPS}`;
    let length = 0;
    const steps = takeWhile(
      this.db.all<{ v: number; length: number }>(oldest, kbGuid, docGuid, head.packed),
      (step) => (length += step.length) - step.length < FULL_PACK_BYTES,
    );
    const last = steps.at(-1)?.v ?? head.v - 1;
    const range = [kbGuid, docGuid, head.packed, last] as const;
    const rows = this.db.all<{ userGuid: string; record: string }>(
      `SELECT userGuid, record FROM editorOps ${where} AND v BETWEEN ? AND ? ORDER BY v`,
      ...range,
    );
    const userGuid = [...new Set(rows.map((row) => row.userGuid))].join();
    const record = await deflate(`[${rows.map((row) => row.record).join()}]`);
    this.db.transaction(() => {
      // None when the note has been deleted for good.
      if (this.db.run(`DELETE FROM editorOps ${where} AND v BETWEEN ? AND ?`, ...range) > 0)
        this.db.insert("editorOps", { kbGuid, docGuid, v: last, userGuid, record });
      this.db.run(`UPDATE editorDocs SET packed = ? ${where}`, last + 1, kbGuid, docGuid);
    });
  }

  /** Deletes the document, if there is one, and creates it anew, so that no kill can come between the two. */
  replace(note: NoteKey, data: DocData, createdBy: Author): StoredOp[] {
    const { v, type } = this.read(note);
    const m = { ts: Date.now(), createdBy };
    const ops: StoredOp[] = type ? [{ v, del: true, m }] : [];
    ops.push({ v: v + ops.length, create: { type: DocType.uri, data }, m });
    const snapshots = ops.map(({ v: before, create }) => {
      return { id: note.docGuid, v: before + 1, type: create?.type ?? null, data: create?.data, m: {} };
    });
    this.db.transaction(() => ops.forEach((op, i) => this.write(note, op, snapshots[i] as Snapshot)));
    this.remember(note, snapshots.at(-1) as Snapshot);
    return ops;
  }

  /**
   * Forgets the content and its history. The version number stays and skips one, so that a copy of the old document
   * can never be taken for one of a later document with the same guid.
   */
  remove(note: NoteKey): void {
    const { kbGuid, docGuid } = note;
    this.forget(noteId(note));
    this.db.run(
      "UPDATE editorDocs SET v = v + 1, type = NULL, unversioned = 0 WHERE kbGuid = ? AND docGuid = ?",
      kbGuid,
      docGuid,
    );
    for (const table of ["editorStates", "editorOps"]) {
      this.db.run(`DELETE FROM ${table} WHERE kbGuid = ? AND docGuid = ?`, kbGuid, docGuid);
    }
  }

  /** False when somebody else has written this version first. */
  private write(note: NoteKey, op: StoredOp, snapshot: Snapshot): boolean {
    const { kbGuid, docGuid } = note;
    const v = this.db.number("SELECT v AS n FROM editorDocs WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
    if (snapshot.v !== v + 1) return false;
    // The library puts the deleted data beside a deletion; the history holds it already.
    const record = JSON.stringify(op.del && op.m ? { ...op, m: { ...op.m, data: undefined } } : op);
    this.checkLength(note, snapshot, record.length);
    this.db.insert("editorOps", { kbGuid, docGuid, v, userGuid: op.m?.createdBy?.userId ?? "", record });
    this.db.upsert("editorDocs", {
      kbGuid,
      docGuid,
      v: snapshot.v,
      type: snapshot.type ?? null,
      meta: JSON.stringify(snapshot.m ?? null),
      changed: Date.now(),
      unversioned: snapshot.type ? 1 : 0,
    });
    const isReplayable = snapshot.type === DocType.uri && "op" in op;
    if (!isReplayable || snapshot.v % STATE_OPS === 0) this.writeState(note, snapshot);
    return true;
  }

  /** The sum of all writes is what the text can have grown to. Only when that is too much, it is measured. */
  private checkLength(note: NoteKey, { data }: Snapshot, growth: number): void {
    const entry = this.cache.get(noteId(note));
    if (!entry) return;
    const sum = entry.length + growth;
    const length = sum > MAX_NOTE_LENGTH ? JSON.stringify(data ?? null).length : sum;
    // One that has been too large already can still be made smaller.
    if (length > Math.max(MAX_NOTE_LENGTH, entry.length))
      throw Object.assign(new Error("The note is too large"), { code: "ERR_OT_OP_NOT_APPLIED" });
    this.cachedLength += length - entry.length;
    entry.length = length;
  }

  private writeState({ kbGuid, docGuid }: NoteKey, { v, data }: Snapshot): void {
    const text = JSON.stringify({ data });
    const row = { kbGuid, docGuid, v, length: text.length, data: deflateRawSync(text, { level: FASTEST }) };
    this.db.upsert("editorStates", row);
  }

  private readHead({ kbGuid, docGuid }: NoteKey): { v: number; type: string | null; meta: string } | undefined {
    return this.db.get("SELECT v, type, meta FROM editorDocs WHERE kbGuid = ? AND docGuid = ?", kbGuid, docGuid);
  }

  private remember(note: NoteKey, { v, type, data }: Snapshot): void {
    const key = noteId(note);
    const known = this.cache.get(key);
    const length = known?.length ?? this.lastLength(note);
    let past = known?.v === v ? known.past : [];
    if (known?.v === v - 1) past = [...known.past, { v: known.v, data: known.data }];
    this.forget(key);
    if (type !== DocType.uri || !data) return;
    this.cache.set(key, { v, data, length, past: past.filter((version) => isRemembered(version.v, v)) });
    this.cachedLength += length;
    if (known || this.cachedLength <= MAX_CACHED_LENGTH) return;
    for (const oldKey of this.cache.keys()) {
      if (oldKey !== key && !this.isOpen(oldKey)) this.forget(oldKey);
      if (this.cachedLength <= MAX_CACHED_LENGTH) return;
    }
  }

  private forget(key: string): void {
    this.cachedLength -= this.cache.get(key)?.length ?? 0;
    this.cache.delete(key);
  }

  private lastLength({ kbGuid, docGuid }: NoteKey): number {
    const sql = "SELECT length AS n FROM editorStates WHERE kbGuid = ? AND docGuid = ? ORDER BY v DESC LIMIT 1";
    return this.db.number(sql, kbGuid, docGuid);
  }
}

/** Also the name of the note's presence channel. */
export function noteId({ kbGuid, docGuid }: NoteKey): string {
  return `${kbGuid}:${docGuid}`;
}
