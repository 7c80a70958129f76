// The notes that were typed in and whose records have yet to say so. The reports wait in memory for seconds; with this
// list the next start makes up for those that a closing window took along.
import type { DocEntity } from "../../../sdk/index.ts";
import { KEY_EDITED, KEY_UNREPORTED_NOTES, LocalStore } from "../../store/localStore.ts";

type NoteKey = Pick<DocEntity, "kbGuid" | "docGuid">;

/** As the editor's database names a note. */
function idOf({ kbGuid, docGuid }: NoteKey): string {
  return `${kbGuid}:${docGuid}`;
}

export function readUnreportedIds(): string[] {
  return LocalStore.get(KEY_UNREPORTED_NOTES) ?? [];
}

export function isUnreported(note: NoteKey): boolean {
  return readUnreportedIds().includes(idOf(note));
}

export function rememberUnreported(note: NoteKey): void {
  LocalStore.set(KEY_UNREPORTED_NOTES, [...new Set([...readUnreportedIds(), idOf(note)])]);
}

/** Called for every key. */
export function rememberEdit({ docGuid }: NoteKey, time: number): void {
  LocalStore.set(`${KEY_EDITED}${docGuid}`, time);
}

/** 0 when that isn't known: then the note keeps its date. */
export function readEditTime({ docGuid }: NoteKey): number {
  return LocalStore.get(`${KEY_EDITED}${docGuid}`) ?? 0;
}

export function forgetUnreported(note: NoteKey): void {
  LocalStore.remove(`${KEY_EDITED}${note.docGuid}`);
  LocalStore.set(
    KEY_UNREPORTED_NOTES,
    readUnreportedIds().filter((id) => id !== idOf(note)),
  );
}
