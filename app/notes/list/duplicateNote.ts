import type { DocEntity, KbServices } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";

export function needsPasswordToDuplicate({ kb }: KbServices, note: DocEntity): boolean {
  return !isCoEditNote(note.type) && Boolean(note.protected || kb.isEncrypt);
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
