// The buttons of the toolbar over selected text. They act on the selection as it is when they are clicked.
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import { type CommandItem, ITEM_SEP } from "../interface/CommandItem.ts";
import type { CommandStatus } from "../interface/commands.ts";
import { t } from "../locale/i18n.ts";
import { isBackgroundColor, isTextColor } from "../text/textStyles.ts";
import { Icons } from "../utils/icons.ts";
import type { ToolbarPlace } from "./BlockClass.ts";
import { getBlockAlign } from "./blockFields.ts";
import { getAlignItems, getListItems } from "./blockStyleItems.ts";
import { createColorPalette, getRememberedColors } from "./colorPalette.ts";
import type { SelectionDetail } from "./selection/SelectionDetail.ts";

export const DROP_DOWN = { subItemsArrow: true, data: { autoHideSubItems: true, placementSubItems: "top" } };

function getStyleState(id: string, status: CommandStatus): Pick<CommandItem, "checked" | "disabled"> {
  return { checked: status[id] === true, disabled: status[id] === "disabled" };
}

function canLink({ collapsed, startBlock, endBlock }: SelectionDetail): boolean {
  return !collapsed && startBlock === endBlock;
}

function createColorItem(editor: Editor, status: CommandStatus): CommandItem {
  const applied = Object.keys(status).filter((key) => status[key] === true);
  const current = { color: applied.findLast(isTextColor), bgColor: applied.findLast(isBackgroundColor) };
  const remembered = getRememberedColors(editor);
  return {
    ...DROP_DOWN,
    id: "style-color",
    label: t("command.fontColor"),
    icon: Icons.fontColorIcon,
    color: current.color ?? remembered.color,
    bgColor: current.bgColor ?? remembered.bgColor,
    subItems: [{ id: "", element: createColorPalette(editor, current) }],
    updateStatus: (_editor, item) =>
      Object.assign(item, { color: undefined, bgColor: undefined }, getRememberedColors(editor)),
    onClick: (_event, { color, bgColor }) =>
      editor.inUndoGroup(() => {
        for (const name of [color, bgColor]) if (name) editor.executeTextCommand(name);
      }),
  };
}

function createCommentItem(editor: Editor, detail: SelectionDetail): CommandItem {
  return {
    id: "",
    text: t("fontType.addComment"),
    icon: Icons.addCommentIcon,
    disabled: detail.collapsed,
    updateStatus: (_editor, item) => (item.disabled = editor.getSelectionDetail().collapsed),
    onClick: () => editor.executeTextCommand("comment"),
  };
}

export function getToolbarOptions(
  block: HTMLElement,
  detail: SelectionDetail,
  place: ToolbarPlace,
): CommandItem[] | null {
  if (place === "fixed") return null;
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block) || editor.isTitleBlock(block)) return null;
  const status = editor.getDetailCommandStatus(detail);
  const isRich = !editor.isMarkdownOnly();

  const runOnSelection = (command: string) => editor.executeBlockCommand(command);
  const style = (id: string, textId: string, icon: string): CommandItem => ({
    id,
    text: t(textId),
    icon,
    data: id,
    ...getStyleState(id, status),
    updateStatus: (_editor, item, next) => Object.assign(item, getStyleState(id, next)),
    onClick: () => editor.executeTextCommand(id),
  });
  const more = [
    style("style-super", "formatType.superscript", Icons.superIcon),
    style("style-sub", "formatType.subscript", Icons.subIcon),
    ...getAlignItems(getBlockAlign(block), runOnSelection),
  ];
  return [
    style("style-bold", "fontType.bold", Icons.boldIcon),
    style("style-italic", "fontType.italic", Icons.italicIcon),
    ...(isRich ? [style("style-underline", "fontType.underline", Icons.underlineIcon)] : []),
    style("style-strikethrough", "fontType.strikethrough", Icons.strikethroughIcon),
    ...(isRich ? [createColorItem(editor, status)] : []),
    ITEM_SEP,
    ...getListItems(block, runOnSelection),
    style("style-code", "fontType.inlineCode", Icons.inlineCodeIcon),
    { ...DROP_DOWN, id: "", label: t("comment.more"), icon: Icons.moreIcon, subItems: more },
    ITEM_SEP,
    {
      id: "",
      text: t("fontType.addLink"),
      icon: Icons.linkIcon,
      disabled: !canLink(detail),
      updateStatus: (_editor, item) => (item.disabled = !canLink(editor.getSelectionDetail())),
      onClick: () => editor.executeTextCommand("link"),
    },
    ...(editor.offersComments() ? [createCommentItem(editor, detail)] : []),
  ];
}
