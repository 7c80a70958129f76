/** Opens a box type's suggestions or panel, and lets the list follow the typing. */
import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { RichTextDocument } from "../../text/RichTextDocument.ts";
import type { SuggestItem, SuggestOptions } from "../../ui/suggest/SuggestOptions.ts";
import { readBlockText } from "../blockData.ts";
import { getBlockToolsContainer } from "../blockElement.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { activateBox, deactivateBox } from "./activeBox.ts";
import { locateBox } from "./boxActions.ts";
import type { BoxClass } from "./BoxClass.ts";
import { findBoxClass, getBoxClassByType, getBoxTypeByClass } from "./boxRegistry.ts";
import { getPrefixInfo } from "./prefixInfo.ts";

/** The block's text when an insertion list opened: the place of its trigger is carried from there through all edits. */
const openingTexts = new WeakMap<SuggestOptions, RichTextDocument>();

/** `offset` is the end of the trigger, which stays in the text while the list is open. */
export function showInsertBoxAutoSuggest(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  boxClass: BoxClass,
  mayBeText = false,
): void {
  editor.saveSelectionState();
  const options: SuggestOptions = {
    ...createCommonOptions(editor, block, boxClass),
    data: { block, offset },
    mayBeText,
    selectSuggest(_target, item) {
      const fields = boxClass.createBoxDataFromItem?.(editor, item);
      if (fields) return editor.insertBox(getBoxTypeByClass(boxClass), null, fields, { deletePrefix: true });
      return boxClass.handleBoxItemSelected?.(editor, item, options);
    },
    onHidden: () => boxClass.handleAutoSuggestHidden?.(editor),
  };
  openingTexts.set(options, readBlockText(block));
  editor.autoSuggest.show(getBlockToolsContainer(block, true), null, options, boxClass);
}

export function showEditBoxAutoSuggest(editor: Editor, data: BoxData): void {
  const place = locateBox(editor, data.id);
  if (!place) return;
  const { box, block, offset } = place;
  const boxClass = getBoxClassByType(data.type);
  const options: SuggestOptions = {
    ...createCommonOptions(editor, block, boxClass),
    data: { block, offset, boxData: structuredClone(data) },
    selectSuggest: (_target, item) => replaceByItem(editor, data, boxClass, item),
    onHidden() {
      deactivateBox(editor, data.id);
      boxClass.handleAutoSuggestHidden?.(editor, data);
    },
  };
  activateBox(editor, data.id);
  editor.autoSuggest.show(getBlockToolsContainer(block, true), box, options, boxClass);
}

/** The type whose list is open. A host may have opened the list for something else. */
export function getSuggestingBoxClass({ autoSuggest }: Editor): BoxClass | undefined {
  return autoSuggest.isVisible() ? findBoxClass(autoSuggest.options().customType ?? "") : undefined;
}

/** Gives the open list its keyword, or closes it when the caret has left its trigger. */
export function updateBoxAutoSuggest(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  detail: SelectionDetail,
): void {
  const boxClass = getSuggestingBoxClass(editor);
  if (!boxClass) return;
  const options = editor.autoSuggest.options();
  // A panel has no keyword: typing in the note leaves it.
  const isLeft = offset === 0 || block !== options.target || boxClass.insertDefaultThenEdit;
  const keyword = isLeft ? null : readKeyword(options, offset, detail);
  if (keyword === null) editor.closeAutoSuggest();
  else editor.autoSuggest.updateKeyword(keyword);
}

/** Deleting, pasting and undoing change the keyword too, and each of them moves the caret. */
export function followSelection(editor: Editor): void {
  const { autoSuggest } = editor;
  if (!autoSuggest.isVisible() || !openingTexts.has(autoSuggest.options()) || editor.isComposing()) return;
  const detail = editor.getSelectionDetail();
  if (detail.startBlock) updateBoxAutoSuggest(editor, detail.startBlock, detail.startOffset ?? 0, detail);
}

function readKeyword(options: SuggestOptions, caret: number, detail: SelectionDetail): string | null {
  const text = readBlockText(options.target);
  const { offset } = options.data;
  const prefix = options.boxClass?.prefix;
  if (!prefix) return text.toPlainText().slice(offset, caret).replaceAll("\u00a0", " ");

  const { index, keywords } = getPrefixInfo(detail, prefix);
  const change = (openingTexts.get(options) ?? text).diff(text).delta;
  // With its own trigger deleted, the list would take an earlier one, and a choice all the text in between.
  const opened = change.transformPosition(offset - prefix.length, true);
  if (index < 0 || index < opened) return null;
  // What followed the caret from the start is no part of the keyword, or nothing would match inside a sentence.
  const isAtTypedEnd = caret >= change.transformPosition(offset);
  const keyword = isAtTypedEnd ? keywords.slice(0, caret - index - prefix.length) : keywords;
  const wasText = options.boxClass?.triggerMode === "word" && (index > opened || /^[\s\d]/.test(keyword));
  return wasText ? null : keyword;
}

function replaceByItem(editor: Editor, old: BoxData, boxClass: BoxClass, item: SuggestItem): Promise<unknown> | null {
  const place = locateBox(editor, old.id);
  const fields = place && editor.isBlockWritable(place.block) && boxClass.createBoxDataFromItem?.(editor, item);
  if (!fields) return null;
  const { block, offset } = place;
  return editor.inUndoGroup(() => {
    editor.deleteBlockText(block, offset, offset + 1);
    editor.selectBlock(block, offset);
    return editor.insertBox(old.type, null, fields, { deletePrefix: false });
  });
}

function createCommonOptions(
  editor: Editor,
  block: HTMLElement,
  boxClass: BoxClass,
): Omit<SuggestOptions, "data" | "selectSuggest"> {
  const rendersItems = boxClass.rendersItems?.(editor) ?? true;
  return {
    target: block,
    keyword: "",
    placeholder: boxClass.suggestPlaceholder ?? "",
    placeholderNoMatch: boxClass.suggestPlaceholderNoMatch ?? "",
    boxClass,
    customSuggest: boxClass.customSuggest ?? false,
    customSuggestTheme: boxClass.customSuggestTheme ?? "",
    customType: getBoxTypeByClass(boxClass),
    getSuggest: async (keyword) => (await boxClass.getItems?.(editor, keyword)) ?? [],
    onReturn: () => boxClass.handleReturn?.(editor) ?? false,
    renderSuggestItem: rendersItems ? boxClass.renderAutoSuggestItem?.bind(boxClass) : undefined,
    renderSuggestHeader: boxClass.renderAutoSuggestHeader?.bind(boxClass),
    renderSuggestFooter: boxClass.renderAutoSuggestFooter?.bind(boxClass),
    renderLoading: boxClass.renderAutoSuggestLoading?.bind(boxClass),
    enableSelectItem: Boolean(boxClass.enableAutoSuggestSelectItem),
    suggestMaxHeight: boxClass.autoSuggestMaxHeight,
  };
}
