/** Reads the page's selection in terms of blocks. Nothing is kept: every call looks afresh. */
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { findEditor } from "../../editor/registry.ts";
import { SelectionDetailType } from "../../interface/enums.ts";
import { isContainer, isEntireSelected } from "../blockElement.ts";
import { getParentComplexBlock, isComplexBlock, isTextTypeBlock, nodeInBlockTools } from "../blockKinds.ts";
import { getCaretPos } from "../blockText.ts";
import { isBoxInput } from "../box/boxElement.ts";
import { getParentBlock } from "../container/navigation.ts";
import type { SelectionDetail, SelectionDirection } from "./SelectionDetail.ts";

/**
 * The assertion covers a missing selection object only. The object may still hold no range, which
 * is what isSelected tells.
 */
export function getSelection(): Selection {
  const selection = document.getSelection();
  assert(selection, "the page has no selection");
  return selection;
}

/**
 * getRangeAt throws when there is no range, hence the check first.
 */
export function getRange(): Range | null {
  return isSelected() ? getSelection().getRangeAt(0) : null;
}

export function isSelected(): boolean {
  return getSelection().rangeCount > 0;
}

/**
 * No selection at all counts as collapsed.
 */
export function isCollapsed(): boolean {
  return getRange()?.collapsed ?? true;
}

/**
 * The browser throws when asked to collapse a selection without a range.
 */
export function collapseToEnd(): void {
  if (isSelected()) getSelection().collapseToEnd();
}

/**
 * Gives 0 for a caret or no selection. A range runs in document order whichever way it was
 * dragged, so a focus at its start means backwards, -1.
 */
export function getSelectionDirect(selection: Selection | null): SelectionDirection {
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!selection || !range || range.collapsed) return 0;
  return selection.focusNode === range.startContainer && selection.focusOffset === range.startOffset ? -1 : 1;
}

export function getSelectionDetail(editor: Editor): SelectionDetail {
  const selection = getSelection();
  const direction = getSelectionDirect(selection);
  const range = getRange();
  if (
    !range ||
    !editor.rootContainer().contains(range.startContainer) ||
    nodeInBlockTools(range.startContainer) ||
    nodeInBlockTools(range.endContainer) ||
    isParkedInCells(editor)
  ) {
    // An invalid detail carries no blocks or offsets. The new Range only fills the field and says
    // nothing about the page.
    return { type: SelectionDetailType.INVALID, selection, range: new Range(), collapsed: false, direction };
  }
  return { ...getRangeDetail(range, direction), selection };
}

/** Selected cells keep a caret in the page that means nothing. That of a table selected whole stands for the table. */
function isParkedInCells(editor: Editor): boolean {
  const table = editor.getAgentSelector().getSelectedBlock();
  // A caret is parked when a table is selected but not as a whole, that is, when only some of its
  // cells are.
  return table !== null && !isEntireSelected(table);
}

export function getRangeDetail(range: Range, direction: SelectionDirection): SelectionDetail {
  const { startContainer, endContainer, collapsed } = range;
  const focusedOnInput = isBoxInput(startContainer, range.startOffset) || isBoxInput(endContainer, range.endOffset);
  // The flag is present only for a caret. An extended range leaves it out here, even if one of its
  // ends is in an input.
  const common = { range, direction, ...(collapsed && { focusedOnInput }) };
  const editor = findEditor(startContainer);
  // A drag from a comment into the note begins in another editor.
  if (!editor || findEditor(endContainer) !== editor) {
    // Only this invalid result sets noSel; the one below, for an end outside any block, does not.
    return { ...common, type: SelectionDetailType.INVALID, collapsed, focusedOnInput, noSel: true };
  }
  const startBlock = findBoundaryBlock(startContainer);
  const endBlock = findBoundaryBlock(endContainer);
  if (!startBlock || !endBlock) return { ...common, type: SelectionDetailType.INVALID, collapsed: false };

  const startComplexBlock = findComplexBlock(startBlock);
  // A caret in an inner block of a complex block that is selected whole is reported as the complex
  // block itself, from 0 to 1. A caret whose own block is the complex one takes the general path
  // below.
  if (collapsed && startComplexBlock && startComplexBlock !== startBlock && isEntireSelected(startComplexBlock)) {
    return {
      ...common,
      type: SelectionDetailType.ONE_FULL_COMPLEX_BLOCK,
      collapsed,
      startBlock: startComplexBlock,
      endBlock: startComplexBlock,
      startOffset: 0,
      endOffset: 1,
      startComplexBlock,
      endComplexBlock: startComplexBlock,
    };
  }
  // A boundary on the block's own element has no place in the text, so the start becomes 0 and the
  // end -1. Other boundaries are counted by getCaretPos. The complex block of the end is looked up
  // only if the end is in another block.
  return {
    ...common,
    type: startBlock === endBlock ? getTypeOfBlock(startBlock) : SelectionDetailType.MULTI_BLOCKS,
    collapsed,
    startBlock,
    endBlock,
    startOffset: startContainer === startBlock ? 0 : getCaretPos(startBlock, startContainer, range.startOffset),
    endOffset: endContainer === endBlock ? -1 : getCaretPos(endBlock, endContainer, range.endOffset),
    startComplexBlock,
    endComplexBlock: startBlock === endBlock ? startComplexBlock : findComplexBlock(endBlock),
  };
}

/** The end may also stand on the block's own element, in front of its content. */
export function endsAtBlockStart({ endOffset, range }: SelectionDetail): boolean {
  // In the second case -1 alone would read as the end of the block; the range's own offset of 0
  // shows that the boundary is before the first child.
  return endOffset === 0 || (endOffset === -1 && range.endOffset === 0);
}

/** Compares blocks and offsets only. */
export function isEqualSelectionDetail(a: SelectionDetail, b: SelectionDetail): boolean {
  // Blocks are matched by id, not by element. Two details without blocks or offsets are equal.
  return (
    a.startBlock?.id === b.startBlock?.id &&
    a.endBlock?.id === b.endBlock?.id &&
    a.startOffset === b.startOffset &&
    a.endOffset === b.endOffset
  );
}

/** The block itself when it is complex, else the complex block that holds it. */
export function findComplexBlock(block: HTMLElement): HTMLElement | undefined {
  return isComplexBlock(block) ? block : (getParentComplexBlock(block) ?? undefined);
}

/**
 * A boundary on a container element lies between blocks, so it belongs to none and makes the
 * detail invalid.
 */
function findBoundaryBlock(node: Node): HTMLElement | null {
  return node instanceof HTMLElement && isContainer(node) ? null : getParentBlock(node);
}

/**
 * Whatever is neither text nor complex counts as an embed, so a new kind of block would end up
 * there.
 */
function getTypeOfBlock(block: HTMLElement): SelectionDetailType {
  if (isTextTypeBlock(block)) return SelectionDetailType.ONE_TEXT_BLOCK;
  return isComplexBlock(block) ? SelectionDetailType.ONE_FULL_COMPLEX_BLOCK : SelectionDetailType.ONE_EMBED_BLOCK;
}
