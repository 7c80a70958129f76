// How the rest of the page speaks to the view that shows a note.
import type { DocEntity } from "../../../sdk/index.ts";
import { EarlyKeys } from "../notes/EarlyKeys.ts";
import { isCoEditNote } from "../notes/noteKinds.ts";
import type { Disposer } from "../../../base/index.ts";

export type NoteCommand = "close" | "edit" | "focus" | "find" | "gotoBlock" | "undo" | "redo";

/** Returns nothing for another note, or for a command that it doesn't handle. */
type NoteCommandListener = (docGuid: string, command: NoteCommand, blockId?: string) => Promise<boolean> | undefined;

const listeners = new Set<NoteCommandListener>();

export function addNoteCommandListener(listener: NoteCommandListener): Disposer {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** The first view that answers decides; without one the answer is yes. */
async function dispatch(...command: Parameters<NoteCommandListener>): Promise<boolean> {
  for (const listener of listeners) {
    const answer = listener(...command);
    if (answer) return answer;
  }
  return true;
}

export async function queryNoteCloseable(docGuid: string): Promise<boolean> {
  await EarlyKeys.of(docGuid)?.whenTaken();
  return dispatch(docGuid, "close");
}

/** For notes that are about to be deleted: a body is stored only after a pause in the typing. */
export async function saveOpenBodies(notes: readonly DocEntity[]): Promise<void> {
  const bodies = notes.filter(({ type }) => !isCoEditNote(type));
  await Promise.all(bodies.map(({ docGuid }) => queryNoteCloseable(docGuid)));
}

/** Switches between reading and editing. */
export function editNote(docGuid: string): Promise<boolean> {
  return dispatch(docGuid, "edit");
}

export function focusToNote(docGuid: string): Promise<boolean> {
  return dispatch(docGuid, "focus");
}

export function showFindDialog(docGuid: string): Promise<boolean> {
  return dispatch(docGuid, "find");
}

/** Takes back what was written there last, or does it again. */
export function takeBackInNote(docGuid: string, direction: "undo" | "redo"): Promise<boolean> {
  return dispatch(docGuid, direction);
}

/** Scrolls to the block and flashes it. */
export function gotoNoteBlock(docGuid: string, blockId: string): Promise<boolean> {
  return dispatch(docGuid, "gotoBlock", blockId);
}
