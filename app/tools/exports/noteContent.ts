import type { DocData } from "../../../commons/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { buildCoNoteResourceUrl } from "../../store/notes/resourceUrls.ts";
import { getAppStore } from "../../store/useAppStore.ts";

function kbServerOf(note: DocEntity): string {
  return getNoteKbServices(getAppStore(), note).kb.kbServer;
}

/** The collaborative note as this device has it. One that was never opened here is fetched first. */
export async function readCollabDoc(note: DocEntity): Promise<DocData> {
  const docs = new OfflineDocs(getAppStore().requireUser());
  const stored = await docs.read(note);
  if (stored) return stored;
  await docs.download(kbServerOf(note), note);
  const fetched = await docs.read(note);
  if (!fetched) throw new Error("the note is not on this device, and could not be fetched");
  return fetched;
}

export function getCollabResourceUrl(note: DocEntity, name: string): string {
  return buildCoNoteResourceUrl(kbServerOf(note), note.kbGuid, note.docGuid, name);
}

export function readLitePage(note: DocEntity): Promise<string> {
  return getNoteKbServices(getAppStore(), note).docApi.getHtml(note.docGuid);
}
