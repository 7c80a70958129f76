import { cancelEntireSelected, isEntireSelected } from "../../blocks/blockElement.ts";
import { handleBlockFocusChanged } from "../../blocks/blockEvents.ts";
import { getParentComplexBlock, isComplexBlock } from "../../blocks/blockKinds.ts";
import { followSelection } from "../../blocks/box/BoxAutoSuggest.ts";
import { fixSelection } from "../../blocks/container/fixSelection.ts";
import { collapseToEnd, isCollapsed, isEqualSelectionDetail } from "../../blocks/selection/readSelection.ts";
import type { SelectionDetail } from "../../blocks/selection/SelectionDetail.ts";
import { SelectionDetailType } from "../../interface/enums.ts";
import { isSafari } from "../../utils/browser.ts";
import type { Editor } from "../Editor.ts";
import { isStillSelected } from "../ownSelection.ts";
import { finishDroppedComposition } from "./composition.ts";

/** A later change was not the user's, and must not pull the view to the caret. */
const AUTO_SCROLL_MS = 300;

/** Runs after every typed key, in every editor of the page: nothing here may walk the note. */
export function handleSelectionChanged(editor: Editor): void {
  if (editor.rangeFromMouseDown) {
    if (!isCollapsed()) collapseToEnd();
    return;
  }
  // Safari tells only the new field that a composition has ended. One over selected text would take the focus back.
  const hasLeft = isSafari() && !editor.isInEditor(document.getSelection()?.focusNode);
  if (hasLeft && editor.compositionLockData?.reason !== "sogou") finishDroppedComposition(editor);
  if (!editor.loaded || editor.isUpdatingSelection() || editor.isLockedForComposition()) return;
  if (!isStillSelected(editor.contextMenuSelection)) {
    editor.contextMenuSelection = null;
    editor.contextMenu.hide(true);
  }

  const focusNode = document.getSelection()?.focusNode;
  if (!editor.isInEditor(focusNode)) {
    if (!editor.getAgentSelector().isSelected()) editor.textToolbar.hide(true);
    if (!focusNode || !editor.autoSuggest.isInPopper(focusNode)) editor.autoSuggest.hide();
    return;
  }

  const detail = editor.getSelectionDetail();
  const { mouseDown, lastEvent, lastPosition, lastSelectionDetail } = editor;
  if (!lastSelectionDetail || !isEqualSelectionDetail(detail, lastSelectionDetail)) editor.clearWaitingCommand();
  fixSelection(editor, {
    autoScroll: Date.now() - editor.lastEventDateTime < AUTO_SCROLL_MS,
    mouseDown,
    lastEvent,
    lastPosition,
  });
  editor.undoState.rememberCaretPos();
  editor.lastSelectionDetail = detail;
  editor.broadcastCaretPos();

  followSelection(editor);
  updateEntireSelection(editor, detail);
  editor.blockMenuButton?.handleSelectionChanged(detail);
  editor.commentsContainer?.handleSelectionChanged();
  editor.updateCommandStatus();
  moveFocus(editor, detail.startBlock ?? null);
  const inText = detail.type === SelectionDetailType.ONE_TEXT_BLOCK || editor.textToolbar.isVisibleForTextBlock();
  if (detail.collapsed && inText) editor.textToolbar.hide(true);
  editor.callbacks.onSelectionChanged?.(editor, detail, mouseDown);
  editor.scrollToBottomView();
}

function updateEntireSelection(editor: Editor, detail: SelectionDetail): void {
  const block = editor.entireSelectedBlock;
  if (!block) return;
  const holdsSelection = block === detail.startBlock || block === detail.startComplexBlock;
  if (isStillSelected(editor.entireBlockSelection) && holdsSelection && isEntireSelected(block)) return;
  cancelEntireSelected(block);
  editor.entireSelectedBlock = editor.entireBlockSelection = null;
}

function moveFocus(editor: Editor, block: HTMLElement | null): void {
  const previous = editor.focusedBlock;
  if (block === previous) return;
  editor.focusedBlock = block;
  if (previous && editor.isInEditor(previous)) reportFocus(editor, previous, false);
  if (block) reportFocus(editor, block, true);
}

function reportFocus(editor: Editor, block: HTMLElement, focused: boolean): void {
  handleBlockFocusChanged(editor, block, focused);
  const owner = isComplexBlock(block) ? null : getParentComplexBlock(block);
  if (owner) handleBlockFocusChanged(editor, owner, focused);
}
