import { isEmptyTextBlock } from "../../blocks/blockData.ts";
import { accept } from "../../blocks/blockHooks.ts";
import { getEditor } from "../../editor/registry.ts";
import { type CommandItem, ITEM_SEP } from "../../interface/CommandItem.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { getInsertionItems } from "./insertionItems.ts";
import { getOperationItems } from "./operationItems.ts";
import { getStyleItems } from "./styleItems.ts";

/** The entries of a block's menu. They act on that block, wherever the selection is. */
export function getBlockCommands(block: HTMLElement): CommandItem[] {
  const editor = getEditor(block);
  if (!editor.isMainContainer(block)) {
    if (editor.isMarkdownOnly()) return [];
    if (!accept(block, BLOCK_TYPE.TEXT)) return getOperationItems(editor, block);
  }
  const styles = getStyleItems(editor, block);
  const insertions = getInsertionItems(editor, block);
  if (isEmptyTextBlock(block)) return [...styles, ...insertions];
  const insertBelow = { id: "", text: t("command.insertBelow"), subItems: insertions };
  return [...styles, ...getOperationItems(editor, block), ITEM_SEP, insertBelow];
}
