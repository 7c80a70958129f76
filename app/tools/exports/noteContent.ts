import { withTimeout } from "es-toolkit";
import { Logger } from "../../../base/index.ts";
import { blocksInOrder, type DocBlock, type DocData, isEmbedDocBlock, isPlaceholder } from "../../../commons/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { buildCoNoteResourceUrl } from "../../store/notes/resourceUrls.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { getAppStore } from "../../store/useAppStore.ts";

const NEWEST_PATIENCE_MS = 5000;

function kbServerOf(note: DocEntity): string {
  return getNoteKbServices(getAppStore(), note).kb.kbServer;
}

/**
 * Stores on this device what others have written in a collaborative note since. Where the server can't be reached, an
 * export has to do with what is here. The record of any other note tells whether its body is current.
 */
export async function fetchNewest(note: DocEntity): Promise<void> {
  if (!isCoEditNote(note.type)) return;
  const docs = new OfflineDocs(getAppStore().requireUser());
  const download = async () => {
    // Fails at once without the server, for which a merge would wait.
    await docs.authenticate(note);
    await docs.download(kbServerOf(note), note, NEWEST_PATIENCE_MS);
  };
  const report = (err: unknown) => Logger.warn("exports a note as it is on this device", { err });
  await withTimeout(download, NEWEST_PATIENCE_MS).catch(report);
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
