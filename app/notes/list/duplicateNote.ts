import type { DocEntity, KbServices } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { queryNoteCloseable } from "../../store/tabs/noteCommands.ts";
import { ensureEditsUploaded } from "../../viewers/editor/uploadOfflineEdits.ts";
import { bringUpToDate } from "../../viewkit/bringUpToDate.ts";

export function needsPasswordToDuplicate({ kb }: KbServices, note: DocEntity): boolean {
  return !isCoEditNote(note.type) && Boolean(note.protected || kb.isEncrypt);
}

/**
 * The server copies a collaborative note as it has it. Any other is copied here.
 * @returns The newest record.
 */
export async function prepareToDuplicate(store: AppStore, note: DocEntity): Promise<DocEntity> {
  const { kbGuid, docGuid, type } = note;
  if (!isCoEditNote(type)) return bringUpToDate(store, note);
  await queryNoteCloseable(docGuid);
  const unconfirmed = await new OfflineDocs(store.requireUser()).readUnconfirmedIds();
  if (unconfirmed.includes(`${kbGuid}:${docGuid}`)) await ensureEditsUploaded(store, note);
  return note;
}

/** A protected note is only unlocked on this device: it keeps its protection, whatever fails. */
async function readBody({ docApi }: KbServices, { docGuid, protected: isProtected }: DocEntity, password = "") {
  const unlocked = isProtected ? await docApi.decryptDoc(docGuid, password) : false;
  try {
    return { html: await docApi.getHtml(docGuid), resources: await docApi.getAllResources(docGuid) };
  } finally {
    if (unlocked) await docApi.encryptDoc(docGuid);
  }
}

/**
 * Makes a copy beside the note, with its tags, marks, pictures and attachments.
 * @param password The certificate's, where `needsPasswordToDuplicate`. The copy is protected with it.
 */
export async function duplicateNote(kb: KbServices, note: DocEntity, password?: string): Promise<DocEntity> {
  const { kbGuid, docGuid, category, tags, markers, type } = note;
  const title = formatText("note.copy", { title: note.title });
  if (isCoEditNote(type)) return kb.docApi.copyCoEditDoc(kbGuid, docGuid, title, category, tags, markers);

  const body = await readBody(kb, note, password);
  const record = { kbGuid, category, tags, title, type, markers, protected: 0, plainText: note.abstractText, ...body };
  const copy = await (password ? kb.docApi.createProtectedDoc(record, password) : kb.docApi.createDoc(record));
  await kb.attachmentApi.copyAttachments(kbGuid, docGuid, copy.docGuid);
  return copy;
}
