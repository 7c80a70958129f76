// Edits reach the editing service through an open editor. These functions send those whose editor has gone.
import { Logger } from "../../../base/index.ts";
import { docData2TextWithoutTitle } from "../../../commons/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isBeingReported, type NoteKey, updateNoteStatus, updateNoteTextAbstract } from "./noteUpdates.ts";
import { readUnreportedIds } from "./unreportedNotes.ts";

const UPLOAD_PATIENCE_MS = 6000;

/** Sends a note's stored edits. Once they are confirmed its record goes up too, so that other devices hear of them. */
export async function uploadOfflineEdits(
  store: AppStore,
  serverUrl: string,
  note: NoteKey,
  timeoutMs?: number,
): Promise<boolean> {
  const docs = new OfflineDocs(store.requireUser());
  if (!(await docs.upload(serverUrl, note, timeoutMs))) return false;
  const doc = await docs.read(note);
  updateNoteStatus(note, "localDataModified");
  updateNoteStatus(note, "normal");
  if (doc) updateNoteTextAbstract(note, () => docData2TextWithoutTitle(doc));
  return true;
}

/** Before the server is asked to copy or replace a note's document. @throws When it has not got all edits in time. */
export async function ensureEditsUploaded(store: AppStore, note: NoteKey): Promise<void> {
  const { kbServer } = getNoteKbServices(store, note).kb;
  if (!(await new OfflineDocs(store.requireUser()).upload(kbServer, note, UPLOAD_PATIENCE_MS)))
    throw new Error("the note's edits have not reached the server");
}

async function uploadIfLeftBehind(store: AppStore, key: NoteKey): Promise<void> {
  if (!store.user || !store.kbs?.getKb(key.kbGuid) || findNoteTab(store.tabs.openedTabs, key.docGuid)) return;
  const { kb, docApi } = getNoteKbServices(store, key);
  // The editor's database also holds deleted notes, and older rows that may be another user's.
  const note = await docApi.getDoc(key.docGuid, "local").catch(() => undefined);
  if (note && canEditOwnNote(store, note)) await uploadOfflineEdits(store, kb.kbServer, key);
}

/** For each of the user's notes that has unsent edits, or an unsent report of them, and no tab. */
export async function uploadEditsOfClosedNotes(store: AppStore): Promise<void> {
  const unconfirmed = await new OfflineDocs(store.requireUser()).readUnconfirmedIds();
  for (const id of new Set([...unconfirmed, ...readUnreportedIds()])) {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    // Another report would replace the waiting one, and syncs in quick succession would put it off for ever.
    if (!unconfirmed.includes(id) && isBeingReported(docGuid)) continue;
    await uploadIfLeftBehind(store, { kbGuid, docGuid }).catch((err: unknown) => {
      Logger.error("syncOfflineDoc", { err });
    });
  }
}
