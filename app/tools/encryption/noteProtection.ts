import type { CertEntity, DocEntity, KbServices } from "../../../sdk/index.ts";
import { lockUnlessShown } from "../../viewers/body/unlockedNotes.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { getAppStore } from "../../store/useAppStore.ts";

type Notes = readonly DocEntity[];

export function availableCert(cert: CertEntity | null | undefined): boolean {
  return Boolean(cert?.d && cert.e && cert.n);
}

/** Fails only when every note has had its turn, so that a second try doesn't meet the first one's work. */
async function changeEach(notes: Notes, change: (note: DocEntity) => Promise<void>): Promise<void> {
  const changes = notes.map(change);
  await Promise.allSettled(changes);
  await getAppStore().tabs.updateOpenedNotes();
  await Promise.all(changes);
}

/** Protects those of the notes that aren't yet, and remembers the password for this run. */
export function encryptDocs({ docApi }: KbServices, notes: Notes, password: string): Promise<void> {
  const store = getAppStore();
  const open = notes.filter((note) => !note.protected);
  return changeEach(open, async (note) => {
    // Brings the body here. A co-edited note has none, and the next call refuses it in plain words.
    if (!isCoEditNote(note.type)) await docApi.getHtml(note.docGuid);
    await docApi.updateDocInfo(note.docGuid, { protected: 1, password });
    store.setCertPassword(note.kbGuid, password);
    // Or its readable copy would stay on this device until somebody opens and closes the note.
    await lockUnlessShown(store, note);
  });
}

export function decryptDocs({ docApi }: KbServices, notes: Notes, password: string): Promise<void> {
  const locked = notes.filter((note) => note.protected);
  return changeEach(locked, async ({ kbGuid, docGuid }) => {
    await docApi.updateDocInfo(docGuid, { protected: 0, password });
    getAppStore().setCertPassword(kbGuid, password);
  });
}
