/** The shortcut table. Characters such as "†" are what the Option key makes of a letter on Apple keyboards. */
import { range } from "es-toolkit";
import { commandKeyOf } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { getParentComplexBlock, isCodeLineBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { pasteClipboardAsText } from "../clipboard/clipboardActions.ts";
import { getBlockByIndex, getBlockCount, getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { toggleSelectedCheckboxes } from "../list/checkbox.ts";
import { isListOfKind, type ListKind } from "../list/listElement.ts";
import { unfoldHeading } from "../selection/blockTextEdits.ts";
import { getSelectionDetail } from "../selection/readSelection.ts";
import { selectBlock, selectBlocksWithDirect } from "../selection/selectBlocks.ts";
import { getSelectedBlocks, isSelectionWritable } from "../selection/selectedBlocks.ts";
import { hasBlocks } from "../selection/SelectionDetail.ts";
import { getLastBackgroundColor, getLastTextColor } from "../text-commands/lastColors.ts";
import { isSafari } from "../../utils/browser.ts";
import { hasAltOnly, hasCtrlOrCmd, hasCtrlOrCmdOnly, isMac } from "./keyboardTypes.ts";

type Action = (editor: Editor) => unknown;

interface ShortcutGroup {
  isHeld(event: KeyboardEvent): boolean;
  actions: Record<string, Action>;
}

const text =
  (command: string): Action =>
  (editor) =>
    editor.executeTextCommand(command);
const block =
  (command: string): Action =>
  (editor) =>
    editor.executeBlockCommand(command);
const textColor: Action = (editor) => editor.executeTextCommand(getLastTextColor());
const background: Action = (editor) => editor.executeTextCommand(getLastBackgroundColor());
const bothColors: Action = (editor) => editor.inUndoGroup(() => [textColor(editor), background(editor)]);
const redo: Action = (editor) => editor.redo();
const todo: Action = (editor) => toggleList(editor, "checkbox", "toCheckbox");

const GROUPS: ShortcutGroup[] = [
  {
    isHeld: hasAltOnly,
    actions: { t: textColor, "†": textColor, b: background, "∫": background, h: bothColors, "˙": bothColors },
  },
  {
    isHeld: hasCtrlOrCmdOnly,
    actions: {
      z: (editor) => editor.undo(),
      y: redo,
      s: (editor) => editor.saveData(),
      b: text("style-bold"),
      i: text("style-italic"),
      l: text("style-italic"),
      u: text("style-underline"),
      "+": text("style-super"),
      "=": text("style-sub"),
      a: text("selectAll"),
      d: text("style-strikethrough"),
      k: text("link"),
      f: (editor) => editor.isChildEditor() || editor.showFindDialog(),
      h: (editor) => editor.isChildEditor() || editor.showReplaceDialog(),
      Enter: insertParagraphAtCaret,
      ...Object.fromEntries(range(1, 9).map((level) => [level, block(`toHeading${level}`)])),
    },
  },
  {
    isHeld: (event) => hasCtrlOrCmd(event) && event.shiftKey && !event.altKey,
    actions: {
      z: redo,
      "=": text("style-super"),
      "+": text("style-super"),
      u: (editor) => toggleList(editor, "ordered", "toOrderedList"),
      l: (editor) => toggleList(editor, "unordered", "toUnorderedList"),
    },
  },
  {
    // Other browsers have this command themselves, and needn't ask for it whether the page may read the clipboard.
    isHeld: (event) => (isMac() || isSafari()) && hasCtrlOrCmd(event) && event.shiftKey && !event.altKey,
    actions: { v: pasteClipboardAsText },
  },
  {
    isHeld: (event) => event.altKey && event.shiftKey && !hasCtrlOrCmd(event),
    // The caret stays on the original, so it ends up where the arrow points.
    actions: { ArrowUp: block("cloneBlockBelow"), ArrowDown: block("cloneBlockAbove") },
  },
  {
    isHeld: (event) => event.altKey && !event.shiftKey && !hasCtrlOrCmd(event),
    actions: { ArrowUp: block("moveBlockUp"), ArrowDown: block("moveBlockDown"), Enter: toggleSelectedCheckboxes },
  },
  {
    // Option+E and Option+I are both dead keys; only the first is a shortcut. Elsewhere dead keys are keys of their own.
    isHeld: (event) =>
      hasCtrlOrCmd(event) &&
      event.altKey &&
      !event.shiftKey &&
      (isMac() ? event.code !== "KeyI" : event.key !== "Dead"),
    actions: {
      l: block("alignLeft"),
      "¬": block("alignLeft"),
      r: block("alignRight"),
      "®": block("alignRight"),
      e: block("alignCenter"),
      Dead: block("alignCenter"),
      t: todo,
      "†": todo,
      ".": block("toQuoted"),
      "≥": block("toQuoted"),
    },
  },
  {
    // Lists of shortcuts name the key by the sign that it types with Shift, which is "." on French keyboards.
    isHeld: (event) => hasCtrlOrCmd(event) && event.altKey && event.shiftKey,
    actions: { ">": block("toQuoted"), ".": block("toQuoted"), "˘": block("toQuoted") },
  },
];

/** Runs the action of a key combination. @returns false when the table has none. */
export function Shortcut(editor: Editor, event: KeyboardEvent): boolean {
  // Option alone types characters.
  const name = isMac() && hasAltOnly(event) ? event.key : commandKeyOf(event);
  // Option makes signs of its own, and many layouts type "=" or "+" with Shift and a digit.
  const [first, second] = event.altKey ? [event.key, name] : [name, event.key];
  for (const group of GROUPS) {
    const action = group.isHeld(event) && (group.actions[first] ?? group.actions[second]);
    if (!action) continue;
    action(editor);
    return true;
  }
  return false;
}

function insertParagraphAtCaret(editor: Editor): void {
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail) || !isSelectionWritable(editor, detail)) return;
  const code = isCodeLineBlock(detail.startBlock) ? getParentComplexBlock(detail.startBlock) : null;
  if (code) {
    selectBlock(editor.insertTextBlock(getParentContainer(code), getBlockIndex(code) + 1, ""), 0);
    return;
  }
  editor.inUndoGroup(() => {
    if (detail.startOffset > 0) unfoldHeading(detail.startBlock);
    editor.insertBlock(null, -2, BLOCK_TYPE.TEXT, null, { fromUndo: false, focusToBlock: true, localAction: true });
  });
}

/** The command replaces the blocks, so the selection is kept by their places. */
function toggleList(editor: Editor, kind: ListKind, command: string): void {
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail)) return;
  const findStart = rememberPlace(detail.startBlock, detail.startOffset);
  const findEnd = rememberPlace(detail.endBlock, detail.endOffset);
  const texts = getSelectedBlocks(editor, { deep: true }).filter(isTextTypeBlock);
  const isList = texts.length > 0 && texts.every((text) => isListOfKind(text, kind));
  editor.executeBlockCommand(isList ? "list/remove" : command);
  const [start, end] = [findStart(), findEnd()];
  if (start && end) selectBlocksWithDirect(...start, ...end, detail.direction);
}

function rememberPlace(original: HTMLElement, offset: number): () => [HTMLElement, number] | null {
  const container = getParentContainer(original);
  const index = getBlockIndex(original);
  return () => {
    if (!container.isConnected || index >= getBlockCount(container)) return null;
    const found = getBlockByIndex(container, index);
    return [found, Math.min(offset, getBlockTextLength(found))];
  };
}
