import type { Editor } from "../editor/Editor.ts";
import { findEditor, getCurrentCommandBlock, getEditor } from "../editor/registry.ts";
import { highlightText } from "../find/highlight.ts";
import type { BlockMenuItem } from "../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import { t } from "../locale/i18n.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { Icons } from "../utils/icons.ts";
import type { BlockClass } from "./BlockClass.ts";
import { createBlockData, isEmptyTextBlock, readBlockText } from "./blockData.ts";
import { getBlockContent, getBlockType } from "./blockElement.ts";
import { handleChildBlockChanged } from "./blockHooks.ts";
import { getTextElement, isBlockRemoved } from "./blockKinds.ts";
import { getToolbarOptions as getBoxToolbarOptions } from "./box/boxActions.ts";
import { isBoxData } from "./box/boxData.ts";
import { findParentBox } from "./box/boxElement.ts";
import { getBlockByIndex, getBlockIndex, getParentContainer } from "./container/navigation.ts";
import { handleHeadingInserted, initExpandButton } from "./HeadingBlock.ts";
import { getKeptField } from "./keptFields.ts";
import { isEnterOnly, isShiftEnter } from "./keyboard/keyboardTypes.ts";
import { getTextToolbarOptions as getLinkToolbarOptions } from "./link/linkToolbar.ts";
import { processQuickInput } from "./quick-input/QuickInput.ts";
import { executeCommand } from "./text-commands/TextCommands.ts";
import { handleBlockKeydownEvent } from "./text-element/textKeys.ts";
import * as TextElement from "./text-element/TextElement.ts";
import { getToolbarOptions } from "./TextToolbarCommands.ts";

const MENU_ORDER = 50;

/** Where a block-menu entry inserts: after the menu's block, or in its place when that is an empty line. */
export function getMenuInsertIndex(block: HTMLElement): number {
  return getBlockIndex(block) + (isEmptyTextBlock(block) ? 0 : 1);
}

/** Inserts a block made from the item's `data`, whose `type` names the block type. */
export function insertBlockByMenuCommand(editor: Editor, item: BlockMenuItem): void {
  const target = getCurrentCommandBlock();
  if (isBlockRemoved(target)) return;
  const fields = item.data as BlockData;
  const data = createBlockData(editor, fields.type, fields);
  const options = { fromUndo: false, focusToBlock: true, localAction: true };
  editor.insertBlock(getParentContainer(target), getMenuInsertIndex(target), data.type, data, options);
}

function insertParagraphByMenu(editor: Editor): void {
  const target = getCurrentCommandBlock();
  editor.insertTextBlock(getParentContainer(target), getMenuInsertIndex(target), "");
}

function refreshExpandButton(block: HTMLElement): void {
  const editor = findEditor(block);
  if (editor) initExpandButton(editor, block);
}

/** What paragraphs, list items and code lines have in common. Their content is the text element unless they say otherwise. */
export const textHooks = {
  getBlockOptions: () => ({ textBlock: true }),
  getTextElement: getBlockContent,
  highlightText,
  createBlockTemplateData: (_editor, { text }) => ({ text }),

  createBlockContent(editor, _id, data) {
    const content = document.createElement("div");
    TextElement.initElement(editor, content, data);
    return content;
  },

  saveData: (block) => ({ id: block.id, type: getBlockType(block), text: TextElement.saveData(getTextElement(block)) }),

  updateBlockData(block, data) {
    TextElement.updateBlockData(block, data);
    handleChildBlockChanged(block, "data-change");
  },

  updateBlockText(block, text, holdsCaret) {
    const length = TextElement.updateBlockText(getTextElement(block), text, holdsCaret);
    if (text instanceof RichTextDocument || text.ops.length > 0) handleChildBlockChanged(block, "text-change");
    block.classList.toggle(EDITOR_CLASS.EMPTY_BLOCK, length === 0);
  },

  getCaretPos: TextElement.getCaretPosOfBlock,
  createRange: TextElement.createBlockRange,
  getAbstract: (block) =>
    readBlockText(block)
      .ops.map((op) =>
        isBoxData(op) && op.attributes.type === BOX_TYPE.MATH ? `[${t("quickInsert.math")}]` : op.insert,
      )
      .join(""),
  getTextCommandStatus: TextElement.getTextCommandStatusOfBlock,
  executeTextCommand: (block, command, start, end, params) =>
    executeCommand(block, getTextElement(block), command, start, end, params),
  getToolbarOptions,
  getTextToolbarOptions(block, target) {
    const box = findParentBox(target);
    return box ? getBoxToolbarOptions(getEditor(block), box) : getLinkToolbarOptions(block, target);
  },
  handleKeydownEvent: handleBlockKeydownEvent,
  handleBlockTextChanged: TextElement.handleBlockTextChanged,
  handleBlockMouseEnter: refreshExpandButton,
  handleBlockMouseLeave: refreshExpandButton,

  handleBlockInserted(block, options) {
    TextElement.updateTocIfNeeded(block);
    handleChildBlockChanged(block, "insert");
    handleHeadingInserted(block, options);
  },

  handleBlockDeleted(container, index) {
    const block = getBlockByIndex(container, index);
    TextElement.updateTocIfNeeded(block);
    handleChildBlockChanged(block, "delete");
  },
} satisfies BlockClass;

/** A paragraph. With the field `heading` it is a heading. */
export const textBlock: BlockClass = {
  ...textHooks,
  getBlockMenuItems: () => [
    {
      id: "",
      text: t("blocks.text"),
      order: MENU_ORDER,
      icon: Icons.textIcon,
      supportMarkdown: true,
      onClick: insertParagraphByMenu,
    },
  ],
  handleKeydownEvent: (block, detail, event) =>
    ((isEnterOnly(event) || isShiftEnter(event)) && processQuickInput(getEditor(block), event, "")) ||
    handleBlockKeydownEvent(block, detail, event),
  accept: (block) => !getEditor(block).isTitleBlock(block),
};

/** The older form of a heading, which stored notes may still hold. */
export const headingBlock: BlockClass = {
  ...textBlock,
  getBlockMenuItems: undefined,
  saveData: (block) => ({
    ...textHooks.saveData(block),
    headingCollapsed: getKeptField(block, "headingCollapsed") === true,
  }),
};
