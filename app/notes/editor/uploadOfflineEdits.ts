// Edits reach the editing service through an open editor. These functions send those whose editor has gone.
import { Dexie } from "dexie";
import { Logger } from "../../../base/index.ts";
import { docData2TextWithoutTitle } from "../../../commons/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { canEditOwnNote, getNoteKbServices } from "../noteKb.ts";
import { isBeingReported, type NoteKey, updateNoteStatus, updateNoteTextAbstract } from "./noteUpdates.ts";
import { readUnreportedIds } from "./unreportedNotes.ts";

const EDITOR_DATABASE = "orv-editor-ot";
const UPLOAD_PATIENCE_MS = 6000;

/** "kbGuid:docGuid" of each document with edits that the service has not confirmed. */
async function readUnconfirmedIds(): Promise<string[]> {
  const db = new Dexie(EDITOR_DATABASE);
  db.version(1).stores({ docs: "id", ops: "[id+ver], id" });
  try {
    return (await db.table("ops").orderBy("id").uniqueKeys()).filter((id) => typeof id === "string");
  } finally {
    db.close();
  }
}

/** Sends a note's stored edits. Once they are confirmed its record goes up too, so that other devices hear of them. */
export async function uploadOfflineEdits(serverUrl: string, note: NoteKey, timeoutMs?: number): Promise<boolean> {
  const { Brindle } = window;
  if (!(await Brindle.syncOfflineDoc(serverUrl, note.kbGuid, note.docGuid, true, timeoutMs))) return false;
  const doc = await Brindle.getOfflineDocData(note.kbGuid, note.docGuid);
  updateNoteStatus(note, "localDataModified");
  updateNoteStatus(note, "normal");
  if (doc) updateNoteTextAbstract(note, () => docData2TextWithoutTitle(doc));
  return true;
}

/** Before the server is asked to copy or replace a note's document. @throws When it has not got all edits in time. */
export async function ensureEditsUploaded(store: AppStore, note: NoteKey): Promise<void> {
  const { kbServer } = getNoteKbServices(store, note).kb;
  if (!(await window.Brindle.syncOfflineDoc(kbServer, note.kbGuid, note.docGuid, true, UPLOAD_PATIENCE_MS)))
    throw new Error("the note's edits have not reached the server");
}

async function uploadIfLeftBehind(store: AppStore, key: NoteKey): Promise<void> {
  if (!store.user || !store.kbs?.getKb(key.kbGuid) || findNoteTab(store.tabs.openedTabs, key.docGuid)) return;
  const { kb, docApi } = getNoteKbServices(store, key);
  // The editor's database also holds deleted notes, and those of this device's other users.
  const note = await docApi.getDoc(key.docGuid, "local").catch(() => undefined);
  if (note && canEditOwnNote(store, note)) await uploadOfflineEdits(kb.kbServer, key);
}

/** For each of the user's notes that has unsent edits, or an unsent report of them, and no tab. */
export async function uploadEditsOfClosedNotes(store: AppStore): Promise<void> {
  const unconfirmed = await readUnconfirmedIds();
  for (const id of new Set([...unconfirmed, ...readUnreportedIds()])) {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    // Another report would replace the waiting one, and syncs in quick succession would put it off for ever.
    if (!unconfirmed.includes(id) && isBeingReported(docGuid)) continue;
    await uploadIfLeftBehind(store, { kbGuid, docGuid }).catch((err: unknown) => {
      Logger.error("syncOfflineDoc", { err });
    });
  }
}
