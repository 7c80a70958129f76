import { delay } from "es-toolkit";
import { isLiteNote } from "../../../base/index.ts";
import { toPlainText } from "../../../commons/index.ts";
import type { KbServices, VersionEntity } from "../../../sdk/index.ts";
import { queryNoteCloseable } from "../../store/tabs/noteCommands.ts";
import { readLiteNote } from "../../viewers/lite/readLiteNote.ts";

const UPLOAD_TIMEOUT_MS = 20_000;
const POLL_MS = 200;

/** A lite note's title is the heading of its text, and the record follows it. */
async function restoreTitle({ docApi, historyApi }: KbServices, docGuid: string, version: VersionEntity) {
  const { type, title } = await docApi.getDoc(docGuid);
  if (!isLiteNote(type) || version.encryption) return;
  const { html } = await historyApi.getVersionData(docGuid, { ...version });
  const [heading] = readLiteNote(html ?? "", title).doc.blocks;
  await docApi.updateDocInfo(docGuid, { title: `${toPlainText(heading?.text ?? [])}.md` });
}

/**
 * What the note holds here goes to the server first, where it becomes a version of its own. Otherwise it would be lost,
 * or be uploaded later and undo the restoring.
 */
export async function restoreVersion(services: KbServices, docGuid: string, version: VersionEntity): Promise<void> {
  const { docApi, historyApi } = services;
  // A view that is asked this stores what has been typed.
  if (!(await queryNoteCloseable(docGuid))) throw new Error("The note could not be saved");
  const isUnsent = async () => (await docApi.getDoc(docGuid)).status === "localDataModified";
  const deadline = Date.now() + UPLOAD_TIMEOUT_MS;
  if (await isUnsent()) docApi.startSyncKb(docGuid, 0);
  while (await isUnsent()) {
    if (Date.now() > deadline) throw new Error("The latest changes could not be uploaded");
    await delay(POLL_MS);
  }
  await historyApi.revertVersion(docGuid, version);
  await restoreTitle(services, docGuid, version);
  services.sync();
}
