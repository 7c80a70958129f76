import { commandKeyOf, type Disposer } from "../../../base/index.ts";

/** What the application and its editors hear on the document, wherever the focus is. */
const HELD_EVENTS = ["keydown", "keyup", "keypress", "beforeinput", "cut", "copy", "paste", "drop"];

/** With Ctrl or Command: the keys that edit a field. */
const EDITING_KEYS = /^(?:[acvx]|Backspace|Delete|Home|End|Arrow\w+)$/;
/** With Command: quit, hide and minimize. */
const WINDOW_KEYS = /^[qhm]$/;

/** Whether the browser or a menu could take the key for a command. */
function isCommand(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (key === "Escape" || /^F\d+$/.test(key)) return !(altKey && key === "F4");
  if (!(ctrlKey || metaKey) || event.getModifierState("AltGraph")) return false;
  // The browser's dialog that deletes what it has stored.
  if (shiftKey && /^(?:Backspace|Delete)$/.test(key)) return true;
  // With Shift the letters are commands of the browser.
  const name = shiftKey ? key : commandKeyOf(event);
  return altKey || !(EDITING_KEYS.test(name) || (metaKey && WINDOW_KEYS.test(name)));
}

function holdBack(event: Event): void {
  event.stopImmediatePropagation();
  // The browser has one history for the whole page, so its undo could reach a note.
  const isUndo = event instanceof InputEvent && event.inputType.startsWith("history");
  if (isUndo || event.type === "drop" || (event instanceof KeyboardEvent && isCommand(event))) event.preventDefault();
}

/** Keeps keys and the clipboard from every listener of the page. A field can still be typed in, and its form sent. */
export function holdBackInput(): Disposer {
  const end = new AbortController();
  for (const type of HELD_EVENTS) window.addEventListener(type, holdBack, { capture: true, signal: end.signal });
  return () => end.abort();
}
