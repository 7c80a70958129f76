// The "Actions" section of the block menu.
import { CLIPBOARD_DOC_TYPE, type DocData } from "../../../../commons/index.ts";
import { isEmbedBlock } from "../../blocks/blockKinds.ts";
import { rememberCut } from "../../blocks/clipboard/cutComments.ts";
import { getBlockEmbedClass } from "../../blocks/Embed.ts";
import { getHeadingChildren, isCollapsed, isCollapsedChild } from "../../blocks/HeadingBlock.ts";
import { selectBlocks } from "../../blocks/selection/selectBlocks.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { t } from "../../locale/i18n.ts";
import { listen } from "../listen.ts";

/**
 * With what a folded heading hides, as that is deleted along with it. Answers what was copied, with its comments; nothing
 * when the browser refused.
 */
function copyBlock(editor: Editor, block: HTMLElement): DocData | undefined {
  const hidden = isCollapsed(block) ? getHeadingChildren(block).filter(isCollapsedChild) : [];
  if (!editor.getAgentSelector().selectBlock(block)) selectBlocks(block, 0, hidden.at(-1) ?? block, -1);
  const commented = editor.selectionToDoc({ keepComments: true });
  // The command also reports success when the host has forbidden the copy.
  let copied = false;
  const stopListening = listen(document, "copy", ({ clipboardData }) => {
    copied = clipboardData?.types.includes(CLIPBOARD_DOC_TYPE) ?? false;
  });
  document.execCommand("copy");
  stopListening();
  editor.getAgentSelector().clearSelection();
  editor.selectBlock(block, 0);
  return copied ? commented : undefined;
}

function canDelete(editor: Editor, block: HTMLElement): boolean {
  return !editor.isBlockLocked(block) && !editor.isTitleBlock(block) && editor.isBlockWritable(block);
}

function deleteBlock(editor: Editor, block: HTMLElement): void {
  if (!canDelete(editor, block)) return;
  editor.bringCaretTo(block);
  editor.deleteBlock(block, { fromUndo: false, localAction: true });
}

function cutBlock(editor: Editor, block: HTMLElement): void {
  const commented = canDelete(editor, block) && copyBlock(editor, block);
  if (!commented) return;
  rememberCut(editor, commented);
  deleteBlock(editor, block);
}

function getLockItem(editor: Editor, block: HTMLElement, disabled = false): CommandItem {
  const run = (change: (block: HTMLElement) => void) => () => {
    editor.bringCaretTo(block);
    change(block);
  };
  if (!editor.isBlockLocked(block))
    return { id: "", text: t("command.lock"), disabled, onClick: run(editor.lockBlock) };
  if (editor.isBlockWritable(block)) return { id: "", text: t("command.unlock"), onClick: run(editor.unlockBlock) };
  return { id: "", text: t("command.lockedBy", { name: editor.getBlockLockInfo(block).displayName }), disabled: true };
}

export function getOperationItems(editor: Editor, block: HTMLElement): CommandItem[] {
  const disabled = (isEmbedBlock(block) && getBlockEmbedClass(block).getBlockMenuOptions?.(editor, block)) || {};
  const locked = editor.isBlockLocked(block);
  return [
    { id: "", text: t("command.operations"), groupHeader: true },
    { id: "", text: t("command.copy"), disabled: disabled.copy, onClick: () => copyBlock(editor, block) },
    { id: "", text: t("command.cut"), disabled: disabled.cut ?? locked, onClick: () => cutBlock(editor, block) },
    {
      id: "",
      text: t("command.delete"),
      disabled: disabled.delete ?? locked,
      onClick: () => deleteBlock(editor, block),
    },
    ...(editor.isMarkdownOnly() ? [] : [getLockItem(editor, block, disabled.lock)]),
    ...(editor.offersComments()
      ? [{ id: "", text: t("fontType.addComment"), onClick: () => editor.executeBlockCommand("comment", block) }]
      : []),
  ];
}
