import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { createButtonContainer } from "../../ui/item/ItemContainer.ts";
import { findBlockTool, getBlockToolsContainer, isBlockFocused, isBlockHover } from "../blockElement.ts";
import { getToolbarOptions } from "../blockHooks.ts";

const ROW_CLASS = "block-tools-button-container";

function getItems(editor: Editor, block: HTMLElement): CommandItem[] {
  if (editor.isReadOnly() || !(isBlockHover(block) || isBlockFocused(block))) return [];
  const detail = editor.getSelectionDetail();
  const own = getToolbarOptions(block, detail, "fixed") ?? [];
  return [...own, ...(editor.callbacks.onGetBlockCommand?.(editor, block, detail, "fixed", null, own) ?? [])];
}

/** Keeps a block's own buttons at its right edge while it has the pointer or the caret. A row that is there stays. */
export function updateBlockToolsFixedButton(editor: Editor, block: HTMLElement): void {
  const items = getItems(editor, block);
  const row = findBlockTool(block, ROW_CLASS);
  if (items.length === 0) row?.remove();
  else if (!row) getBlockToolsContainer(block, true).append(createButtonContainer(block, items, null, [ROW_CLASS]));
}
