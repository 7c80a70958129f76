import { assert, genId, type ListBlockFields } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { addClass, createElement } from "../../utils/dom.ts";
import type { BlockClass } from "../BlockClass.ts";
import { initElement } from "../text-element/TextElement.ts";
import { getKeptField } from "../keptFields.ts";
import { textHooks } from "../TextBlock.ts";
import { removeBulletMask } from "./bulletMask.ts";
import { notifyCheckboxChanged, setCheckStatus } from "./checkbox.ts";
import { getFixedButtons } from "./listButtons.ts";
import { executeListCommand } from "./listCommands.ts";
import { getCheckStatus, getLi, getListItem, isTextOnly, setTextOnly, showListFields } from "./listElement.ts";
import { handleListKeydown } from "./listKeys.ts";
import { clearListHover, handleCheckboxClick, handleCheckboxPress, trackMarkerHover } from "./listMarker.ts";
import { closeMindmap, toMindmap } from "./mindmap/Mindmap.ts";
import { isViewingAsMindmap } from "./mindmap/mindmapMarks.ts";
import { listTree } from "./pageLists.ts";

type ListData = Partial<ListBlockFields>;

function showData(editor: Editor, block: HTMLElement, data: BlockData): void {
  const { level, start, ordered, groupId, checkbox, textOnly } = data as ListData;
  assert(!checkbox || checkbox === "checked" || checkbox === "unchecked", "invalid check box state");
  showListFields(editor, block, {
    level: level ?? undefined,
    // A bullet item that was read from Markdown stores its number as text.
    start: typeof start === "string" ? Number(start) : (start ?? undefined),
    ordered: Boolean(ordered),
    groupId,
  });
  setCheckStatus(block, checkbox);
  setTextOnly(block, Boolean(textOnly));
}

/** One item of a bulleted, numbered or to-do list. */
export const listBlock: BlockClass = {
  ...textHooks,
  getTextElement: getLi,

  createBlockTemplateData(_editor, data) {
    const { start, level, ordered, groupId, checkbox, textOnly } = data as ListData;
    return {
      text: data.text,
      start: start || 1,
      level: level || 1,
      ordered: Boolean(ordered),
      groupId: groupId || genId(),
      checkbox,
      textOnly,
    };
  },

  createBlockContent(editor, _id, data, block) {
    const content = createElement("ol", [EDITOR_CLASS.BLOCK_CONTENT], block);
    initElement(editor, createElement("li", null, content), data);
    showData(editor, block, {
      ...data,
      level: data.level ?? 1,
      start: data.start ?? 1,
      groupId: data.groupId || genId(),
    });
    if (editor.options.disableCalendar) addClass(block, "editor-list-disable-calendar");
    if (data.viewAsMindmap) editor.later(() => toMindmap(block));
    return content;
  },

  saveData: (block) => ({
    ...textHooks.saveData(block),
    ...getListItem(block),
    textOnly: isTextOnly(block) || undefined,
    checkbox: getCheckStatus(block),
  }),

  updateBlockData(block, data) {
    removeBulletMask(getEditor(block), block, { forcedRemove: true });
    showData(getEditor(block), block, data);
    textHooks.updateBlockData(block, data);
    // Only an undo or redo of the choice comes here, for the buttons store what the page shows already.
    if (!data.viewAsMindmap !== !getKeptField(block, "viewAsMindmap"))
      (data.viewAsMindmap ? toMindmap : closeMindmap)(block);
  },

  updateBlockText(block, text, holdsCaret) {
    notifyCheckboxChanged(block);
    textHooks.updateBlockText(block, text, holdsCaret);
  },

  handleBlockTextChanged(block) {
    notifyCheckboxChanged(block);
    textHooks.handleBlockTextChanged(block);
  },

  handleBlockInserted(block, options) {
    textHooks.handleBlockInserted(block, options);
    // The history holds the numbers too. Counting a half restored list would set wrong ones.
    if (options.localAction && !options.fromUndo) listTree.renumber(block);
  },

  handleBlockDeleted(container, index) {
    textHooks.handleBlockDeleted(container, index);
    getEditor(container).tellListPlacesSoon();
  },

  handleBlockMouseLeave(block) {
    clearListHover(block);
    textHooks.handleBlockMouseLeave(block);
  },

  getToolbarOptions: (block, detail, place) =>
    place === "fixed" ? getFixedButtons(block) : textHooks.getToolbarOptions(block, detail, place),
  executeBlockCommand: executeListCommand,
  handleKeydownEvent: handleListKeydown,
  // A map takes no paste: it would land in a text that nobody sees.
  handlePaste: isViewingAsMindmap,
  handleBlockMouseDown: handleCheckboxPress,
  handleBlockClicked: handleCheckboxClick,
  handleBlockMouseMove: trackMarkerHover,
  getContextMenuData: () => [],
};
