// The bar under a link that the pointer is on.
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { t } from "../../locale/i18n.ts";
import { Icons } from "../../utils/icons.ts";
import { readBlockText } from "../blockData.ts";
import { hasBlocks } from "../selection/SelectionDetail.ts";
import { getLinkInfo } from "./Link.ts";
import { openAddress } from "./linkAddress.ts";
import { showEditLinkDialog } from "./linkDialog.ts";

interface LinkItemData {
  editor: Editor;
  block: HTMLElement;
  link: string;
  target: HTMLElement;
}

/** A link with a bold word in it is several elements; this takes all of them. Answers where it ends. */
function selectLink({ editor, block, target }: LinkItemData): number {
  const { link, offset, length } = getLinkInfo(target);
  const spans = readBlockText(block).getAttributesRange("link", link);
  const { start, end } = spans.find((span) => span.end > offset) ?? { start: offset, end: offset + length };
  editor.editableToolbar.hide();
  editor.selectBlock(block, start, end);
  return end;
}

export function handleEditLink(_event: Event, item: CommandItem): boolean {
  const data = item.data as LinkItemData;
  selectLink(data);
  showEditLinkDialog(data.editor, data.block, data.link);
  return true;
}

export function handleUnLink(_event: Event, item: CommandItem): boolean {
  const data = item.data as LinkItemData;
  const end = selectLink(data);
  data.editor.executeTextCommand("unlink");
  data.editor.selectBlock(data.block, end);
  return true;
}

/** Null while text is selected: the text toolbar has the stage then. */
export function getTextToolbarOptions(block: HTMLElement, target: HTMLElement): CommandItem[] | null {
  const editor = getEditor(block);
  const detail = editor.getSelectionDetail();
  if (hasBlocks(detail) && !detail.collapsed) return null;
  const link = target.getAttribute("href") ?? "";
  const data: LinkItemData = { editor, block, link, target };
  const disabled = !editor.isBlockWritable(block);
  return [
    { id: "", text: link, className: "link-text", data, onClick: () => openAddress(link) },
    { id: "", text: t("common.edit"), icon: Icons.editIcon, data, disabled, onClick: handleEditLink },
    { id: "", text: t("link.unlink"), icon: Icons.linkOffIcon, data, disabled, onClick: handleUnLink },
  ];
}
