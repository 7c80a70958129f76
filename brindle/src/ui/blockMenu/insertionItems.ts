// The entries of the block menu that insert something: the block types', the editor's own and the host's.
import { isEmptyTextBlock } from "../../blocks/blockData.ts";
import { isBlockRemoved } from "../../blocks/blockKinds.ts";
import { getAllBlockMenuItems } from "../../blocks/blockRegistry.ts";
import { insertEmptyBox } from "../../blocks/box/boxInsertion.ts";
import { inOpenUndoGroup } from "../../blocks/clipboard/keepingSelection.ts";
import { getParentContainer } from "../../blocks/container/navigation.ts";
import { showInsertFullLinkDialog } from "../../blocks/link/linkDialog.ts";
import { getMenuInsertIndex } from "../../blocks/TextBlock.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getCurrentCommandTarget } from "../../editor/registry.ts";
import type { BlockMenuItem, CommandItem } from "../../interface/CommandItem.ts";
import { BLOCK_TYPE, BOX_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { Icons } from "../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../utils/menuOrders.ts";

/** The end of the first group. */
const DEFAULT_ORDER = BLOCK_MENU_ORDER.secondLevelHeader - 1;

function insertLinkBlock(editor: Editor, block: HTMLElement): void {
  const insert = (text: string, link: string) => {
    if (isBlockRemoved(block)) return;
    const content = RichTextDocument.fromAttributedText(text, { link });
    editor.selectBlock(editor.insertTextBlock(getParentContainer(block), getMenuInsertIndex(block), content), -1);
  };
  showInsertFullLinkDialog(editor, insert, block);
}

async function insertFormulaBlock(editor: Editor, block: HTMLElement): Promise<void> {
  if (isBlockRemoved(block)) return;
  await inOpenUndoGroup(editor, () => {
    const container = getParentContainer(block);
    const target = isEmptyTextBlock(block) ? block : editor.insertTextBlock(container, getMenuInsertIndex(block), "");
    return insertEmptyBox(editor, target, 0, BOX_TYPE.MATH);
  });
}

function getOwnItems(block: HTMLElement): BlockMenuItem[] {
  return [
    { id: "", text: t("command.common"), groupHeader: true, order: 1, supportMarkdown: true },
    {
      id: "",
      text: t("link.linkMenuName"),
      icon: Icons.linkIcon,
      order: BLOCK_MENU_ORDER.link,
      supportMarkdown: true,
      onClick: (editor) => insertLinkBlock(editor, block),
    },
    {
      id: "",
      text: t("math.mathMenuName"),
      icon: Icons.mathIcon,
      order: BLOCK_MENU_ORDER.math,
      supportMarkdown: true,
      onClick: (editor) => insertFormulaBlock(editor, block),
    },
    {
      id: "",
      text: t("blocks.webpage"),
      icon: Icons.webIcon,
      order: BLOCK_MENU_ORDER.webpage,
      onClick: (editor) => editor.executeBlockCommand("webpage", block),
    },
  ];
}

function toCommandItem(editor: Editor, block: HTMLElement, item: BlockMenuItem): CommandItem {
  const run = () => {
    // Entries find their block through the command target, which a menu shown by the host has not set.
    if (getCurrentCommandTarget()?.target !== block) editor.saveCommandTarget(block, { hide() {} });
    editor.bringCaretTo(block);
    return item.onClick?.(editor, item);
  };
  const subItems = item.subItems?.map((sub) => toCommandItem(editor, block, sub));
  return { ...item, onClick: item.onClick && run, subItems };
}

function compare(a: BlockMenuItem, b: BlockMenuItem): number {
  return (a.order ?? DEFAULT_ORDER) - (b.order ?? DEFAULT_ORDER) || (a.text ?? "").localeCompare(b.text ?? "");
}

export function getInsertionItems(editor: Editor, block: HTMLElement): CommandItem[] {
  const own = getOwnItems(block).filter(({ supportMarkdown }) => supportMarkdown || !editor.isMarkdownOnly());
  const offersText = !isEmptyTextBlock(block);
  const ofTypes = [...getAllBlockMenuItems(editor)].filter(([, type]) => offersText || type !== BLOCK_TYPE.TEXT);
  return [...own, ...ofTypes.map(([item]) => item), ...(editor.options.blockMenuItems ?? [])]
    .toSorted(compare)
    .map((item) => toCommandItem(editor, block, item));
}
