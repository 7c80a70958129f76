// The browser types into the page by itself. These listeners store what it did, and undo what it must not do.
import type { Editor } from "../../editor/Editor.ts";
import { findEditor } from "../../editor/registry.ts";
import { isTag } from "../../utils/dom.ts";
import { getBlockContent, getBlockToolsContainer, hasBlockContent } from "../blockElement.ts";
import { getTextElement, isTextTypeBlock, nodeInBlockTools } from "../blockKinds.ts";
import { BOX_SELECTOR } from "../box/boxElement.ts";
import { processQuickInput } from "../quick-input/QuickInput.ts";
import { getSelection } from "../selection/readSelection.ts";
import { convertToTextWithFillChar, getNodeText } from "../text-element/textLength.ts";
import { handleInputWithAttributes, keepWaitingLink } from "../text-element/textTyping.ts";
import { handleBeforeInput as guardInput } from "../keyboard/beforeInput.ts";
import { handleBlockTextChanged } from "../updateBlock.ts";
import { checkHeldHeight, holdHeight, releaseHeight } from "./heldHeight.ts";
import { getNextBlock, getParentBlock, getParentContainer } from "./navigation.ts";
import { reloadBlock, restoreMissingBlocks } from "./pageEdits.ts";

/** Some keyboards send a second input event for the deletion that was just repaired. */
const REPAIR_ECHO_MS = 100;

const CARET = "\0";

const lastRepairTimesMs = new WeakMap<Editor, number>();

/** The editor in which to handle the event. Of nested containers only the innermost answers. */
function claim(event: Event): Editor | null {
  const { target, currentTarget } = event;
  if (!(target instanceof Node) || nodeInBlockTools(target)) return null;
  return getParentContainer(target) === currentTarget ? findEditor(target) : null;
}

export function handleBeforeInput(event: InputEvent): void {
  const editor = claim(event);
  if (!editor) return;
  const inText = event.target instanceof HTMLElement && event.target.isContentEditable;
  if (inText && !editor.isComposing() && event.inputType === "insertText" && event.data?.includes("\n")) {
    event.preventDefault();
    if (editor.isSelectionWritable()) editor.pastePlainText(event.data);
  } else {
    guardInput(editor, event);
  }
  const isTyped = inText && event.inputType === "insertText" && !event.defaultPrevented;
  const block = isTyped && getParentBlock(document.getSelection()?.focusNode);
  if (block) holdHeight(editor, block);
  else releaseHeight();
}

/** The browser's own Backspace can take blocks apart; they are rebuilt from the document. True when one was. */
function repairDeletion(editor: Editor, focused: HTMLElement): boolean {
  const { block: composed, complexBlock } = editor.compositionData;
  const next = getNextBlock(focused);
  if (composed && !composed.isConnected && complexBlock?.isConnected) {
    if (!complexBlock.contains(focused)) reloadBlock(focused);
    reloadBlock(complexBlock);
  } else if (next && !hasBlockContent(next)) {
    reloadBlock(focused);
    editor.selectBlock(reloadBlock(next), 0);
  } else if (composed?.isConnected && !hasBlockContent(composed)) {
    if (composed !== focused) reloadBlock(focused);
    editor.selectBlock(reloadBlock(composed), 0);
  } else {
    return false;
  }
  return true;
}

/** Whether there are breaks in a text element beside those that are boxes. */
function hasLines(textElement: HTMLElement): boolean {
  return textElement.innerText.split("\n").length > textElement.querySelectorAll(`${BOX_SELECTOR} br`).length + 1;
}

/**
 * A text expander's script inserts lines without a `beforeinput`, and the browser makes elements of them that no block has.
 * So the block is rebuilt from the document, and what is new in it is pasted. True when there were such lines.
 */
function takeInsertedLines(editor: Editor, { inputType }: InputEvent, block: HTMLElement): boolean {
  const isMarkup = inputType === "";
  if (!isMarkup && inputType !== "insertText" && inputType !== "insertParagraph") return false;
  const selection = getSelection();
  const text = hasBlockContent(block) ? getTextElement(block) : null;
  const isOneLine = text ? text.contains(selection.focusNode) && !(isMarkup && hasLines(text)) : !isMarkup;
  if (isOneLine) return false;

  getBlockToolsContainer(block)?.remove();
  for (const box of block.querySelectorAll(BOX_SELECTOR)) box.replaceWith(getNodeText(box));
  selection.getRangeAt(0).insertNode(new Text(CARET));
  // The browser counts an empty line twice.
  const [before = "", rest = ""] = block.innerText.replaceAll("\n\n", "\n").split(CARET);
  const behind = rest.replaceAll("\n", "");

  const rebuilt = reloadBlock(block);
  const stored = convertToTextWithFillChar(getTextElement(rebuilt));
  let kept = 0;
  while (kept < behind.length && stored.at(-1 - kept) === behind.at(-1 - kept)) kept++;
  const end = stored.length - kept;
  const shown = before + behind.slice(0, behind.length - kept);
  let start = 0;
  while (start < end && stored.codePointAt(start) === shown.codePointAt(start)) start++;
  editor.selectBlock(rebuilt, start, end);
  const lines = shown.slice(start).split("\n");
  // The empty lines of markup are the space around its paragraphs.
  editor.pastePlainText((isMarkup ? lines.filter(Boolean) : lines).join("\n"));
  return true;
}

/** True when the page no longer matched the document and the input was given up. */
function repairStructure(editor: Editor, event: InputEvent, block: HTMLElement): boolean {
  // Whatever the input was: a block's index is its address, so a missing one would misdirect every later edit.
  const lostBlocks = restoreMissingBlocks(getParentContainer(block));
  if (event.inputType === "deleteContentBackward" && block.isConnected && repairDeletion(editor, block)) {
    lastRepairTimesMs.set(editor, event.timeStamp);
    return true;
  }
  if (!lostBlocks && isTextTypeBlock(block) && takeInsertedLines(editor, event, block)) return true;
  const isEcho = event.timeStamp - (lastRepairTimesMs.get(editor) ?? -Infinity) < REPAIR_ECHO_MS;
  if (!lostBlocks && !isEcho && hasBlockContent(block) && isTextTypeBlock(block)) return false;
  if (block.isConnected) editor.selectBlock(reloadBlock(block), 0);
  return true;
}

/** Deleting the last character can leave several line breaks where one keeps the line open. */
function removeLeadingBreaks(block: HTMLElement): void {
  const content = getBlockContent(block);
  while (isTag(content.firstChild, "br") && content.querySelectorAll(":scope > br").length > 1)
    content.firstChild.remove();
}

export function handleInput(event: Event): void {
  const editor = claim(event);
  // Form fields inside boxes and embeds look after their own values.
  if (
    !editor ||
    !(event instanceof InputEvent) ||
    !(event.target instanceof HTMLElement) ||
    !event.target.isContentEditable
  )
    return;
  if (editor.isComposing()) {
    if (editor.compositionLockData) editor.compositionLockData.inputEvent = [event];
    return;
  }
  // The selection model cannot describe a caret in a block that has lost its content.
  const block = getParentBlock(document.getSelection()?.focusNode);
  if (!block) return void restoreMissingBlocks(editor.rootContainer());
  const repaired = repairStructure(editor, event, block);
  Object.assign(editor.compositionData, { block: null, complexBlock: null });
  if (repaired) return event.stopPropagation();

  const keyEvent = editor.lastEvent instanceof KeyboardEvent ? editor.lastEvent : null;
  const waiting = editor.getWaitingCommand();
  if (waiting) editor.clearWaitingCommand();
  if (!waiting || !handleInputWithAttributes(getTextElement(block), event, waiting)) {
    if (event.inputType === "deleteContentBackward") removeLeadingBreaks(block);
    handleBlockTextChanged(block, event.data?.length);
  }
  const typed = event.data ?? "";
  keepWaitingLink(editor, waiting, typed);
  processQuickInput(editor, keyEvent, typed);
  checkHeldHeight();
}
