// Edits reach the editing service through an open editor. These functions send those whose editor has gone.
import { Logger } from "../../../base/index.ts";
import { docData2TextWithoutTitle } from "../../../commons/index.ts";
import { type DocEntity, type KbEntity, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { adoptUnsentTexts } from "../unsent/adoptUnsentTexts.ts";
import { isBeingReported, type NoteKey, updateNoteStatus, updateNoteTextAbstract } from "./noteUpdates.ts";
import { readEditTime, readUnreportedIds } from "./unreportedNotes.ts";

/** For a server that answers: on a busy machine a new note takes many seconds to get there. */
const UPLOAD_PATIENCE_MS = 60_000;

/** Sends a note's stored edits. Once they are confirmed its record goes up too, so that other devices hear of them. */
export async function uploadOfflineEdits(
  store: AppStore,
  serverUrl: string,
  note: NoteKey,
  timeoutMs?: number,
): Promise<boolean> {
  const docs = new OfflineDocs(store.requireUser());
  if (!(await docs.upload(serverUrl, note, timeoutMs))) return false;
  store.noteViews.setUnstored(note.docGuid, false);
  // They may be yesterday's.
  updateNoteStatus(note, "localDataModified", readEditTime(note));
  updateNoteStatus(note, "normal");
  // Only then, since somebody may be writing on.
  updateNoteTextAbstract(note, async () => {
    const doc = await docs.read(note);
    return doc && docData2TextWithoutTitle(doc);
  });
  return true;
}

/** Before the server is asked to copy or replace a note's document. @throws When it has not got all edits in time. */
export async function ensureEditsUploaded(store: AppStore, note: NoteKey): Promise<void> {
  const { kbServer } = getNoteKbServices(store, note).kb;
  const docs = new OfflineDocs(store.requireUser());
  // Tells at once when the server can't be reached.
  await docs.authenticate(note);
  if (!(await docs.upload(kbServer, note, UPLOAD_PATIENCE_MS)))
    throw new Error("the note's edits have not reached the server");
}

function readRecord(store: AppStore, note: NoteKey): Promise<DocEntity | undefined> {
  return getNoteKbServices(store, note)
    .docApi.getDoc(note.docGuid, "local")
    .catch(() => undefined);
}

/** @throws OrvSdkError At once when the server can't be reached, and when the user may not even read the note. */
async function uploadIfKnown(store: AppStore, kb: KbEntity, note: NoteKey): Promise<void> {
  const { permission } = await new OfflineDocs(store.requireUser()).authenticate(note);
  // A note without a record that may be written was deleted here before the server had it.
  if ((await readRecord(store, note)) || permission !== "w") await uploadOfflineEdits(store, kb.kbServer, note);
}

/** The editor's database also holds notes that were deleted, and those of knowledge bases that the user has left. */
async function uploadIfLeftBehind(store: AppStore, key: NoteKey): Promise<void> {
  const kb = store.kbs?.getKb(key.kbGuid);
  const docs = new OfflineDocs(store.requireUser());
  try {
    if (!kb) return await docs.giveUp(key);
    await uploadIfKnown(store, kb, key);
  } catch (err) {
    if (!OrvSdkError.isRefusal(err)) throw err;
    await docs.giveUp(key);
  }
}

/** Of a note that was deleted for good there is no page to show, and its editor can do nothing for the text. */
async function closeIfGone(store: AppStore, note: DocEntity): Promise<void> {
  if (await readRecord(store, note)) return;
  try {
    await new OfflineDocs(store.requireUser()).authenticate(note);
  } catch (err) {
    if (!OrvSdkError.isRefusal(err)) throw err;
    await store.tabs.closeNote(note);
  }
}

/** Those of open notes too, for when their editors are about to end. What fails stays on this device. */
export async function uploadAllEdits(store: AppStore): Promise<void> {
  const ids = await new OfflineDocs(store.requireUser()).readUnconfirmedIds();
  const upload = async (id: string) => {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    const kb = store.kbs?.getKb(kbGuid);
    if (kb) await uploadIfKnown(store, kb, { kbGuid, docGuid });
  };
  await Promise.allSettled(ids.map(upload));
}

/** For each of the user's notes that has unsent edits, or an unsent report of them, and no editor. Call it after a sync. */
export async function uploadEditsOfClosedNotes(store: AppStore): Promise<void> {
  const docs = new OfflineDocs(store.requireUser());
  const report = (err: unknown) => Logger.error("syncOfflineDoc", { err });
  const unconfirmed = await docs.readUnconfirmedIds();
  for (const id of new Set([...unconfirmed, ...readUnreportedIds()])) {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    const openNote = findNoteTab(store.tabs.openedTabs, docGuid)?.note;
    if (openNote) await closeIfGone(store, openNote).catch(report);
    // A tab that was never shown has no editor.
    if (!store.user || store.noteViews.getNoteViewState(docGuid)) continue;
    // Another report would replace the waiting one, and syncs in quick succession would put it off for ever.
    if (!unconfirmed.includes(id) && (isBeingReported(docGuid) || !store.kbs?.getKb(kbGuid))) continue;
    await uploadIfLeftBehind(store, { kbGuid, docGuid }).catch(report);
  }
  if (store.user) await adoptUnsentTexts(store);
}
