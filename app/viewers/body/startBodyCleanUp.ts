import { debounce } from "es-toolkit";
import { reaction } from "mobx";
import { holdsChangedFile } from "../../editorext/files/fileRequests.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNWRITTEN_BODY, KEY_WINDOW_CLOSED, LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { queryNoteCloseable } from "../../store/tabs/noteCommands.ts";
import { isUploadingFiles, keepUploads, tellOfUpload } from "../../store/tabs/runningUploads.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { followOtherWindows } from "./saveBody.ts";
import { listUnlockedNotes, lockForGood, lockUnlessShown } from "./unlockedNotes.ts";
import { listUnwrittenBodies, storeUnwrittenBody } from "./unwrittenBodies.ts";

/** A window's locks end a moment after its last word, or seconds later when the disk takes nothing and its page stands still. */
const CLOSING_MS = [1000, 10_000];

/** What belongs to this device's other users waits for them. */
function listOwn<Note extends NoteKey>(store: AppStore, notes: Note[]): Note[] {
  return notes.filter(({ kbGuid }) => store.user && store.kbs?.getKb(kbGuid));
}

function storeUnwrittenBodies(store: AppStore): void {
  for (const note of listOwn(store, listUnwrittenBodies())) {
    const storing = storeUnwrittenBody(store, note, store.getCertPassword(note.kbGuid));
    logFailure(storing, "Failed to store the note's last changes");
  }
}

/** Only here it is known of them, so each sync would pass for one that has sent all. */
function reportLockedBodies(store: AppStore): void {
  for (const { isSealed, ...note } of listOwn(store, listUnwrittenBodies())) {
    if (!isSealed || store.getCertPassword(note.kbGuid)) continue;
    const reporting = getNoteKbServices(store, note).docApi.reportLockedText(note.docGuid);
    logFailure(reporting, "Failed to tell of the note's last changes");
  }
}

function cleanUp(store: AppStore): void {
  storeUnwrittenBodies(store);
  for (const note of listOwn(store, listUnlockedNotes())) {
    logFailure(lockUnlessShown(store, note), "Failed to lock the note again");
  }
}

/**
 * Saves and locks this window's notes when the shell closes it. What a window has left undone that closed otherwise is
 * finished after signing in, or by another window at once.
 */
export function startBodyCleanUp(store: AppStore): void {
  reaction(
    () => store.user && store.kbs,
    () => cleanUp(store),
  );
  // Protected text may have waited for its password.
  reaction(
    () => Array.from(store.certPasswordMap),
    () => storeUnwrittenBodies(store),
  );
  // Or for another device's text, with which it is to be put together.
  window.addEventListener("online", () => storeUnwrittenBodies(store));
  reaction(
    () => store.sync.isSyncing(),
    (isSyncing) => isSyncing || reportLockedBodies(store),
  );
  const cleanUps = CLOSING_MS.map((ms) => debounce(() => cleanUp(store), ms));
  window.addEventListener("storage", ({ key, newValue }) => {
    // A long body may be left well after its window's last word.
    if (key === KEY_WINDOW_CLOSED || (newValue && key?.startsWith(KEY_UNWRITTEN_BODY)))
      for (const cleanUpSoon of cleanUps) cleanUpSoon();
  });
  followOtherWindows(store);
  // A view that fails to store its changes leaves them behind when the page goes.
  const saveOpenNotes = () =>
    Promise.allSettled([
      store.noteList.finishChanges(),
      ...Array.from(store.noteViews.noteViewState.keys(), (docGuid) => queryNoteCloseable(docGuid)),
    ]);
  window.pageEnding = {
    // A view that uploads waits a moment.
    mayEnd: async () => {
      await saveOpenNotes();
      if (holdsChangedFile()) return "asks";
      if (!isUploadingFiles()) return "yes";
      tellOfUpload();
      return "busy";
    },
    end: async () => {
      await keepUploads();
      await saveOpenNotes();
      await lockForGood();
    },
  };
  window.addEventListener("pagehide", () => LocalStore.set(KEY_WINDOW_CLOSED, Date.now()));
}
