import type { Editor } from "../../editor/Editor.ts";
import { clientType } from "../../utils/client.ts";
import { findParentBox } from "../box/boxElement.ts";
import { flushSelectionRepair, isMisplaced } from "../container/fixSelection.ts";
import { getRange, getSelectionDetail } from "../selection/readSelection.ts";
import { dispatchKey } from "./Keydown.ts";

/**
 * Firefox on Android selects what a keyboard replaces or deletes, and reports the key "Process" only then.
 * @returns whether the key is used up.
 */
export function takeKeyboardSelection(editor: Editor, event: KeyboardEvent): boolean {
  const range = getRange();
  if (!clientType.isAndroid || event.key !== "Process" || !range || range.collapsed || editor.isComposing())
    return false;
  leaveBoxBefore(range);
  if (!isMisplaced(range)) return false;
  editor.fixSelection();
  flushSelectionRepair();
  // Nothing is left of the break before a line, which is but a gap between elements.
  const { collapsed, startOffset } = getSelectionDetail(editor);
  return collapsed && startOffset === 0 && dispatchKey(editor, new KeyboardEvent("keydown", { key: "Backspace" }));
}

/** Letters behind a box are selected from the very end of that, and it would go with them. */
function leaveBoxBefore(range: Range): void {
  const box = findParentBox(range.startContainer);
  if (!box) return;
  const rest = range.cloneRange();
  rest.setEndAfter(box);
  if (!String(rest) && !rest.cloneContents().querySelector("br")) range.setStartAfter(box);
}
