// A tab outlives a switch of the knowledge base, so views and tools go by the note's own, never by the current one.
import { type DocEntity, type KbServices, OrvSdkError } from "../../sdk/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { canEditNote } from "../store/notes/noteRights.ts";

/** @throws OrvSdkError Assert when nobody is signed in, or the user has left the note's knowledge base. */
export function getNoteKbServices(store: AppStore, { kbGuid }: Pick<DocEntity, "kbGuid">): KbServices {
  const kb = store.kbs?.getKb(kbGuid);
  OrvSdkError.assert(kb, `no kb: ${kbGuid}`);
  return store.requireUser().getKbService(kb);
}

/** Nobody edits a note in the trash. Observable. */
export function canEditOwnNote({ user, kbs }: AppStore, note: DocEntity): boolean {
  const kb = kbs?.getKb(note.kbGuid);
  return !!user && !!kb && !note.deletedInfo && canEditNote(note, kb, user.account);
}
