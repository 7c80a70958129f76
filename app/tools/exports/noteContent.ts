import { blocksInOrder, type DocBlock, type DocData, isEmbedDocBlock, isPlaceholder } from "../../../commons/index.ts";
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

/** The name of a file that is still on its way into the note, or has failed to come; nothing for any other block. */
export function getAbsentFile(block: DocBlock): string | undefined {
  if (!isEmbedDocBlock(block) || !isPlaceholder(block)) return undefined;
  const { fileName } = block.embedData;
  return typeof fileName === "string" ? fileName : block.embedType;
}

export function listAbsentFiles(doc: DocData): string[] {
  return blocksInOrder(doc).flatMap(({ block }) => getAbsentFile(block) ?? []);
}

export function getCollabResourceUrl(note: DocEntity, name: string): string {
  return buildCoNoteResourceUrl(kbServerOf(note), note.kbGuid, note.docGuid, name);
}

export function readLitePage(note: DocEntity): Promise<string> {
  return getNoteKbServices(getAppStore(), note).docApi.getHtml(note.docGuid);
}
