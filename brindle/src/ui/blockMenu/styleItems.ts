// The "Styles" section of the block menu: a grid of icon buttons.
import { range } from "es-toolkit";
import { getBlockAlign, getBlockHeadingSafe, isBlockQuoted } from "../../blocks/blockFields.ts";
import { isSingleImageBlock, isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { getAlignItems, getListItems } from "../../blocks/blockStyleItems.ts";
import type { Editor } from "../../editor/Editor.ts";
import { hideCurrentPopover } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { t } from "../../locale/i18n.ts";
import { getIcon, Icons } from "../../utils/icons.ts";
import type { ClickOverride } from "../item/Item.ts";
import { createButtonContainer } from "../item/ItemContainer.ts";

const DEFAULT_MAX_HEADING = 5;
const LAST_HEADING = 8;

function getTextStyleItems(editor: Editor, block: HTMLElement): CommandItem[] {
  const maxHeading = Math.min(editor.options.maxHeading ?? DEFAULT_MAX_HEADING, LAST_HEADING);
  const headings = range(1, maxHeading + 1).map((level) => ({
    id: "",
    text: t(`fontType.heading${level}`),
    infoText: t(`quickInsert.h${level}Info`),
    icon: getIcon(`heading${level}Icon`),
    checked: getBlockHeadingSafe(block) === level,
    onClick() {
      editor.selectBlock(block, 0);
      editor.executeBlockCommand(`toHeading${level}`, block);
    },
  }));
  const quote = {
    id: "",
    text: t("quickInsert.quote"),
    infoText: t("quickInsert.quoteInfo"),
    icon: Icons.quoteIcon,
    checked: isBlockQuoted(block),
    onClick: () => editor.setBlockQuoted(block, !isBlockQuoted(block)),
  };
  const lists = getListItems(block, (command) => editor.executeBlockCommand(command, block));
  return [...headings, ...lists.map(withTodoHint), quote];
}

function withTodoHint(item: CommandItem): CommandItem {
  return item.data === "checkbox" ? { ...item, infoText: t("quickInsert.todoInfo") } : item;
}

function getButtons(editor: Editor, block: HTMLElement): CommandItem[] {
  const aligns = editor.isMarkdownOnly()
    ? []
    : getAlignItems(getBlockAlign(block), (command) => editor.executeBlockCommand(command, block));
  if (isTextTypeBlock(block)) return [...getTextStyleItems(editor, block), ...aligns];
  return isSingleImageBlock(block) ? aligns.map((item) => ({ ...item, text: "" })) : [];
}

export function getStyleItems(editor: Editor, block: HTMLElement): CommandItem[] {
  const buttons = editor.isBlockWritable(block) ? getButtons(editor, block) : [];
  if (buttons.length === 0) return [];
  const closeAndRun: ClickOverride = (event, item) => {
    hideCurrentPopover();
    editor.bringCaretTo(block);
    item.onClick?.(event, item);
  };
  const element = createButtonContainer(block, buttons, closeAndRun, ["block-menu-style-commands"]);
  return [
    { id: "", text: t("command.styles"), groupHeader: true },
    { id: "", text: "", element },
  ];
}
