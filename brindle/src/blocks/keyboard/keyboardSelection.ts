import type { Editor } from "../../editor/Editor.ts";
import { clientType } from "../../utils/client.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { findParentBox } from "../box/boxElement.ts";
import { flushSelectionRepair, isMisplaced } from "../container/fixSelection.ts";
import { getPreviousBlock, isInStretches } from "../container/navigation.ts";
import { getRange, getSelectionDetail, isCollapsed } from "../selection/readSelection.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";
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

/**
 * A Mac names the letters that it replaces, such as an "e" by an "é", by the number of those before them. What the browser
 * skips of a long note has none, and that changes when the view goes back to the caret: then it selects letters in a far
 * line. Those before the caret are meant. Only a shorthand that Enter has ended stands in the line above.
 * @returns the caret's place when letters of another line were selected.
 */
export function selectReplaced(editor: Editor): BlockSelection | null {
  const { lastSelectionDetail: caret } = editor;
  if (!clientType.isMac || isCollapsed() || !caret?.collapsed || !hasBlocks(caret)) return null;
  const { startBlock: block, startOffset: offset } = caret;
  const { startBlock, endBlock } = getSelectionDetail(editor);
  if (startBlock === block || endBlock === block || !editor.isInEditor(block) || !isTextTypeBlock(block)) return null;
  const isFar = isInStretches(editor.rootContainer()) && endBlock !== getPreviousBlock(block);
  if (isFar) selectBlock(block, Math.max(0, offset - String(document.getSelection()).length), offset);
  return caret;
}

/** Letters behind a box are selected from the very end of that, and it would go with them. */
function leaveBoxBefore(range: Range): void {
  const box = findParentBox(range.startContainer);
  if (!box) return;
  const rest = range.cloneRange();
  rest.setEndAfter(box);
  if (!String(rest) && !rest.cloneContents().querySelector("br")) range.setStartAfter(box);
}
