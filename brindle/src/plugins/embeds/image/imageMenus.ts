import { isBlockRemoved } from "../../../blocks/blockKinds.ts";
import { getParentContainer } from "../../../blocks/container/navigation.ts";
import { getMenuInsertIndex } from "../../../blocks/TextBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCurrentCommandBlock } from "../../../editor/registry.ts";
import type { BlockMenuItem, CommandItem } from "../../../interface/CommandItem.ts";
import { EMBED_TYPE } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { clipboardWriteFileEnable } from "../../../utils/clipboard.ts";
import { downloadObjectToFile } from "../../../utils/download-object.ts";
import { Icons } from "../../../utils/icons.ts";
import { convertImageFileToPng } from "../../../utils/image.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { createFilePickerItem } from "../media/createFilePickerItem.ts";
import { readPicture } from "./Picture.ts";
import { insertEmptyImage } from "./showAddImageDialog.ts";

export function getBlockMenuItem(editor: Editor): BlockMenuItem {
  const look = { text: t("blocks.image"), icon: Icons.imageIcon, order: BLOCK_MENU_ORDER.image, supportMarkdown: true };
  if (!editor.options.insertEmptyImage) return createFilePickerItem(EMBED_TYPE.IMAGE, look);
  const onClick = () => {
    const block = getCurrentCommandBlock();
    if (!isBlockRemoved(block)) insertEmptyImage(editor, getParentContainer(block), getMenuInsertIndex(block));
  };
  return { id: "", ...look, onClick };
}

/** PNG is the one kind of picture that every clipboard takes. */
async function readAsPng(editor: Editor, image: HTMLImageElement): Promise<Blob> {
  const file = await downloadObjectToFile(editor, image.src);
  if (!file) throw new Error("it can't be downloaded");
  return file.type === "image/png" ? file : convertImageFileToPng(file);
}

async function copyImage(editor: Editor, image: HTMLImageElement): Promise<void> {
  try {
    // Safari takes the promise of a picture, but nothing once the click is over.
    await navigator.clipboard.write([new ClipboardItem({ "image/png": readAsPng(editor, image) })]);
  } catch (error) {
    console.warn("failed to copy a picture", error);
  }
}

export function getContextMenuItems(editor: Editor, target: Node): CommandItem[] {
  if (!(target instanceof HTMLImageElement)) return [];
  const { onSaveImage } = editor.callbacks;
  const items: CommandItem[] = [];
  if (clipboardWriteFileEnable())
    items.push({ id: "copy", text: t("image.copy"), onClick: () => copyImage(editor, target) });
  if (onSaveImage) {
    const save = () => onSaveImage(editor, target, readPicture(target).fileName);
    items.push({ id: "save", text: t("image.save"), onClick: save });
  }
  return items;
}
