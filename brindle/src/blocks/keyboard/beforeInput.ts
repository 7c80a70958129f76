/**
 * The browser may edit characters inside one run of text, and nothing else: left to itself it would merge and copy
 * block elements and invent markup. Edits that reach it without a key that we know (Ctrl+Backspace, an emoji picker,
 * dictation, a phone's keyboard, the system's menus) are turned into our own here.
 */
import type { Editor } from "../../editor/Editor.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { isSafari } from "../../utils/browser.ts";
import { clientType } from "../../utils/client.ts";
import { readBlockText } from "../blockData.ts";
import { isEmbedBlock, isTextTypeBlock, nodeInBlockTools } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { findParentBox } from "../box/boxElement.ts";
import { getCaretPosDeep, tryRestoreCaretPos } from "../container/caretPos.ts";
import { reloadBlock } from "../container/pageEdits.ts";
import { isViewingAsMindmap } from "../list/mindmap/mindmapMarks.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { getRangeDetail, getSelectionDetail } from "../selection/readSelection.ts";
import { selectBlock, selectBlocks } from "../selection/selectBlocks.ts";
import { isSelectionWritable } from "../selection/selectedBlocks.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";
import { deleteAndPlaceCaret } from "../text-element/textKeys.ts";
import { dispatchKey } from "./Keydown.ts";
import { keepingLook } from "./keepingLook.ts";
import { selectReplaced } from "./keyboardSelection.ts";

export function handleBeforeInput(editor: Editor, event: InputEvent): void {
  const { target } = event;
  const inOwnField = target instanceof Node && (nodeInBlockTools(target) || findParentBox(target) !== null);
  if (inOwnField || !event.cancelable || event.defaultPrevented || editor.isComposing()) return;
  // An edit of ours that fails half way must not be finished by the browser.
  let taken = true;
  try {
    taken = editor.isReadOnly() || takeInput(editor, event);
  } finally {
    if (taken) event.preventDefault();
  }
}

/** @returns false when the browser may go on. */
function takeInput(editor: Editor, event: InputEvent): boolean {
  const caret = event.inputType === "insertText" && event.data ? selectReplaced(editor) : null;
  if (caret) {
    editor.pastePlainText(event.data ?? "");
    if (getSelectionDetail(editor).startBlock !== caret.startBlock) selectBlock(caret.startBlock, caret.startOffset);
    return true;
  }
  const press = (key: string, shiftKey = false) => dispatchKey(editor, new KeyboardEvent("keydown", { key, shiftKey }));
  const detail = getSelectionDetail(editor);
  if (detail.startBlock && isViewingAsMindmap(detail.startBlock)) return true;
  // Safari gives no type to dictated words that it has other readings for.
  switch (event.inputType || (isSafari() && "insertText")) {
    // GNOME's browser ends a composition before it writes the text, or has none for a letter.
    case "insertFromComposition":
    case "insertText": {
      const isInText = hasBlocks(detail) && detail.startBlock === detail.endBlock && isTextTypeBlock(detail.startBlock);
      // Safari writes over what was selected when it asked, so no room can be made for it.
      if (isInText && (detail.collapsed || isSafari())) {
        if (!editor.isBlockWritable(detail.startBlock)) return true;
        // It gives several words a look that only the page has.
        if (!detail.collapsed) keepingLook(editor, detail, () => {});
        return false;
      }
      // "Process" is the key that types without being a character: it makes room, and no rule takes it for itself.
      if (!isSafari()) return press("Process");
      if (event.data) editor.pastePlainText(event.data);
      return true;
    }
    case "insertReplacementText":
      return !isSelectionWritable(editor, detail);
    case "insertTranspose":
      if (hasBlocks(detail) && detail.collapsed && isSelectionWritable(editor, detail)) swapLetters(detail);
      return true;
    case "insertParagraph":
    case "insertLineBreak": {
      const init = { key: "Enter", code: "Enter", shiftKey: event.inputType === "insertLineBreak" };
      const enter = new KeyboardEvent("keydown", init);
      if (isSafari() && editor.autoSuggest.handleKeydown(enter)) return true;
      dispatchKey(editor, enter);
      editor.fixSelection({ autoScroll: true });
      return true;
    }
  }
  if (!event.inputType.startsWith("delete") || !hasBlocks(detail)) return true;
  const isFromKeyboard = clientType.isAndroid && event.inputType === "deleteContentBackward" && !detail.collapsed;
  if (isFromKeyboard) return takeSelectedDeletion(editor, detail);
  if (!isSelectionWritable(editor, detail)) return true;

  const range = detail.collapsed ? getTargetRange(event) : null;
  const doomed = range && getRangeDetail(range, 1);
  const block = detail.startBlock;
  if (range && doomed && hasBlocks(doomed) && isTextTypeBlock(block)) {
    if (isPartOfOneTextNode(range)) return false;
    const start = doomed.startBlock === block ? doomed.startOffset : 0;
    const end = doomed.endBlock === block ? doomed.endOffset : getBlockTextLength(block);
    if (start < end) {
      deleteAndPlaceCaret(block, start, end);
      return true;
    }
  }
  press(event.inputType.endsWith("Forward") ? "Delete" : "Backspace");
  return true;
}

/** The letters around the caret, or the last two. The browser loses the caret's place when the first one is among them. */
function swapLetters({ startBlock: block, startOffset }: BlockSelection): void {
  if (!isTextTypeBlock(block)) return;
  const text = readBlockText(block);
  const end = Math.min(startOffset + 1, text.getLength());
  if (end < 2) return;
  const [before, letters, after] = text.splitToThree(end - 2, 2);
  // Halves of a sign such as an emoji mean nothing.
  if (/[\uD800-\uDFFF]/.test(letters.toPlainText())) return;
  const [first, second] = letters.split(1);
  writeBlockText(block, RichTextDocument.combine(before, second, first, after).autoMerge(), end);
  selectBlock(block, end);
}

/**
 * Chromium on Android selects what a keyboard deletes, asks, and then deletes it whatever the answer is, unless the place
 * has gone from the page. So the line is drawn anew.
 */
function takeSelectedDeletion(editor: Editor, detail: BlockSelection): boolean {
  const { startBlock, startOffset, endBlock, endOffset, range } = detail;
  const caret = editor.undoState.lastCaretPos();
  const caretBlock = editor.getBlockById(caret.blockId);
  const isWritable = isSelectionWritable(editor, detail);
  // It takes a box for the letters shown in it, and an embed for the last ones above.
  const isObject = findParentBox(range.commonAncestorContainer) !== null || (!!caretBlock && isEmbedBlock(caretBlock));
  const isTaken = !isWritable || isObject || !isPartOfOneTextNode(range);
  if (isTaken) {
    const hasLetters = !isObject && /[^\t\n\u200B]/.test(String(document.getSelection()));
    const drawn = reloadBlock(endBlock);
    if (hasLetters) selectBlocks(startBlock === endBlock ? drawn : startBlock, startOffset, drawn, endOffset);
    // It is the break before a line, a box or an embed. What that means is known to Backspace at the caret.
    else tryRestoreCaretPos(editor, caret);
    if (isWritable) dispatchKey(editor, new KeyboardEvent("keydown", { key: "Backspace" }));
  }
  // Then it counts letters to place the caret, which goes wrong behind a box, or where a line has lost its mark.
  const place = getCaretPosDeep(editor);
  editor.rootContainer().addEventListener("keyup", () => tryRestoreCaretPos(editor, place), { once: true });
  return isTaken;
}

function getTargetRange(event: InputEvent): Range | null {
  const [target] = event.getTargetRanges();
  if (!target) return null;
  const range = new Range();
  range.setStart(target.startContainer, target.startOffset);
  range.setEnd(target.endContainer, target.endOffset);
  return range;
}

function isPartOfOneTextNode({ startContainer: node, startOffset, endContainer, endOffset }: Range): boolean {
  return (
    node instanceof Text && node === endContainer && endOffset > startOffset && endOffset - startOffset < node.length
  );
}
