// A protected note has a readable copy on the device for as long as some window shows it. Each such page holds a shared
// web lock, which ends with its window however that goes; whoever finds the lock free removes the copy.
import type { Disposer } from "../../../base/index.ts";
import { Code, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNLOCKED_NOTES, LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../store/logFailure.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { getNoteKbServices } from "../noteKb.ts";

const idOf = ({ kbGuid, docGuid }: NoteKey) => `${kbGuid}:${docGuid}`;
const lockName = (note: NoteKey) => `orv-note-shown-${note.docGuid}`;

function setListed(note: NoteKey, isListed: boolean): void {
  const others = (LocalStore.get(KEY_UNLOCKED_NOTES) ?? []).filter((id) => id !== idOf(note));
  LocalStore.set(KEY_UNLOCKED_NOTES, isListed ? [...others, idOf(note)] : others);
}

export function listUnlockedNotes(): NoteKey[] {
  return (LocalStore.get(KEY_UNLOCKED_NOTES) ?? []).map((id) => {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    return { kbGuid, docGuid };
  });
}

/** Removes the note's readable copy unless a window shows it. */
export function lockUnlessShown(store: AppStore, note: NoteKey): Promise<void> {
  return lockWith(getNoteKbServices(store, note).docApi, note);
}

async function lockWith(docApi: { encryptDoc(docGuid: string): Promise<void> }, note: NoteKey): Promise<void> {
  await navigator.locks.request(lockName(note), { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    await docApi.encryptDoc(note.docGuid).catch((err: unknown) => {
      // A note that is gone, or no longer protected, has nothing to lock.
      const { code } = OrvSdkError.from(err);
      if (code !== Code.NotFound && code !== Code.Forbidden) throw err;
    });
    setListed(note, false);
  });
}

/** Keeps a protected note readable until the answer is called. */
export function holdUnlocked(store: AppStore, note: NoteKey): Disposer {
  // Taken now: the end may come with signing out.
  const { docApi } = getNoteKbServices(store, note);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const held = navigator.locks.request(lockName(note), { mode: "shared" }, () => {
    setListed(note, true);
    return released;
  });
  logFailure(
    held.then(() => lockWith(docApi, note)),
    "Failed to lock the note again",
  );
  return release;
}
