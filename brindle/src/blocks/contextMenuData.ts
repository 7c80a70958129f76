// The entries of the context menu: the clipboard's, then those of the block, then the host's.
import type { Editor } from "../editor/Editor.ts";
import { type CommandItem, joinItemGroups } from "../interface/CommandItem.ts";
import { SelectionDetailType } from "../interface/enums.ts";
import { t } from "../locale/i18n.ts";
import { isSafari } from "../utils/browser.ts";
import { getContextMenuData as getItemsOfType } from "./blockHooks.ts";
import { getClipboardSubItems } from "./clipboard/clipboardActions.ts";
import { hasCopyableSelection } from "./clipboard/doCopy.ts";
import { getParentBlock } from "./container/navigation.ts";
import { hasBlocks, type SelectionDetail } from "./selection/SelectionDetail.ts";

function getClipboardItems(editor: Editor, detail: SelectionDetail): CommandItem[] {
  const hasSelection = hasCopyableSelection(editor, detail);
  const canPaste = hasSelection || detail.type === SelectionDetailType.ONE_TEXT_BLOCK;
  const writable = !editor.isReadOnly() && editor.isSelectionWritable(detail);
  const { onExecutePaste } = editor.callbacks;

  const transfer = (id: "copy" | "cut", key: string): CommandItem => ({
    id,
    text: t(`command.${id}`),
    disabled: !hasSelection,
    shortCut: `CtrlOrCmd+${key}`,
    // Safari runs no clipboard command from a menu of ours.
    onClick: () => (isSafari() ? (id === "copy" ? editor.handleCopy() : editor.handleCut()) : document.execCommand(id)),
  });
  const items = [transfer("copy", "C")];
  if (writable) items.push(transfer("cut", "X"));
  if (writable && canPaste && onExecutePaste)
    items.push({
      id: "paste",
      text: t("command.paste"),
      shortCut: "CtrlOrCmd+V",
      onClick: () => onExecutePaste(editor),
    });
  const subItems = getClipboardSubItems(editor, { hasSelection, writable, canPaste });
  return [...items, { id: "clipboard", text: t("command.clipboard"), subItems }];
}

function getBlockItems(editor: Editor, detail: SelectionDetail, node: Element): CommandItem[] | null {
  if (editor.isReadOnly()) {
    const block = getParentBlock(node);
    return block && getItemsOfType(block, detail, node);
  }
  if (!hasBlocks(detail)) return editor.getAgentSelector().getContextMenuData();
  if (!detail.collapsed && detail.type !== SelectionDetailType.ONE_TEXT_BLOCK) return null;
  return getItemsOfType(detail.startComplexBlock ?? detail.startBlock, detail, node);
}

/** `node` is what the pointer is on. */
export function getContextMenuData(editor: Editor, node: Element): CommandItem[] {
  const detail = editor.getSelectionDetail();
  const items = joinItemGroups(getClipboardItems(editor, detail), getBlockItems(editor, detail, node));
  const block = detail.startBlock ?? getParentBlock(node);
  const element = node instanceof HTMLElement ? node : node.parentElement;
  const ofHost = block && editor.callbacks.onGetBlockCommand?.(editor, block, detail, "menu", element, items);
  return joinItemGroups(items, ofHost);
}
