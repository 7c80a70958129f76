import type { DocEntity } from "../../../sdk/index.ts";

// How a view is to open a note. The flags belong to one record in memory and are kept beside it, so that they can
// never be stored or sent with it.
const initEdit = new WeakSet<DocEntity>();
const initGotoBlock = new WeakMap<DocEntity, string>();

/** The view starts in editing mode. */
export function enableInitEdit(note: DocEntity): void {
  initEdit.add(note);
}

export function isInitEdit(note: DocEntity): boolean {
  return initEdit.has(note);
}

export function clearInitEdit(note: DocEntity): void {
  initEdit.delete(note);
}

/** The view scrolls to this block. */
export function setNoteInitPosition(note: DocEntity, blockId: string): void {
  initGotoBlock.set(note, blockId);
}

export function getNoteInitPosition(note: DocEntity): string | undefined {
  return initGotoBlock.get(note);
}

export function clearNoteInitPosition(note: DocEntity): void {
  initGotoBlock.delete(note);
}
