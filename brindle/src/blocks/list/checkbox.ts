// The state of a to-do item. The stylesheet draws the box; a control that nobody sees tells of it and can tick it, too.
import { omit } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { createElement } from "../../utils/dom.ts";
import { getBlockBoxes, getBlockPlainText, saveData } from "../blockData.ts";
import { findBlockTool, getBlockToolsContainer } from "../blockElement.ts";
import { getSelectedBlocks } from "../selection/selectedBlocks.ts";
import { type CheckStatus, getCheckStatus, getLi, getOL, isCheckbox, isListOfKind } from "./listElement.ts";

const CONTROL_CLASS = "editor-checkbox-control";

function createControl(block: HTMLElement): HTMLElement {
  const control = createElement("div", [CONTROL_CLASS], getBlockToolsContainer(block, true));
  const text = getLi(block);
  text.id ||= `${block.id}-text`;
  control.role = "checkbox";
  control.setAttribute("aria-labelledby", text.id);
  control.setAttribute("aria-keyshortcuts", "Alt+Enter");
  control.addEventListener("click", () => toggleCheckbox(block));
  return control;
}

/** Without a status the item has no box. */
export function setCheckStatus(block: HTMLElement, status: CheckStatus | undefined): void {
  const { classList } = getOL(block);
  block.classList.toggle("editor-list-checkbox", !!status);
  classList.toggle(EDITOR_CLASS.CHECKBOX, !!status);
  classList.toggle(EDITOR_CLASS.CHECKED, status === "checked");
  classList.toggle(EDITOR_CLASS.UNCHECKED, status === "unchecked");
  const control = findBlockTool(block, CONTROL_CLASS);
  if (status) (control ?? createControl(block)).ariaChecked = String(status === "checked");
  else control?.remove();
}

/** Tells the host about a to-do item, with the people and dates named in it. */
export function notifyCheckboxChanged(block: HTMLElement): void {
  const editor = getEditor(block);
  if (!editor.callbacks.onCheckboxChanged || !isCheckbox(block)) return;
  const data = omit(saveData(block), ["text", "start", "level", "ordered"]);
  const [mentions, dates] = [getBlockBoxes(block, BOX_TYPE.MENTION), getBlockBoxes(block, BOX_TYPE.CALENDAR)];
  editor.callbacks.onCheckboxChanged(editor, getBlockPlainText(block), data, mentions, dates);
}

export function toggleCheckbox(block: HTMLElement): void {
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block)) return;
  const checkbox = getCheckStatus(block) === "checked" ? "unchecked" : "checked";
  setCheckStatus(block, checkbox);
  editor.updateBlockData(block, { checkbox }, { fromUndo: false, updateBlock: false, partial: true });
  notifyCheckboxChanged(block);
}

/** Ticks the selected to-do items, or unticks them when all are done. */
export function toggleSelectedCheckboxes(editor: Editor): void {
  const items = getSelectedBlocks(editor, { deep: true }).filter((block) => isListOfKind(block, "checkbox"));
  const open = items.filter((block) => getCheckStatus(block) === "unchecked");
  editor.inUndoGroup(() => (open.length > 0 ? open : items).forEach(toggleCheckbox));
}
