/** Decides who gets a key. One that nobody takes goes to the browser, which types it. */
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { isSafari } from "../../utils/browser.ts";
import { getBlockPadding } from "../blockFields.ts";
import { handleKeydownEvent } from "../blockHooks.ts";
import { getParentComplexBlock, isList, isTextTypeBlock, nodeInBlockTools } from "../blockKinds.ts";
import { indentCodeLines } from "../code/indentation.ts";
import { flushSelectionRepair, isMisplaced } from "../container/fixSelection.ts";
import { getNextBlock, getParentBlock, getParentContainer, getRootContainer } from "../container/navigation.ts";
import { clearSelection } from "../selection/clearSelection.ts";
import { getRange, getSelectionDetail, isEqualSelectionDetail } from "../selection/readSelection.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { isSelectionWritable } from "../selection/selectedBlocks.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";
import { moveOutCodeSpan } from "../text-element/textTyping.ts";
import { ArrowControl } from "./ArrowControl.ts";
import { handleBlockKey, isEditingKey } from "./blockKeys.ts";
import { cancelEvent } from "./cancelEvent.ts";
import { keepingLook, takesStyles } from "./keepingLook.ts";
import {
  hasCtrlOrCmd,
  isBackspace,
  isControlEvent,
  isEnterOnly,
  isMac,
  isNavigationKey,
  isPrintableKey,
  isShiftEnter,
  isShiftTab,
  isShortcutEvent,
  isTab,
} from "./keyboardTypes.ts";
import { Shortcut } from "./Shortcut.ts";

export function Keydown(event: KeyboardEvent): void {
  const { target } = event;
  if (!(target instanceof Node)) return;
  const root = getRootContainer(target);
  const editor = root && getEditor(root);
  if (!editor || editor.isReadOnly()) return;
  if (nodeInBlockTools(target)) {
    if (isTab(event)) leaveBlockTools(editor, target, event);
  } else if (!editor.isComposing() && !hasPickedAccent(event)) {
    // An Enter that is meant for a list of suggestions comes back, too.
    const isHeardLater = event.key === "Enter" && comesBackAsInput(editor, event);
    if (!isHeardLater && editor.autoSuggest.handleKeydown(event)) return;
    bringSelectionIntoText(editor);
    if (comesBackAsInput(editor, event)) return event.stopPropagation();
    if (!dispatchKey(editor, event)) return;
    cancelEvent(event);
    // The browser scrolls only for what it writes itself.
    if (event.key === "Enter") editor.fixSelection({ autoScroll: true });
  }
}

/** A Mac's list of accents for a held letter uses the arrows, and tells the page of them. */
function hasPickedAccent(event: KeyboardEvent): boolean {
  return event.keyCode === 229 && isNavigationKey(event.key);
}

/**
 * An iPhone's keyboard has to hear of Enter and Backspace, or it takes the next letters for more of the last word: a Korean
 * one then deletes the new line. A Backspace at a line's start doesn't always come back.
 */
function comesBackAsInput(editor: Editor, event: KeyboardEvent): boolean {
  if (!isSafari() || !(isEnterOnly(event) || isBackspace(event))) return false;
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail) || !detail.collapsed || !isTextTypeBlock(detail.startBlock)) return false;
  return event.key === "Enter" || detail.startOffset > 0;
}

/**
 * Ctrl+End, for one, leaves the caret behind the last block's buttons, or behind a table. A quick next key comes before
 * that is reported, and would be written there or lost.
 */
function bringSelectionIntoText(editor: Editor): void {
  const range = getRange();
  if (!range || !isMisplaced(range)) return;
  editor.fixSelection();
  flushSelectionRepair();
}

/** @returns whether the key is used up. */
export function dispatchKey(editor: Editor, event: KeyboardEvent): boolean {
  const detail = getSelectionDetail(editor);
  const { lastSelectionDetail } = editor;
  // The browser reports a moved caret late, and a quick letter must not take up what waited at the old place.
  if (lastSelectionDetail && !isEqualSelectionDetail(detail, lastSelectionDetail)) editor.clearWaitingCommand();
  editor.lastSelectionDetail = detail;
  // AltGr types characters, but Windows reports it as Ctrl and Alt.
  if (isShortcutEvent(event) && !event.getModifierState("AltGraph")) {
    if (Shortcut(editor, event) || (isMac() && event.metaKey && event.key === "Backspace")) return true;
    if (!hasCtrlOrCmd(event) || !event.key.startsWith("Arrow")) return false;
  }
  if (!hasBlocks(detail)) {
    const selector = editor.getAgentSelector();
    if (selector.isMultiSelected()) selector.handleMultiBlocksEvent(event);
    // Function keys write nothing, and one of them opens the context menu.
    return !/^(F\d+|ContextMenu)$/.test(event.key);
  }
  if (isNavigationKey(event.key)) return moveCaret(editor, detail, event);
  if (!isSelectionWritable(editor, detail)) return true;
  if (detail.startBlock !== detail.endBlock) return handleMultiBlockKey(editor, detail, event);
  if (detail.focusedOnInput) return event.key === "Enter";
  if (!detail.collapsed && takesStyles(detail.startBlock) && (event.key === "[" || event.key === "]")) {
    editor.executeTextCommand("link");
    return true;
  }
  const breaksSelection = !detail.collapsed && event.key === "Enter";
  const handle = () => handleBlockKey(editor, detail, event) || askBlock(editor, event);
  return breaksSelection ? editor.inUndoGroup(handle) : handle();
}

function leaveBlockTools(editor: Editor, target: Node, event: KeyboardEvent): void {
  const block = getParentBlock(target);
  if (!block) return;
  cancelEvent(event);
  editor.rootContainer().focus({ preventScroll: true });
  selectBlock(getNextBlock(block) ?? editor.insertTextBlock(getParentContainer(block), -1, ""), 0);
}

function moveCaret(editor: Editor, detail: BlockSelection, event: KeyboardEvent): boolean {
  // Also at the end of the last line: it is the way out of a link.
  editor.clearWaitingCommand();
  if (event.key === "ArrowRight" && !isControlEvent(event) && moveOutCodeSpan(detail)) return true;
  try {
    ArrowControl(editor, event, detail);
  } catch (error) {
    console.warn(`failed to handle arrow event: ${error instanceof Error ? error.message : String(error)}`);
  }
  return event.defaultPrevented;
}

/** The complex block around the caret is asked first, then the caret's own block. */
function askBlock(editor: Editor, event: KeyboardEvent): boolean {
  // Read again: the step before may have removed the selection or moved the caret off an embed.
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail)) return true;
  const block = detail.startBlock;
  const complexBlock = getParentComplexBlock(block);
  if (complexBlock && handleKeydownEvent(complexBlock, detail, event)) return true;
  if (handleKeydownEvent(block, detail, event)) return true;
  if (isTab(event)) editor.indentBlock(block);
  else if (isShiftTab(event) && getBlockPadding(block)) editor.outdentBlock(block);
  return isTab(event) || isShiftTab(event);
}

function handleMultiBlockKey(editor: Editor, detail: BlockSelection, event: KeyboardEvent): boolean {
  if (isTab(event) || isShiftTab(event)) {
    if (indentCodeLines(editor, detail, isShiftTab(event))) return true;
    editor.executeBlockCommand(`${isList(detail.startBlock) ? "list/" : ""}${isTab(event) ? "indent" : "outdent"}`);
    return true;
  }
  if (!isEditingKey(event)) return false;
  editor.undoState.rememberCaretPos();
  if (isShiftEnter(event)) {
    return editor.inUndoGroup(() => {
      clearSelection(detail, { merge: true });
      return dispatchKey(editor, event);
    });
  }
  if (!isPrintableKey(event.key)) {
    clearSelection(detail, { merge: event.key !== "Enter" });
    return true;
  }
  editor.undoState.replace(() => keepingLook(editor, detail, () => clearSelection(detail, { merge: true })));
  editor.undoState.rememberCaretPos();
  const { startBlock } = getSelectionDetail(editor);
  return !(startBlock && isTextTypeBlock(startBlock) && editor.isBlockWritable(startBlock));
}
