// The two local databases of the reference index: its own, and the editor's, from which it reads the notes.
import { Dexie } from "dexie";
import { Logger } from "../../../base/index.ts";
import type { DocData } from "../../../commons/index.ts";
import type { OfflineDocs, OfflineRow } from "../notes/OfflineDocs.ts";
import { BlockRefIndex, type IndexedNote, NO_VERSION } from "./BlockRefIndex.ts";

/** A collaborative note as its offline copy has it. */
export interface ChangedDoc {
  appId: string;
  docId: string;
  /** Null when the stored bytes are no document. */
  data: DocData | null;
  ver: number;
  syncVer: number;
}

const storeDb = new Dexie("orv-editor-db-store");
storeDb.version(1).stores({ store: "key" });
const indexRows = storeDb.table<{ key: string; value: string }, string>("store");

/** Of the layout; earlier releases stored all notes in this one row, and each window replaced it whole. */
const headKey = (kbGuid: string) => `${kbGuid}-datum`;
const noteKey = (kbGuid: string, docGuid: string) => `${kbGuid}-datum-${docGuid}`;
const toRow = (kbGuid: string, note: IndexedNote) => ({ key: noteKey(kbGuid, note.id), value: JSON.stringify(note) });
/** Larger pieces would hold the page up. */
export const ROWS_AT_ONCE = 1000;

async function divideOldRow(kbGuid: string): Promise<number> {
  const head = await indexRows.get(headKey(kbGuid));
  if (!head) return NO_VERSION;
  const { dbVersion, notes } = JSON.parse(head.value) as { dbVersion: number; notes?: IndexedNote[] };
  if (notes) {
    await indexRows.bulkPut(notes.map((note) => toRow(kbGuid, note)));
    await indexRows.put({ key: head.key, value: JSON.stringify({ dbVersion }) });
  }
  return dbVersion;
}

/** Empty when there is none that can be read; it is then built anew. */
export async function loadDatumFromDb(kbGuid: string): Promise<BlockRefIndex> {
  const index = new BlockRefIndex();
  try {
    const dbVersion = await storeDb.transaction("rw", indexRows, () => divideOldRow(kbGuid));
    let last = noteKey(kbGuid, "");
    for (;;) {
      const rows = await indexRows
        .where("key")
        .between(last, noteKey(kbGuid, "\uffff"), false)
        .limit(ROWS_AT_ONCE)
        .toArray();
      for (const { value } of rows) index.put(JSON.parse(value) as IndexedNote);
      if (rows.length < ROWS_AT_ONCE) break;
      last = rows.at(-1)?.key ?? last;
    }
    index.dbVersion = dbVersion;
    return index;
  } catch (err) {
    Logger.error("loadDatumFromDb", { err });
    return new BlockRefIndex();
  }
}

export async function saveNotesToDb(kbGuid: string, notes: readonly IndexedNote[]): Promise<void> {
  await indexRows.bulkPut(notes.map((note) => toRow(kbGuid, note)));
}

/** Removes all notes, for an index that is built anew. */
export async function clearDatumInDb(kbGuid: string): Promise<void> {
  await indexRows.where("key").startsWith(headKey(kbGuid)).delete();
}

export async function saveDbVersion(kbGuid: string, dbVersion: number): Promise<void> {
  await indexRows.put({ key: headKey(kbGuid), value: JSON.stringify({ dbVersion }) });
}

function decode(data: OfflineRow["data"]): DocData | null {
  if ("blocks" in data) return data;
  try {
    return JSON.parse(new TextDecoder().decode(data)) as DocData | null;
  } catch {
    return null;
  }
}

/** The offline copies of those notes that have one, one at a time. */
export async function* readChangedDocs(
  docs: OfflineDocs,
  appId: string,
  docIds: readonly string[],
): AsyncGenerator<ChangedDoc> {
  for await (const [docId, { data, ver, syncVer }] of docs.readRows(appId, docIds))
    yield { appId, docId, data: decode(data), ver, syncVer };
}
