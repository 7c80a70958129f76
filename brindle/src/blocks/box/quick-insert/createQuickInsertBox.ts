import type { Editor } from "../../../editor/Editor.ts";
import type { QuickInsertMenuItem } from "../../../interface/QuickInsertMenuItem.ts";
import { createElement } from "../../../utils/dom.ts";
import { hasBlocks } from "../../selection/SelectionDetail.ts";
import { getSuggestingBoxClass } from "../BoxAutoSuggest.ts";
import type { BoxClass } from "../BoxClass.ts";
import { deletePrefix } from "../prefixInfo.ts";
import { asText } from "../storedFields.ts";
import { findQuickInsertEntries, QUICK_INSERT_ACTIONS } from "./quickInsertEntries.ts";

const WINDOW_MARGIN_PX = 24;

/** The quick-insert menu of one trigger. It is a box type only to have a list: no such box is ever inserted. */
export function createQuickInsertBox(prefix: string): BoxClass {
  const menu: BoxClass = {
    prefix,
    triggerMode: "word",
    supportMarkdown: true,
    enableAutoSuggestSelectItem: true,
    get autoSuggestMaxHeight() {
      return window.innerHeight / 2 - WINDOW_MARGIN_PX;
    },
    available(editor) {
      const { disableQuickInsert, quickInsertMenuTrigger } = editor.options;
      return !editor.isChildEditor() && !disableQuickInsert && quickInsertMenuTrigger?.[prefix] === true;
    },
    createNode: (_editor, { text }) => ({
      classes: ["box-quick-insert"],
      children: [{ type: "text", text: asText(text) }],
    }),
    async getItems(editor, keyword) {
      const entries = findQuickInsertEntries(editor, keyword, editor.autoSuggest.options().mayBeText);
      if (entries.length === 0) editor.later(() => getSuggestingBoxClass(editor) === menu && editor.closeAutoSuggest());
      return entries;
    },
    renderAutoSuggestItem: (_editor, item) => renderEntry(item as QuickInsertMenuItem),
    handleBoxItemSelected: (editor, item) => runEntry(editor, prefix, item as QuickInsertMenuItem),
  };
  return menu;
}

function renderEntry({ text, subText, data }: QuickInsertMenuItem): HTMLElement {
  const entry = createElement("div", ["quick-insert-item"]);
  if (data?.icon) createElement("div", ["quick-insert-item-icon"], entry).innerHTML = data.icon;
  const main = createElement("div", ["quick-insert-item-main-container"], entry);
  const content = createElement("div", ["quick-insert-item-content"], main);
  createElement("div", ["quick-insert-item-name"], content, text || "\u00a0");
  if (subText) createElement("div", ["quick-insert-item-hotkeys"], content, subText);
  if (data?.info) createElement("div", ["quick-insert-item-info"], main, data.info);
  return entry;
}

/** The typed trigger goes, and the entry acts, in one undo step. */
function runEntry(editor: Editor, prefix: string, item: QuickInsertMenuItem): void {
  if (!editor.hasFocus() && editor.lastSelectionState) editor.restoreSelectionState(editor.lastSelectionState);
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail) || detail.startBlock !== detail.endBlock || !editor.isBlockWritable(detail.startBlock)) return;
  const block = detail.startBlock;
  editor.inUndoGroup(() => {
    if (!deletePrefix(editor, detail, block, prefix) || editor.callbacks.onQuickInsertClicked?.(editor, item)) return;
    if (item.data?.onClick) item.data.onClick(editor, item);
    else QUICK_INSERT_ACTIONS.get(item.id)?.(editor, block);
  });
}
