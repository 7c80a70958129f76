import { withTimeout } from "es-toolkit";
import { Logger } from "../../base/index.ts";
import type { DocEntity } from "../../sdk/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { isCoEditNote } from "../store/notes/noteKinds.ts";
import { OfflineDocs } from "../store/notes/OfflineDocs.ts";
import { queryNoteCloseable } from "../store/tabs/noteCommands.ts";
import { getNoteKbServices } from "./noteKb.ts";

const PATIENCE_MS = 5000;

/**
 * For whoever hands on a note's copy on this device, as an export does: stores there what was typed last, and what others
 * have written since the last sync. Where the server can't be reached, what is here has to do.
 *
 * @returns The newest record. The note may have got another title since, or a password.
 */
export async function bringUpToDate(store: AppStore, note: DocEntity): Promise<DocEntity> {
  const { kb, docApi } = getNoteKbServices(store, note);
  const { docGuid } = note;
  const fetch = async () => {
    // Reading an outdated page downloads it. This also fails at once without the server, for which a merge would wait.
    await docApi.getDoc(docGuid, "remote");
    if (isCoEditNote(note.type)) await new OfflineDocs(store.requireUser()).download(kb.kbServer, note, PATIENCE_MS);
  };
  await queryNoteCloseable(docGuid);
  // As for opening the note, where nobody may read it without the server.
  if (kb.isOnlineOnly) await store.requireUser().kbApi.getKbs(true);
  const report = (err: unknown) => Logger.warn("hands a note on as it is on this device", { err });
  await withTimeout(fetch, PATIENCE_MS).catch(report);
  // One in the trash may have no record here.
  return docApi.getDoc(docGuid, "local").catch(() => note);
}
