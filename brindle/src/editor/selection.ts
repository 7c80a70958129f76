import { assert } from "../../../commons/index.ts";
import { cancelEntireSelected, getBlockId } from "../blocks/blockElement.ts";
import { getTextElement, isComplexBlock, isEmbedBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getCaretPos } from "../blocks/blockText.ts";
import { setCaretPos as selectCaretPos } from "../blocks/container/caretPos.ts";
import { fixSelection as requestRepair } from "../blocks/container/fixSelection.ts";
import {
  getContainerId,
  getFirstBlock,
  getLastBlock,
  getParentBlock,
  getParentContainer,
} from "../blocks/container/navigation.ts";
import { selectBlock as selectInBlock, selectBlocks } from "../blocks/selection/selectBlocks.ts";
import { transformBlockOffset } from "../blocks/selection/selectedBlocks.ts";
import { hasBlocks } from "../blocks/selection/SelectionDetail.ts";
import type { CaretPos } from "../interface/CaretPos.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { toError } from "../interface/errors.ts";
import type { BlockData } from "../text/BlockData.ts";
import { caretPositionFromPoint } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";
import { takeOwnSelection } from "./ownSelection.ts";
import { type CommandTarget, findEditor, registerCurrentCommandTarget } from "./registry.ts";
import type { SelectionState } from "./SelectionState.ts";

export function isInEditor(editor: Editor, node: EventTarget | null | undefined): boolean {
  if (!(node instanceof Node) || !editor.isValid()) return false;
  return node === editor.editorElement || editor.rootContainer().contains(node);
}

export function hasFocus(editor: Editor): boolean {
  return isInEditor(editor, editor.getSelectionDetail().startBlock);
}

/**
 * Shows the caret, too. A selection that is in the editor stays. Otherwise the caret goes to the start for 0, to the end
 * for other numbers.
 */
export function focus(editor: Editor, where = 0): void {
  const root = editor.rootContainer();
  if (!hasFocus(editor) && !editor.getAgentSelector().isSelected() && editor.loaded) {
    if (where === 0) selectBlock(getFirstBlock(root), 0);
    else selectBlock(getLastBlock(root), -1);
  }
  root.focus({ preventScroll: false });
}

export function selectBlock(block: HTMLElement, offset: number, endOffset = offset): void {
  const editor = findEditor(block);
  // Selected cells would not notice a caret that stays in the first of them.
  if (editor && !editor.entireSelectedBlock) editor.getAgentSelector().clearSelection();
  try {
    selectInBlock(block, offset, endOffset);
  } catch (error) {
    console.warn(`failed to select block: ${toError(error).message}`);
  }
}

export function setCaretPos(editor: Editor, caretPos: CaretPos): void {
  if (caretPos.blockId && caretPos.containerId) selectCaretPos(editor, caretPos);
}

export function fixSelection(editor: Editor, { autoScroll = false }: { autoScroll?: boolean } = {}): void {
  requestRepair(editor, {
    autoScroll,
    mouseDown: false,
    lastEvent: editor.lastEvent,
    lastPosition: editor.lastPosition,
  });
}

/** To a point of the window. */
export function moveCaretTo(editor: Editor, x: number, y: number): void {
  const block = getParentBlock(document.elementFromPoint(x, y));
  if (!block || !isInEditor(editor, block) || isComplexBlock(block)) return;
  if (isEmbedBlock(block)) {
    selectBlock(block, 0, 1);
    return;
  }
  const { node, offset = 0 } = caretPositionFromPoint(x, y);
  if (node && isTextTypeBlock(block) && getTextElement(block).contains(node)) {
    selectBlock(block, getCaretPos(block, node, offset));
  }
}

export function selectEntireBlock(editor: Editor, block: HTMLElement): void {
  // At most one block carries the mark, so that nobody has to search the note for it.
  if (editor.entireSelectedBlock) cancelEntireSelected(editor.entireSelectedBlock);
  editor.entireSelectedBlock = block;
  block.classList.add(EDITOR_CLASS.ENTIRE_SELECTED);
  if (!editor.getAgentSelector().selectBlock(block)) selectBlock(block, 0);
  editor.entireBlockSelection = takeOwnSelection(editor);
}

export function beginUpdateSelection(editor: Editor): void {
  editor.updateSelectionCounter++;
}

export function endUpdateSelection(editor: Editor): void {
  assert(editor.updateSelectionCounter > 0, "no selection update has begun");
  editor.updateSelectionCounter--;
}

/** For when the focus leaves. The page has one selection only, which may have left before: then the last one counts. */
export function saveLeftSelection(editor: Editor): void {
  const { lastSelectionDetail: last } = editor;
  if (hasBlocks(editor.getSelectionDetail())) saveSelectionState(editor);
  else if (last && hasBlocks(last) && isInEditor(editor, last.startBlock) && isInEditor(editor, last.endBlock))
    rememberSelection(editor, [last.startBlock, last.startOffset], [last.endBlock, last.endOffset]);
}

/** Without a selection in the editor, answers the snapshot taken last. */
export function saveSelectionState(editor: Editor): SelectionState {
  const detail = editor.getSelectionDetail();
  if (hasBlocks(detail))
    rememberSelection(editor, [detail.startBlock, detail.startOffset], [detail.endBlock, detail.endOffset]);
  return editor.lastSelectionState ?? { startCaret: null, endCaret: null, startOldData: null, endOldData: null };
}

type BlockPlace = [block: HTMLElement, offset: number];

export function rememberSelection(editor: Editor, start: BlockPlace, end: BlockPlace): void {
  editor.lastSelectionState = {
    startCaret: toCaretPos(...start),
    endCaret: toCaretPos(...end),
    startOldData: editor.getBlockData(start[0]),
    endOldData: editor.getBlockData(end[0]),
  };
}

export function restoreSelectionState(editor: Editor, state: SelectionState): boolean {
  try {
    const found = findSelection(editor, state);
    if (found) selectBlocks(...found.start, ...found.end);
    return found !== null;
  } catch (error) {
    console.error(`failed to restore selection: ${String(error)}`);
    return false;
  }
}

/** Where a saved selection lies by now; null when a block of it is gone. */
export function findSelection(editor: Editor, state: SelectionState): { start: BlockPlace; end: BlockPlace } | null {
  const start = findAgain(editor, state.startCaret, state.startOldData);
  const end = findAgain(editor, state.endCaret, state.endOldData);
  return start && end && { start: [start.block, start.offset], end: [end.block, end.offset] };
}

export function saveCommandTarget(editor: Editor, target: HTMLElement, srcPopover: CommandTarget["srcPopover"]): void {
  assert(isInEditor(editor, target), "the command target is not in this editor");
  registerCurrentCommandTarget({ target, selectionState: saveSelectionState(editor), srcPopover });
}

function toCaretPos(block: HTMLElement, offset: number): CaretPos {
  return { containerId: getContainerId(getParentContainer(block)), blockId: getBlockId(block), offset };
}

/** Where a saved caret lies by now; null when its block is gone. */
export function findAgain(editor: Editor, caret: CaretPos | null, oldData: BlockData | null) {
  const block = caret && editor.getContainerById(caret.containerId) && editor.getBlockById(caret.blockId);
  if (!block) return null;
  const moved =
    oldData?.text && isTextTypeBlock(block) ? transformBlockOffset(block, oldData.text, [caret.offset]) : [];
  return { block, offset: moved[0] ?? caret.offset };
}
