import { getParentContainer } from "../../blocks/container/navigation.ts";
import { isBlockRemoved } from "../../blocks/blockKinds.ts";
import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import { getMenuInsertIndex } from "../../blocks/TextBlock.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getCurrentCommandBlock } from "../../editor/registry.ts";
import { t } from "../../locale/i18n.ts";
import { Icons } from "../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../utils/menuOrders.ts";

function insertByMenu(editor: Editor): void {
  const target = getCurrentCommandBlock();
  if (!isBlockRemoved(target)) editor.insertHorizontalLine(getParentContainer(target), getMenuInsertIndex(target));
}

/** A line across the note. It has no data. */
export const horizontalRule: EmbedClass = {
  createElement: () => document.createElement("hr"),
  saveData: () => ({}),
  updateData: () => {},
  getAbstract: () => `[${t("blocks.dividingLine")}]`,
  getEmbedOptions: () => ({
    menuItems: [
      {
        id: "",
        text: t("blocks.dividingLine"),
        icon: Icons.lineIcon,
        order: BLOCK_MENU_ORDER.hr,
        supportMarkdown: true,
        onClick: insertByMenu,
      },
    ],
  }),
};
