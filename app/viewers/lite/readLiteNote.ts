import { getMarkdownFromHtml } from "../../../base/index.ts";
import { createTextBlockData, type DocData } from "../../../commons/index.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { getNoteViewUrl } from "../../store/notes/resourceUrls.ts";
import { RESOURCE_FOLDER } from "../body/BodyKeeper.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { MarkdownSource } from "./MarkdownSource.ts";

/** The editors of lite notes call no service, but copied blocks name their note by an address below this one. */
export const LOCAL_SERVER = `${location.origin}/local`;

/**
 * @param title The note's; it heads the document unless the text has a title of its own.
 * @param older What an editor shows of the note already.
 */
export function readLiteNote(html: string, title: string, older?: DocData): MarkdownSource {
  const titleBlock = { ...createTextBlockData(extractNoteTitle({ title })), heading: 1 };
  return new MarkdownSource(getMarkdownFromHtml(html), titleBlock, older);
}

export function buildLiteResourceUrl({ kbGuid, docGuid }: NoteKey, path: string): string {
  return path.startsWith(RESOURCE_FOLDER) ? getNoteViewUrl(kbGuid, docGuid) + path : path;
}
