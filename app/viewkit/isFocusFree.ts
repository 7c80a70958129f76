import { isFocusLost } from "./isFocusLost.ts";

const FIELD = "input, textarea, [contenteditable=true]:not([role=tabpanel] *)";

/** Whether a new note may take the focus: always, unless the user writes in a field by now. The last note is none. */
export function isFocusFree(): boolean {
  return isFocusLost() || !document.activeElement?.matches(FIELD);
}
