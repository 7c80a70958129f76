import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { i18n } from "../../locale/i18n.ts";
import { Icons } from "../../utils/icons.ts";
import { getParentBlock } from "../container/navigation.ts";
import { isOpenableAddress } from "../link/linkAddress.ts";
import type { BoxClass } from "./BoxClass.ts";
import { createIconChild } from "./iconChild.ts";
import { asText } from "./storedFields.ts";

/** The browser needs the address until the download has begun, and does not say when that is. */
const DOWNLOAD_START_MS = 10_000;

/** An attachment shown as a link: `src` is its resource, with `fileName`, `fileSize` and `fileType`. */
export const fileBox: BoxClass = {
  createNode(editor, data) {
    const fileName = asText(data.fileName);
    return {
      classes: ["box-file", "editor-quick-editable"],
      children: [
        createIconChild(Icons.filePrefixIcon),
        { type: "a", id: `F${data.id}`, href: getAddress(editor, data), text: fileName, download: fileName },
      ],
    };
  },

  handleBoxInserted: (editor, data, block, offset) => editor.callbacks.onFileInserted?.(editor, data, block, offset),

  handleBoxClicked(editor, data, block, event) {
    const { onFileClicked, onOpenOffice } = editor.callbacks;
    const box = editor.getBoxById(data.id);
    if (onFileClicked) onFileClicked(editor, data, block, event);
    else if (!onOpenOffice) void download(editor, data);
    else if (box) onOpenOffice(editor, box, data, event);
  },

  getToolbarOptions(editor, box) {
    const block = getParentBlock(box);
    if (!block || !editor.isBlockWritable(block)) return [];
    const boxData = editor.getBoxData(box.id);
    const { onSaveOffice, onEditOffice } = editor.callbacks;
    const hide = () => editor.editableToolbar.hide();
    const save = (event: Event) => {
      if (onSaveOffice) return onSaveOffice(editor, block, boxData, event);
      hide();
      void download(editor, boxData);
    };
    const texts = i18n.office;
    const items: CommandItem[] = [
      { id: "download", text: texts.download, icon: Icons.officeDownloadIcon, onClick: save },
      {
        id: "link",
        text: texts.link,
        icon: Icons.officeLinkIcon,
        checked: true,
        color: "style-color-4",
        onClick: hide,
      },
    ];
    if (onEditOffice) {
      const onClick = (event: Event) => onEditOffice(editor, box, boxData, event);
      items.push({ id: "edit", text: texts.edit, icon: Icons.editOfficeIcon, onClick });
    }
    return items.map((item) => ({ ...item, data: { box, boxData, editor } }));
  },

  async toStandardText(editor, data) {
    const link = await editor.callbacks.onGetFileDownloadUrl?.(editor, data);
    return link ? [{ insert: asText(data.fileName), attributes: { link } }] : undefined;
  },
};

/** A resource's name is resolved by the editor or its host. An address that the note itself holds must pass the filter. */
function getAddress(editor: Editor, data: BoxData): string | undefined {
  const src = asText(data.src);
  return isOpenableAddress(src) ? editor.buildResourceUrl(src, asText(data.fileName)) : undefined;
}

async function download(editor: Editor, data: BoxData): Promise<void> {
  const address = getAddress(editor, data);
  if (!address) return;
  try {
    const response = await fetch(address);
    // An error page must not be saved under the file's name.
    if (!response.ok) throw new Error(`status ${response.status}`);
    const href = URL.createObjectURL(await response.blob());
    Object.assign(document.createElement("a"), { href, download: asText(data.fileName) }).click();
    window.setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS);
  } catch (error) {
    console.warn(`failed to download a file: ${String(error)}`);
  }
}
