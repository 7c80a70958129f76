import type { Disposer } from "../../../base/index.ts";
import { KEY_OPENING_NOTES, LocalStore } from "../localStore.ts";

/** A note that stops its window does so while it is first drawn. */
const OPENING_MS = 10_000;

const readOpening = () => LocalStore.get(KEY_OPENING_NOTES) ?? [];

/** Whether a window ended over the note: it went silent or was killed, and no other has shown the note since. */
export function hasEndedWindow(docGuid: string): boolean {
  return readOpening().includes(docGuid);
}

/** Call when the note begins to open, and the result when it closes. */
export function watchOpening(docGuid: string): Disposer {
  LocalStore.set(KEY_OPENING_NOTES, [...new Set([...readOpening(), docGuid])]);
  const end = () => {
    clearTimeout(timer);
    window.removeEventListener("pagehide", end);
    const others = readOpening().filter((each) => each !== docGuid);
    LocalStore.set(KEY_OPENING_NOTES, others);
  };
  const timer = setTimeout(end, OPENING_MS);
  window.addEventListener("pagehide", end);
  return end;
}
