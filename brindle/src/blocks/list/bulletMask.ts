// The click target over the number of an item, with the menu and the popover that it opens.
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { PopoverDialog } from "../../ui/dialog/PopoverDialog.ts";
import { setTooltip } from "../../ui/tooltipAttributes.ts";
import { createElement, hasClass } from "../../utils/dom.ts";
import { findBlockTool, getBlockToolsContainer } from "../blockElement.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { isEnterOnly } from "../keyboard/keyboardTypes.ts";
import { canRestartList, executeListCommand } from "./listCommands.ts";
import { getStart } from "./listElement.ts";
import { listTree } from "./pageLists.ts";

const BulletMaskClassName = "list-bullet-mask";

const dialogs = new WeakMap<HTMLElement, PopoverDialog>();

export function isBulletMask(target: EventTarget | null): boolean {
  return target instanceof Node && hasClass(target, BulletMaskClassName);
}

/** `rect` is the number's place in the window. */
export function createBulletMask(block: HTMLElement, rect: DOMRect): void {
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block) || findBlockTool(block, BulletMaskClassName)) return;
  const tools = getBlockToolsContainer(block, true);
  const { left, top } = tools.getBoundingClientRect();
  const mask = createElement("div", [BulletMaskClassName], tools);
  mask.style.cssText = `top:${rect.top - top}px; left:${rect.left - left}px; width:${rect.width}px; height:${rect.height}px;`;
  setTooltip(mask, t("list.setStart"));
  mask.addEventListener("mousedown", cancelEvent);
  mask.addEventListener("click", (event) => {
    cancelEvent(event);
    handleBulletMaskClick(editor, block, mask);
  });
}

/** A mask whose menu or popover is open stays, unless forced: then that closes too. */
export function removeBulletMask(editor: Editor, block: HTMLElement, { forcedRemove = false } = {}): void {
  const mask = findBlockTool(block, BulletMaskClassName);
  if (!mask || (mask.dataset.dialog && !forcedRemove)) return;
  editor.tooltip?.hide();
  if (mask.dataset.dialog === "float-menu") editor.floatMenu.destroy();
  dialogs.get(mask)?.hide(true);
  mask.remove();
}

function handleBulletMaskClick(editor: Editor, block: HTMLElement, mask: HTMLElement): void {
  editor.tooltip?.hide();
  if (mask.dataset.dialog) return removeBulletMask(editor, block, { forcedRemove: true });
  const status = {
    continueList: listTree.canContinue(block),
    restartList: canRestartList(block),
    changeListStart: true,
  };
  if (editor.callbacks.onClickListNumber) {
    return editor.callbacks.onClickListNumber(editor, block, { rect: mask.getBoundingClientRect(), status });
  }

  const numberingItem = (id: "continueList" | "restartList"): CommandItem => ({
    id,
    text: t(`list.${id}`),
    disabled: !status[id],
    onClick: () => changeNumbering(editor, block, `list/${id}`),
  });
  const items: CommandItem[] = [
    numberingItem("continueList"),
    numberingItem("restartList"),
    {
      id: "changeNumber",
      text: t("list.changeNumber"),
      onClick: () => showListStartPopover(editor, block, mask),
    },
  ];
  // The menu may close before the click on an entry is handed on, and the popover still needs its anchor.
  const release = () => {
    if (mask.dataset.dialog !== "float-menu") return;
    delete mask.dataset.dialog;
    removeBulletMask(editor, block);
  };
  mask.dataset.dialog = "float-menu";
  editor.floatMenu.show(editor, block, mask, items, {
    autoHide: true,
    autoShow: false,
    showMask: false,
    onHidden: () => editor.later(release),
  });
}

function putCaretInto(editor: Editor, block: HTMLElement): void {
  editor.rootContainer().focus({ preventScroll: true });
  editor.selectBlock(block, 0);
}

function changeNumbering(editor: Editor, block: HTMLElement, command: string, start?: number): void {
  if (!block.isConnected || !editor.isBlockWritable(block)) return;
  putCaretInto(editor, block);
  executeListCommand(block, command, { start });
}

function showListStartPopover(editor: Editor, block: HTMLElement, mask: HTMLElement): void {
  if (!mask.isConnected) return;
  putCaretInto(editor, block);
  mask.dataset.dialog = "popover-dialog";
  const content = createElement("div", ["editor-list-number-input-container"]);
  const label = createElement("label", null, content, t("list.numberLabel"));
  const field = createElement("input", [EDITOR_CLASS.POPOVER_INPUT], label);
  Object.assign(field, { type: "number", min: "1", value: String(getStart(block) || 1) });
  const button = createElement("button", [EDITOR_CLASS.BUTTON, EDITOR_CLASS.POPOVER_BUTTON], content, t("common.OK"));

  const dialog = new PopoverDialog(editor, {
    content,
    label: t("list.changeNumber"),
    popoverOptions: { commandTarget: block, popoverTarget: mask },
    onShown: () => editor.later(() => (field.focus(), field.select())),
    onHidden() {
      dialogs.delete(mask);
      dialog.destroy();
      mask.remove();
    },
  });
  const confirm = (event: Event) => {
    cancelEvent(event);
    dialog.hide(true);
    changeNumbering(editor, block, "list/changeListStart", Number.parseInt(field.value, 10));
  };
  button.addEventListener("click", confirm);
  field.addEventListener("keydown", (event) => isEnterOnly(event) && confirm(event));
  dialogs.set(mask, dialog);
  dialog.show();
}
