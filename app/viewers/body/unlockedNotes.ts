// A protected note has a readable copy on the device for as long as some window shows it. Each such page holds a shared
// web lock, which ends with its window however that goes; whoever finds the lock free removes the copy.
import type { Disposer } from "../../../base/index.ts";
import { Code, type DocApi, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNLOCKED_NOTES, LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";

const idOf = ({ kbGuid, docGuid }: NoteKey) => `${kbGuid}:${docGuid}`;
const lockName = (note: NoteKey) => `orv-note-shown-${note.docGuid}`;

/** This page's holds. Each ends when it is called, and answers once its note has been seen to. */
const holds = new Set<() => Promise<void>>();
const unlockings = new Set<Promise<unknown>>();
let isLockedForGood = false;

function setListed(note: NoteKey, isListed: boolean): void {
  const others = (LocalStore.get(KEY_UNLOCKED_NOTES) ?? []).filter((id) => id !== idOf(note));
  LocalStore.set(KEY_UNLOCKED_NOTES, isListed ? [...others, idOf(note)] : others);
  // The desktop shell does not end while there is one.
  window.orvApp.windowManager.sendMessage("onNoteUnlocked", idOf(note), isListed);
}

export function listUnlockedNotes(): NoteKey[] {
  // The shell names those of a window that has just gone, whose list may not have reached the disk.
  const named = new URLSearchParams(location.search).getAll("unlocked");
  return Array.from(new Set([...(LocalStore.get(KEY_UNLOCKED_NOTES) ?? []), ...named]), (id) => {
    const [kbGuid = "", docGuid = ""] = id.split(":");
    return { kbGuid, docGuid };
  });
}

/** Removes the note's readable copy unless a window shows it. */
export function lockUnlessShown(store: AppStore, note: NoteKey): Promise<void> {
  return lockWith(getNoteKbServices(store, note).docApi, note);
}

async function lockWith(docApi: DocApi, note: NoteKey): Promise<void> {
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
  const locked = held.then(() => lockWith(docApi, note)).finally(() => holds.delete(end));
  logFailure(locked, "Failed to lock the note again");
  const end = () => {
    release();
    return locked;
  };
  holds.add(end);
  return release;
}

/** Opens the package of a note that this page shows, unless its window is closing. */
export async function unlockAgain(docApi: DocApi, note: NoteKey, password: string): Promise<void> {
  if (isLockedForGood) return;
  const unlocking = docApi.decryptDoc(note.docGuid, password);
  unlockings.add(unlocking);
  await unlocking.finally(() => unlockings.delete(unlocking));
}

/** For a window that is about to close. */
export async function lockForGood(): Promise<void> {
  isLockedForGood = true;
  await Promise.allSettled(unlockings);
  await Promise.allSettled(Array.from(holds, (end) => end()));
}
