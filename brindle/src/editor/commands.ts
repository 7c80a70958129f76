// Commands on the selection, as menus, shortcuts and hosts give them.
import { canInsertBox, getParentComplexBlock, isCodeBlock, isCodeLineBlock } from "../blocks/blockKinds.ts";
import { handlePasteText } from "../blocks/clipboard/clipboardActions.ts";
import { isFullSelected } from "../blocks/container/caretPos.ts";
import * as dispatch from "../blocks/container/containerCommands.ts";
import { getFirstBlock, getLastBlock, getParentContainer } from "../blocks/container/navigation.ts";
import { isListConversion } from "../blocks/list/listElement.ts";
import { clearSelection } from "../blocks/selection/clearSelection.ts";
import { selectBlocks } from "../blocks/selection/selectBlocks.ts";
import { assert } from "../../../commons/index.ts";
import type { CommandParams } from "../interface/commands.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";
import { clientType } from "../utils/client.ts";
import { findWebPageSite, handleShowInsertWebPageDialog } from "../plugins/embeds/webpage/webPageDialog.ts";

/** Block commands that leave the caret where it belongs. */
const PLACES_CARET =
  /to(BodyText|Heading[1-8]|Quoted|OrderedList|UnorderedList|Checkbox)|indent|outdent|list\/|table\/|cloneBlock(Above|Below)|moveBlock(Up|Down)|align(Left|Center|Right)/;

const BOX_TYPES_BY_COMMAND = new Map<string, BOX_TYPE>([
  ["inline-math", BOX_TYPE.MATH],
  ["wiki-link", BOX_TYPE.WIKI_LINK],
  ["tag", BOX_TYPE.TAG],
]);

function requireRight(editor: Editor, command: string): void {
  if (command === "comment") editor.checkCommentable();
  else requireWritable(editor);
}

function askForWebPage(editor: Editor, block: HTMLElement | null | undefined, siteType: unknown): [] {
  const target = block ?? editor.getSelectionDetail().endBlock;
  // Nothing but lines goes into a code block.
  const after = target && isCodeLineBlock(target) ? getParentComplexBlock(target) : target;
  if (after) handleShowInsertWebPageDialog(after, findWebPageSite(editor, siteType));
  return [];
}

/** Without a block it acts on all that are selected. A block that may not change gives an empty list. */
export function executeBlockCommand(
  editor: Editor,
  command: string,
  block?: HTMLElement | null,
  params?: CommandParams,
): unknown {
  requireRight(editor, command);
  if (command === "webpage") return askForWebPage(editor, block, params?.type);
  if (block && command !== "comment") {
    if (!editor.isBlockWritable(block) && !command.startsWith("clone")) return [];
    if (isCodeBlock(block) || isCodeLineBlock(block)) return [];
  }
  // Selected cells stay as they are; the state saved last would be that of some earlier caret.
  const selection = editor.getAgentSelector().isSelected() ? null : editor.saveSelectionState();
  // Making a list moves the selection to the starts of its items: away from who writes, or from under the toolbar.
  const isInUse = editor.getSelectionDetail().collapsed || editor.textToolbar.isVisible();
  const isKept = !block && isListConversion(command) && isInUse;
  const results = editor.inUndoGroup(() => dispatch.executeBlockCommand(editor, command, block, params));
  if (selection && (isKept || !PLACES_CARET.test(command))) editor.restoreSelectionState(selection);
  editor.updateTextToolbar(true);
  return results;
}

export function executeTextCommand(editor: Editor, command: string, params?: CommandParams | string): unknown[] {
  if (command === "selectAll") {
    selectAll(editor);
    return [];
  }
  if (command !== "copy") requireRight(editor, command);
  const boxType = BOX_TYPES_BY_COMMAND.get(command);
  if (boxType) {
    if (canInsertBox(editor) && editor.isSelectionWritable()) void editor.insertEmptyBox(boxType);
  } else if (command === "copy" || command === "cut") {
    document.execCommand(command);
  } else if (command === "delete") {
    clearSelectedContents(editor);
  } else if (typeof params === "string") {
    if (command === "paste" && clientType.isAndroid) void handlePasteText(editor, params);
  } else {
    const results = editor.inUndoGroup(() => dispatch.executeTextCommand(editor, command, params));
    editor.updateCommandStatus();
    return results;
  }
  return [];
}

export function applyTextCustomStyle(editor: Editor, style: string, value: unknown): unknown[] {
  assert(style.startsWith("style-"), `not a style: ${style}`);
  return executeTextCommand(editor, style, { [style]: value });
}

export function clearSelectedContents(editor: Editor): void {
  const detail = editor.getSelectionDetail();
  if (detail.startBlock) clearSelection(detail, { merge: true });
  else editor.getAgentSelector().deleteSelectedContents();
}

/** In a code block it takes the code first, and the note the second time. */
function selectAll(editor: Editor): void {
  const detail = editor.getSelectionDetail();
  const { startBlock } = detail;
  const inCode = startBlock && isCodeLineBlock(startBlock) && getParentComplexBlock(startBlock);
  const lines = inCode ? getParentContainer(startBlock) : null;
  const container = lines && !isFullSelected(lines, detail) ? lines : editor.rootContainer();
  selectBlocks(getFirstBlock(container), 0, getLastBlock(container), -1);
  // Who reads goes on where they are: the change of the selection isn't to pass for a step of theirs.
  if (editor.isReadOnly()) editor.lastEventDateTime = 0;
  editor.fixSelection({ autoScroll: !editor.isReadOnly() });
}
