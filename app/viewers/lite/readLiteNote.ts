import { getMarkdownFromHtml } from "../../../base/index.ts";
import { createTextBlockData } from "../../../commons/index.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { getNoteViewUrl } from "../../store/notes/resourceUrls.ts";
import { RESOURCE_FOLDER } from "../body/BodyKeeper.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { MarkdownSource } from "./MarkdownSource.ts";

/** The editors of lite notes call no service, but copied blocks name their note by an address below this one. */
export const LOCAL_SERVER = `${location.origin}/local`;

/** @param title The note's; it heads the document unless the text has a title of its own. */
export function readLiteNote(html: string, title: string): MarkdownSource {
  return new MarkdownSource(getMarkdownFromHtml(html), {
    ...createTextBlockData(extractNoteTitle({ title })),
    heading: 1,
  });
}

export function buildLiteResourceUrl({ kbGuid, docGuid }: NoteKey, path: string): string {
  return path.startsWith(RESOURCE_FOLDER) ? getNoteViewUrl(kbGuid, docGuid) + path : path;
}
