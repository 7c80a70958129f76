// The dialog in which a link is made or changed. The focus is in its fields, so grey boxes stand in for the selection.
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { PopoverDialog } from "../../ui/dialog/PopoverDialog.ts";
import { createElement } from "../../utils/dom.ts";
import { getBlockToolsContainer } from "../blockElement.ts";
import { isBlockRemoved } from "../blockKinds.ts";
import { collapseToEnd } from "../selection/readSelection.ts";
import { createLinkForm } from "./linkForm.ts";

interface LinkDialogOptions {
  initUrl?: string;
  hideText?: boolean;
  allowCollapsed?: boolean;
  /** The dialog stands at this block instead of at the selection. */
  targetBlock?: HTMLElement;
  /** Runs with the selection put back. The text is the address when its field is empty, and null when that is hidden. */
  onOK(text: string | null, url: string, isTextEdited: boolean): void;
  onHidden?(): void;
}

/** Answers the container and the box that the dialog points at. */
function createMask(editor: Editor, block: HTMLElement, range: Range | null): [HTMLElement, HTMLElement] {
  const frame = block.getBoundingClientRect();
  // A range reports a whole run twice: as an element, and as its text.
  const distinct = new Map(Array.from(range?.getClientRects() ?? [], (rect) => [JSON.stringify(rect), rect]));
  const [first = new DOMRect(frame.x, frame.y, 0, frame.height), ...others] = distinct.values();
  const mask = createElement("div", ["link-mask-container", EDITOR_CLASS.TOOLTIP], getBlockToolsContainer(block, true));
  const px = (length: number) => `${length / editor.getCurrentScale()}px`;
  const addBox = ({ x, y, width, height }: DOMRect) => {
    const box = createElement("div", ["link-mask-item"], mask);
    Object.assign(box.style, { left: px(x - frame.x), top: px(y - frame.y), width: px(width), height: px(height) });
    return box;
  };
  const anchor = addBox(first);
  for (const rect of others) addBox(rect);
  return [mask, anchor];
}

export function showLinkDialog(editor: Editor, options: LinkDialogOptions): void {
  const { targetBlock } = options;
  const { startBlock, endBlock, collapsed, range } = editor.getSelectionDetail();
  const block = targetBlock ?? startBlock;
  if (!block || editor.linkDialogShow) return;
  if (!targetBlock && (startBlock !== endBlock || (collapsed && !options.allowCollapsed))) return;

  const [mask, anchor] = createMask(editor, block, targetBlock ? null : range);
  const content = createLinkForm({
    text: options.hideText ? null : targetBlock ? "" : editor.getSelectedText(),
    url: options.initUrl ?? "",
    onCancel: () => dialog.hide(true),
    onSubmit(...answer) {
      dialog.restoreSelectionState();
      try {
        options.onOK(...answer);
        isDone = true;
      } finally {
        dialog.hide(true);
      }
    },
  });
  let isDone = false;
  const finish = () => {
    mask.remove();
    editor.signLinkDialog(false);
    // After a change the selection is where that has left it.
    if (!isDone) dialog.restoreSelectionState();
    dialog.destroy();
    options.onHidden?.();
  };
  const dialog = new PopoverDialog(editor, {
    content,
    label: t(options.initUrl ? "link.changeLinkTitle" : "link.insertLinkTitle"),
    keepSelection: true,
    popoverOptions: { commandTarget: block, popoverTarget: anchor, maxWidth: "none" },
    onShown: () => content.querySelector("input")?.focus({ preventScroll: true }),
    onHidden: finish,
  });

  editor.textToolbar.hide(true);
  editor.editableToolbar.hide(true);
  editor.signLinkDialog(true);
  dialog.show();
  if (!dialog.isVisible()) finish();
}

function moveCaretBehindSelection(editor: Editor): void {
  if (editor.hasFocus()) collapseToEnd();
}

/** Asks for a text and an address, which the caller inserts. */
export function showInsertFullLinkDialog(
  editor: Editor,
  callback: (text: string, url: string) => void,
  targetBlock?: HTMLElement,
): void {
  showLinkDialog(editor, {
    allowCollapsed: true,
    targetBlock,
    onOK: (text, url) => callback(text ?? "", url),
    onHidden: () => moveCaretBehindSelection(editor),
  });
}

/** An unedited text stays as it is, with its formats and boxes. */
function linkSelection(editor: Editor, text: string | null, link: string, isTextEdited: boolean): void {
  const { startBlock, endBlock, startOffset = 0, collapsed } = editor.getSelectionDetail();
  if (!startBlock || startBlock !== endBlock || collapsed || !editor.isBlockWritable(startBlock)) return;
  const replacement = isTextEdited ? text : null;
  editor.executeTextCommand("link", { link, text: replacement });
  if (replacement) editor.selectBlock(startBlock, startOffset + replacement.length);
}

export function showInsertLinkDialog(editor: Editor): void {
  showLinkDialog(editor, {
    onOK: (...answer) => linkSelection(editor, ...answer),
    onHidden: () => moveCaretBehindSelection(editor),
  });
}

export function showEditLinkDialog(editor: Editor, block: HTMLElement, address: string): void {
  showLinkDialog(editor, {
    initUrl: address,
    onOK: (...answer) => isBlockRemoved(block) || linkSelection(editor, ...answer),
    onHidden: () => moveCaretBehindSelection(editor),
  });
}
