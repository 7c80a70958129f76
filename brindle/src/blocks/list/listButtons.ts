// The buttons at the right edge of an item.
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { Icons } from "../../utils/icons.ts";
import { getBlockBoxes } from "../blockData.ts";
import { isCheckbox } from "./listElement.ts";
import { toMindmap } from "./mindmap/Mindmap.ts";
import { isViewingAsMindmap } from "./mindmap/mindmapMarks.ts";
import { createViewMindmapButton } from "./mindmap/mindmapButtons.ts";

async function handleTaskButtonClick(editor: Editor, block: HTMLElement, action: unknown): Promise<void> {
  if (!editor.isBlockWritable(block)) return;
  const isInItem = editor.getSelectionDetail().startBlock === block;
  editor.rootContainer().focus({ preventScroll: true });
  if (!isInItem) editor.selectBlock(block, -1);
  if (action === "add-reminder") {
    const [date] = getBlockBoxes(block, BOX_TYPE.CALENDAR);
    if (date) editor.editBox(date, block);
    else await editor.insertEmptyBox(BOX_TYPE.CALENDAR);
  } else if (editor.callbacks.onAddMention) {
    editor.callbacks.onAddMention(editor, block, editor.getSelectionDetail());
  } else {
    await editor.insertEmptyBox(BOX_TYPE.MENTION);
  }
}

function getTaskButtons(editor: Editor, block: HTMLElement): CommandItem[] {
  const buttons: Omit<CommandItem, "id">[] = [];
  if (editor.callbacks.onGetMentionItems || editor.callbacks.onAddMention) {
    const className = "link-text editor-add-mention-button";
    buttons.push({ text: t("list.addMention"), icon: Icons.addUserIcon, className, data: "add-mention" });
  }
  if (!editor.options.disableCalendar) {
    const className = "editor-add-reminder-button";
    buttons.push({ text: t("list.addCalendar"), icon: Icons.alarmIcon, className, data: "add-reminder" });
  }
  return buttons.map((button) => ({
    ...button,
    id: "",
    onClick: () => handleTaskButtonClick(editor, block, button.data),
  }));
}

export function getFixedButtons(block: HTMLElement): CommandItem[] {
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block) || isViewingAsMindmap(block)) return [];
  if (isCheckbox(block)) return editor.isMarkdownOnly() ? [] : getTaskButtons(editor, block);
  if (editor.options.disableMindmap) return [];
  return [
    {
      id: "view-as-mindmap",
      element: createViewMindmapButton(block),
      infoText: t("list.viewAsMindMap"),
      data: block,
      onClick: () => toMindmap(block, {}, { saveData: true, selectBlock: true }),
    },
  ];
}
