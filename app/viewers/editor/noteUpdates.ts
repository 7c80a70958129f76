// What typing in a collaborative note does to the note's record. The text itself never waits here: the editor stores it.
import { reaction } from "mobx";
import { Logger } from "../../../base/index.ts";
import type { CollaborationStatus, DocApi, DocEntity } from "../../../sdk/index.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { type ReplaceableTask, ReplaceableTasks } from "./ReplaceableTasks.ts";
import { forgetUnreported, rememberEdit, rememberUnreported } from "./unreportedNotes.ts";
import { storeUnwrittenTitles } from "./unwrittenTitles.ts";

const QUIET_MS = 3000;

export type NoteKey = Pick<DocEntity, "kbGuid" | "docGuid">;

interface NoteTask extends ReplaceableTask {
  note: NoteKey;
  write(docApi: DocApi): Promise<unknown>;
}

/** A mark for the latest dirty report of each note, kept until a clean report that came after it is written. */
const dirtyReports = new Map<string, object>();

// One queue for both kinds: each write reads and stores the whole record.
const updates = new ReplaceableTasks<NoteTask>(async ({ note, write }) => {
  const store = getAppStore();
  if (store.user && store.kbs?.getKb(note.kbGuid)) await write(getNoteKbServices(store, note).docApi);
});

function addUpdate(note: NoteKey, key: string, write: NoteTask["write"]): void {
  updates.addTask({ key, note, write, executeAfter: Date.now() + QUIET_MS });
}

export function startNoteUpdates(): void {
  updates.start();
  const store = getAppStore();
  reaction(
    () => store.user && store.kbs,
    (kbs) => kbs && storeUnwrittenTitles(store),
  );
}

/** Without waiting for a pause in the typing. */
export async function writeNoteUpdates(): Promise<void> {
  await updates.runDue(Infinity);
}

/**
 * It is the step from "localDataModified" to "normal" that uploads the record.
 * @param edited When the user has written. The record is changed later, perhaps after a night in which the device slept.
 */
export function updateNoteStatus(note: NoteKey, status: CollaborationStatus, edited = Date.now()): void {
  const { docGuid } = note;
  if (status === "localDataModified") {
    if (!dirtyReports.has(docGuid)) rememberUnreported(note);
    rememberEdit(note, edited);
    dirtyReports.set(docGuid, {});
  }
  const report = dirtyReports.get(docGuid);
  addUpdate(note, `${docGuid}_${status}`, async (docApi) => {
    try {
      await docApi.updateCollaborationDocStatus(docGuid, status, edited);
    } catch (err) {
      Logger.error("updateCollaborationDocStatus", { err });
    }
    if (status !== "normal" || !report || dirtyReports.get(docGuid) !== report) return;
    dirtyReports.delete(docGuid);
    forgetUnreported(note);
  });
}

/** Whether a clean report of the note waits in the queue. */
export function isBeingReported(docGuid: string): boolean {
  return updates.hasTask(`${docGuid}_normal`);
}

/** @param readText Gives the text without the title, if the note is still there. It is called once, not for every key. */
export function updateNoteTextAbstract(
  note: NoteKey,
  readText: () => string | undefined | Promise<string | undefined>,
): void {
  addUpdate(note, note.docGuid, async (docApi) => {
    const text = await readText();
    // It fails for a note that was deleted meanwhile, and the server makes an abstract of its own anyway.
    if (text !== undefined) await docApi.updateAbstract(note.docGuid, text).catch(() => {});
  });
}
