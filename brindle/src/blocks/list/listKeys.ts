import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { createBlockData, isEmptyTextBlock, readBlockText, saveData } from "../blockData.ts";
import { getBlockHeadingSafe, getBlockPadding, isBlockQuoted } from "../blockFields.ts";
import { getBlockTextLength } from "../blockText.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { getHeadingChildren, isCollapsed } from "../HeadingBlock.ts";
import { isBackspace, isEnterOnly, isShiftEnter, isShiftTab, isTab } from "../keyboard/keyboardTypes.ts";
import { processQuickInput } from "../quick-input/QuickInput.ts";
import { replaceTextBlock, withoutList } from "../replaceBlockTypeByCommand.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { handleBlockKeydownEvent } from "../text-element/textKeys.ts";
import { executeListCommand } from "./listCommands.ts";
import { getLevel, getListItem, isCheckbox, isTextOnly, setTextOnly } from "./listElement.ts";
import { isViewingAsMindmap } from "./mindmap/mindmapMarks.ts";
import { listTree } from "./pageLists.ts";

const LOCAL_INSERT = { fromUndo: false, localAction: true, focusToBlock: false };

/** An empty item that continues the given one. */
function createSibling(editor: Editor, model: HTMLElement, fields: Partial<BlockData>): BlockData {
  const { level, ordered, groupId, start } = getListItem(model);
  const checkbox = isCheckbox(model) ? "unchecked" : undefined;
  return createBlockData(editor, BLOCK_TYPE.LIST, {
    level,
    ordered,
    groupId,
    checkbox,
    start: start + 1,
    padding: getBlockPadding(model),
    ...fields,
  });
}

function insertItem(editor: Editor, beside: HTMLElement, index: number, data: BlockData): HTMLElement {
  return editor.insertBlock(getParentContainer(beside), index, BLOCK_TYPE.LIST, data, LOCAL_INSERT);
}

/** After a further paragraph of a nested item, Enter goes on with the next item. False when there is none to follow. */
function resumeNumbering(editor: Editor, block: HTMLElement): boolean {
  const model = listTree.getPreviousNonTextOnlyBrother(block) ?? listTree.getParentListBlock(block);
  if (!model) return false;
  const item = insertItem(editor, block, getBlockIndex(block) + 1, createSibling(editor, model, {}));
  listTree.renumber(item, { resetStart: true });
  editor.selectBlock(item, 0);
  return true;
}

function splitListItem(editor: Editor, block: HTMLElement, offset: number): void {
  const text = readBlockText(block);
  const { start, textOnly } = getListItem(block);
  const atStart = offset === 0;
  const [before, after] = atStart || offset >= text.getLength() ? [] : text.split(offset);
  if (before) editor.updateBlockText(block, before, { fromUndo: false, updateBlock: true });

  const data = createSibling(editor, block, {
    text: after,
    start: atStart || textOnly ? start : start + 1,
    textOnly: textOnly || undefined,
    heading: getBlockHeadingSafe(block),
    quoted: isBlockQuoted(block),
  });
  const last = (isCollapsed(block) && getHeadingChildren(block).at(-1)) || block;
  const item = insertItem(editor, block, atStart ? getBlockIndex(block) : getBlockIndex(last) + 1, data);
  editor.selectBlock(atStart ? block : item, 0);
}

function handleEnter(editor: Editor, block: HTMLElement): void {
  if (!editor.getSelectionDetail().collapsed) {
    editor.clearSelectedContents();
  } else if (isEmptyTextBlock(block)) {
    if (getLevel(block) > 1) listTree.outdent(block);
    else replaceTextBlock(block, createBlockData(editor, BLOCK_TYPE.TEXT, {}, block.id));
    return;
  }
  const { startOffset = 0 } = editor.getSelectionDetail();
  const endsParagraph = isTextOnly(block) && getLevel(block) > 1 && startOffset === getBlockTextLength(block);
  if (!endsParagraph || !resumeNumbering(editor, block)) splitListItem(editor, block, startOffset);
}

/** The first Backspace takes the marker away, the second the list. A check box goes in one. */
function handleBackspaceAtStart(editor: Editor, block: HTMLElement): void {
  const [brother] = listTree.getAllNonTextOnlyBrothers(block);
  if (isTextOnly(block) || isCheckbox(block)) {
    replaceTextBlock(block, withoutList(saveData(block)));
    if (brother) listTree.renumber(brother, { resetStart: true });
    return;
  }
  const wasFirst = !listTree.getPreviousNonTextOnlyBrother(block);
  setTextOnly(block, true);
  editor.updateBlockData(block, { textOnly: true }, { fromUndo: false, updateBlock: false, partial: true });
  listTree.renumber(block, { resetStart: wasFirst });
}

function handleShiftTab(_editor: Editor, block: HTMLElement): void {
  if (getLevel(block) > 1) return listTree.outdent(block);
  if (isCheckbox(block)) return;
  const [brother] = listTree.getAllBrothers(block);
  executeListCommand(block, "list/remove");
  if (brother) listTree.renumber(brother, { resetStart: true });
}

function findHandler(
  detail: SelectionDetail,
  event: KeyboardEvent,
): ((editor: Editor, block: HTMLElement) => unknown) | null {
  if (isEnterOnly(event)) return handleEnter;
  if (isBackspace(event) && detail.collapsed && detail.startOffset === 0) return handleBackspaceAtStart;
  if (isShiftTab(event)) return handleShiftTab;
  return isTab(event) ? (_editor, block) => executeListCommand(block, "list/indent") : null;
}

/** True when the key was handled. */
export function handleListKeydown(block: HTMLElement, detail: SelectionDetail, event: KeyboardEvent): boolean {
  if (isViewingAsMindmap(block)) return true;
  const editor = getEditor(block);
  if (isShiftEnter(event) && processQuickInput(editor, event, "")) return true;
  const handler = findHandler(detail, event);
  if (!handler) return handleBlockKeydownEvent(block, detail, event);
  event.preventDefault();
  event.stopPropagation();
  editor.inUndoGroup(() => handler(editor, block));
  return true;
}
