import { commandKeyOf } from "../../../base/index.ts";
import type { KeyPress } from "../matchesAccelerator.ts";

/** With Ctrl or Command: new window and tab, history, downloads, source, open, save, print, bookmark, find. */
const LETTERS = new Set("nthjuospdfg");
/** Help, find again, caret browsing. */
const FUNCTION_KEYS = new Set(["F1", "F3", "F7"]);

/**
 * Whether Chromium would answer this key with a window or dialog of the browser, which has no place in Orvella. The shell
 * closes such windows whatever has opened them; this spares the person the sight of one.
 */
export function isBrowserShortcut(press: KeyPress, isMac: boolean, isEditing: boolean): boolean {
  if (FUNCTION_KEYS.has(press.key)) return true;
  // The browser's task manager.
  if (press.key === "Escape" && press.shiftKey && !isMac) return true;
  if (press.altKey || !(isMac ? press.metaKey : press.ctrlKey)) return false;
  // The dialog that deletes the profile's data.
  if (press.key === (isMac ? "Backspace" : "Delete")) return press.shiftKey;
  const letter = commandKeyOf(press);
  // This one hides the program.
  if (isMac && letter === "h" && !press.shiftKey) return false;
  // In editable text this one underlines.
  return LETTERS.has(letter) && !(letter === "u" && isEditing);
}
