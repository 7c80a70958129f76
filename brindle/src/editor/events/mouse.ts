import { cancelEntireSelected, isEntireSelected } from "../../blocks/blockElement.ts";
import { handleBlockClicked, handleBlockMouseDown } from "../../blocks/blockHooks.ts";
import { isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { handleBoxClicked } from "../../blocks/box/boxActions.ts";
import { findParentBox, getBoxId } from "../../blocks/box/boxElement.ts";
import { getParentBlock } from "../../blocks/container/navigation.ts";
import { tryAutoAppendNewTextBlock } from "../../blocks/container/pageEdits.ts";
import { acceptFiles, insertFilesAt } from "../../blocks/insertFilesAt.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import { openAddress } from "../../blocks/link/linkAddress.ts";
import { leaveUnreachedBlocks } from "../../blocks/selection/leaveUnreachedBlocks.ts";
import { getRange } from "../../blocks/selection/readSelection.ts";
import { selectLastWord } from "../../blocks/selection/selectLastWord.ts";
import { getBoxOffsetInBlock } from "../../blocks/text-element/TextRange.ts";
import { findPlaceBesideText } from "../../darg/dropTargets.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { isSafari } from "../../utils/browser.ts";
import type { Editor } from "../Editor.ts";
import { reportToHost } from "../reportToHost.ts";
import { takeOwnSelection } from "../ownSelection.ts";
import { isFormField, pointOf, rememberEvent } from "./inputEvents.ts";

const RIGHT_BUTTON = 2;
/** Further from the press, a release is the end of a drag. */
const CLICK_TOLERANCE_PX = 5;

function isClick(press: MouseEvent, release: MouseEvent): boolean {
  const [x, y] = [release.clientX - press.clientX, release.clientY - press.clientY];
  return Math.max(Math.abs(x), Math.abs(y)) < CLICK_TOLERANCE_PX;
}

function elementOf(event: Event): Element | null {
  return event.target instanceof Element ? event.target : null;
}

export function handleMouseDown(editor: Editor, event: MouseEvent): void {
  editor.isPassedByTab = editor.isBackFromComment = false;
  if (event.button === RIGHT_BUTTON) {
    // Safari selects the word under a right click; the release takes that back.
    if (isSafari()) editor.rangeFromMouseDown = getRange()?.cloneRange() ?? new Range();
    return;
  }
  editor.mouseWheeled = false;
  const target = elementOf(event);
  const block = getParentBlock(target);
  const box = target && findParentBox(target);
  if (editor.options.isMobile && block && box && !isFormField(target)) {
    event.preventDefault();
    editor.selectBlock(block, getBoxOffsetInBlock(block, box));
    return;
  }

  rememberEvent(editor, event, pointOf(event));
  editor.mouseDown = true;
  editor.selectingPress = null;
  if (editor.autoSuggest.handleMouseDown(event) || editor.isReadOnly()) return;
  if (!block || !handleBlockMouseDown(block, event)) tryAutoAppendNewTextBlock(editor, event);
}

/** The browser's player keeps a press to itself, but takes the focus. A caret in text stays, to write down what one hears. */
export function handlePlayerPressed(editor: Editor, { target }: FocusEvent): void {
  const isPressed = target instanceof HTMLMediaElement && !target.matches(":focus-visible");
  const block = isPressed && getParentBlock(target);
  if (!block || editor.isReadOnly()) return;
  const { collapsed, startBlock } = editor.getSelectionDetail();
  const isInText = collapsed && startBlock && isTextTypeBlock(startBlock);
  if (startBlock !== block && !isInText) editor.selectBlock(block, 0, 0);
  // The pressed button inside it would keep the keys as well.
  target.focus({ preventScroll: true });
}

/** A press on selected text starts none: the old selection stands until after the release. */
export function handleSelectStart(editor: Editor): void {
  if (!editor.mouseDown || !(editor.lastEvent instanceof MouseEvent)) return;
  editor.selectingPress = editor.lastEvent;
  // The caret may stay where it is, at the end of a link.
  editor.clearWaitingCommand();
}

/** Hears every release on the page. */
export function handleMouseUp(editor: Editor, event: MouseEvent): void {
  if (event.button === RIGHT_BUTTON) {
    finishSafariRightClick(editor, event);
    return;
  }
  if (!editor.mouseDown) {
    endForeignDrag(editor, event);
    return;
  }
  editor.autoSuggest.handleMouseUp(event);
  editor.mouseDown = false;
  const press = editor.selectingPress;
  if (press) leaveUnreachedBlocks(editor.getSelectionDetail(), press, event);
  if (press && event.detail === 2 && isClick(press, event)) selectLastWord(editor.getSelectionDetail(), event);
  editor.broadcastCaretPos();
  if (editor.isReadOnly()) {
    editor.updateTextToolbar(true);
    return;
  }
  const detail = editor.getSelectionDetail();
  if (detail.collapsed) return;
  editor.fixSelection({ autoScroll: true });
  editor.updateTextToolbar(true);
  editor.callbacks.onSelectionChanged?.(editor, detail, false);
}

/** From text that can't be written in, such as a sent comment: no key can act on a selection that reaches from there. */
function endForeignDrag(editor: Editor, event: MouseEvent): void {
  const selection = document.getSelection();
  const root = editor.rootContainer();
  if (!selection?.focusNode || editor.isReadOnly() || !root.contains(elementOf(event))) return;
  if (root.contains(selection.anchorNode) || !root.contains(selection.focusNode)) return;
  selection.collapse(selection.focusNode, selection.focusOffset);
  editor.moveCaretTo(event.clientX, event.clientY);
}

function finishSafariRightClick(editor: Editor, event: MouseEvent): void {
  const pressed = editor.rangeFromMouseDown;
  if (!pressed) return;
  editor.rangeFromMouseDown = null;
  const range = getRange();
  const edges = [Range.START_TO_START, Range.END_TO_END];
  if (edges.some((edge) => range?.compareBoundaryPoints(edge, pressed) !== 0)) {
    editor.moveCaretTo(event.clientX, event.clientY);
  }
  editor.later(() => openContextMenu(editor, event));
}

export function handleClick(editor: Editor, event: MouseEvent): void {
  const target = elementOf(event);
  const block = getParentBlock(target);
  if (!target || !block) return;

  const box = findParentBox(target);
  if (box) {
    if (isFormField(target)) return;
    handleBoxClicked(editor, editor.getBoxData(getBoxId(box)), block, event, box);
    event.preventDefault();
    return;
  }

  const link = target.closest("a");
  if (link && !link.classList.contains(EDITOR_CLASS.TOC_LINK)) {
    if (editor.callbacks.onClickLink?.(editor, event, link)) return;
    const address = link.getAttribute("href") ?? "#";
    if (!address.startsWith("#")) {
      event.preventDefault();
      openAddress(address);
    }
  }

  if (isEntireSelected(block)) cancelEntireSelected(block);
  const press = editor.lastEvent instanceof MouseEvent ? editor.lastEvent : event;
  if (isClick(press, event)) handleBlockClicked(block, event);
}

export function handleWheel(editor: Editor, event: WheelEvent): void {
  editor.lastPosition = pointOf(event);
  editor.mouseWheeled = true;
}

export function handleContextMenu(editor: Editor, event: MouseEvent): void {
  if (!editor.isInEditor(event.target)) return;
  // There the menu opens on the release of the right button. Ctrl+click and the menu key have none.
  if (editor.rangeFromMouseDown) cancelEvent(event);
  else openContextMenu(editor, event);
}

function openContextMenu(editor: Editor, event: MouseEvent): void {
  if (editor.contextMenu.handleContextMenu(event, editor)) editor.contextMenuSelection = takeOwnSelection(editor);
}

/** Hears every press on the page. One on the scrollbar beside the text scrolls as the wheel does. */
export function handleScrollbar(editor: Editor, { target, offsetX }: MouseEvent): void {
  if (target instanceof Element && offsetX >= target.clientWidth && target.contains(editor.rootElement))
    editor.mouseWheeled = true;
}

/** The browser would move the markup, not the blocks. */
export function handleDragStart(_editor: Editor, event: DragEvent): void {
  event.preventDefault();
}

export function handleDragEnter(_editor: Editor, event: DragEvent): void {
  if (getParentBlock(elementOf(event))) event.preventDefault();
}

export function handleDrop(editor: Editor, event: DragEvent): void {
  event.preventDefault();
  editor.moveCaretTo(event.clientX, event.clientY);
  editor.fixSelection({ autoScroll: true });
  const files = acceptFiles(editor, event.dataTransfer?.files ?? []);
  if (files.length === 0) return;
  const pointed = getParentBlock(elementOf(event));
  const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
  // Beside the text the caret has stayed where it was.
  const isOnText = pointed && pointed === startBlock && isTextTypeBlock(pointed);
  const { block, offset } = isOnText ? { block: pointed, offset: startOffset } : findPlaceBesideText(editor, event);
  try {
    insertFilesAt(editor, block, offset, files);
  } catch (error) {
    reportToHost(editor, error);
  }
}

/** Without it the browser lets files drop only on editable text. */
export function handleDragOver(editor: Editor, event: DragEvent): void {
  if (!editor.isReadOnly() && event.dataTransfer?.types.includes("Files")) event.preventDefault();
}
