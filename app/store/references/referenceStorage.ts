// The two local databases of the reference index: its own, and the editor's, from which it reads the notes.
import { Dexie } from "dexie";
import { Logger } from "../../../base/index.ts";
import type { DocData } from "../../../commons/index.ts";
import type { OfflineDocs, OfflineRow } from "../notes/OfflineDocs.ts";
import { BlockRefIndex } from "./BlockRefIndex.ts";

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

/** Null when there is none that can be read; it is then built anew. */
export async function loadDatumFromDb(kbGuid: string): Promise<BlockRefIndex | null> {
  try {
    const row = await indexRows.get(`${kbGuid}-datum`);
    return row ? BlockRefIndex.parse(row.value) : null;
  } catch (err) {
    Logger.error("loadDatumFromDb", { err });
    return null;
  }
}

/** @returns The length of the stored text. */
export async function saveDatumToDb(kbGuid: string, index: BlockRefIndex): Promise<number> {
  const value = index.serialize();
  await indexRows.put({ key: `${kbGuid}-datum`, value });
  return value.length;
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
