import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { i18n } from "../../locale/i18n.ts";
import { download } from "../../office-files/download.ts";
import { Icons } from "../../utils/icons.ts";
import { getParentBlock } from "../container/navigation.ts";
import { isOpenableAddress } from "../link/linkAddress.ts";
import type { BoxClass } from "./BoxClass.ts";
import { createIconChild } from "./iconChild.ts";
import { asText } from "./storedFields.ts";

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
    else if (box && onOpenOffice) onOpenOffice(editor, box, data, event);
    else if (box && editor.isPreviewEnabled(asText(data.fileName))) void editor.fullscreenPreviewFile(box);
    else void download(editor, asText(data.src), asText(data.fileName));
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
      void download(editor, asText(boxData.src), asText(boxData.fileName));
    };
    const texts = i18n.office;
    const action = (id: "fullscreen" | "preview" | "card", icon: string, run: () => unknown): CommandItem => ({
      id,
      text: texts[id],
      icon,
      onClick() {
        hide();
        run();
      },
    });
    const ifPreviewable = (item: CommandItem) => (editor.isPreviewEnabled(asText(boxData.fileName)) ? [item] : []);
    const items: CommandItem[] = [
      ...ifPreviewable(action("fullscreen", Icons.officeFullscreenIcon, () => editor.fullscreenPreviewFile(box))),
      { id: "download", text: texts.download, icon: Icons.officeDownloadIcon, onClick: save },
      {
        id: "link",
        text: texts.link,
        icon: Icons.officeLinkIcon,
        checked: true,
        color: "style-color-4",
        onClick: hide,
      },
      ...ifPreviewable(action("preview", Icons.officePreviewIcon, () => editor.setFileDisplayType(box, "preview"))),
      action("card", Icons.officeCardIcon, () => editor.setFileDisplayType(box, "card")),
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
