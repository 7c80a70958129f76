import { isBlockHover } from "../../../blocks/blockElement.ts";
import { getChildEmbed } from "../../../blocks/Embed.ts";
import { getEditor } from "../../../editor/registry.ts";
import type { CommandItem } from "../../../interface/CommandItem.ts";
import { FilePreviewType, isReservedMediaSrc } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { Icons } from "../../../utils/icons.ts";
import { hasUploadMarker } from "../media/uploadMarker.ts";
import { editFile, saveFile } from "./officeActions.ts";

export function getOfficeToolbarItems(block: HTMLElement): CommandItem[] | null {
  const editor = getEditor(block);
  const { dataset } = getChildEmbed(block);
  if (!editor.isBlockWritable(block) || !isBlockHover(block)) return null;
  if (hasUploadMarker(block) || isReservedMediaSrc(dataset.src)) return null;

  const item = (id: string, icon: string, onClick: CommandItem["onClick"]): CommandItem => ({
    id,
    text: t(`office.${id}`),
    icon,
    onClick,
  });
  const display = (type: FilePreviewType, icon: string): CommandItem => ({
    ...item(type, icon, () => editor.setFileDisplayType(block, type)),
    checked: dataset.previewType === type,
    updateStatus: (_editor, shown) => (shown.checked = dataset.previewType === type),
  });
  const canPreview = editor.isPreviewEnabled(dataset.fileName ?? "");
  return [
    canPreview && item("fullscreen", Icons.officeFullscreenIcon, () => editor.fullscreenPreviewFile(block)),
    !editor.options.disableOfficeDownload &&
      item("download", Icons.officeDownloadIcon, (event) => saveFile(block, event)),
    display(FilePreviewType.LINK, Icons.officeLinkIcon),
    canPreview && display(FilePreviewType.PREVIEW, Icons.officePreviewIcon),
    display(FilePreviewType.CARD, Icons.officeCardIcon),
    editor.callbacks.onEditOffice && item("edit", Icons.editOfficeIcon, (event) => editFile(block, event)),
    item("comment", Icons.addCommentIcon, () => editor.executeBlockCommand("comment", block)),
  ].filter((entry) => entry !== false && entry !== undefined);
}
