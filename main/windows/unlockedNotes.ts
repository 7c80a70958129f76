// A protected note has a readable copy on the disk while a window shows it, and only a page can remove that. When the
// system's frame closes the last window, that one gets no time to; so an unseen one is opened for it.
import { delay } from "../../base/index.ts";
import type { ShellWindow } from "../shell/Shell.ts";
import { resolveHtmlPath } from "../start/paths.ts";

const LOCK_TIMEOUT_MS = 60_000;

const unlocked = new Set<string>();
let onAllLocked = () => {};

export function followUnlockedNotes(window: ShellWindow): void {
  window.events.on("message", (channel, [noteId, isUnlocked]) => {
    if (channel !== "onNoteUnlocked") return;
    if (isUnlocked) unlocked.add(String(noteId));
    else unlocked.delete(String(noteId));
    if (unlocked.size === 0) onAllLocked();
  });
}

export function hasUnlockedNotes(): boolean {
  return unlocked.size > 0;
}

/** Closes the window when its page has locked them all. What it cannot lock in time is left to the next start. */
export async function lockNotesIn(window: ShellWindow): Promise<void> {
  const allLocked = new Promise<void>((resolve) => (onAllLocked = resolve));
  try {
    const query = new URLSearchParams([["page", "cleanUp"], ...Array.from(unlocked, (id) => ["unlocked", id])]);
    const locking = window.load(resolveHtmlPath(`index.html?${query}`)).then(() => allLocked);
    await Promise.race([locking, delay(LOCK_TIMEOUT_MS)]);
  } finally {
    unlocked.clear();
    window.close();
  }
}
