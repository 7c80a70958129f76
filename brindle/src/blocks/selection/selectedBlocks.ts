/** Which blocks a selection covers. The work grows with the selection, never with the document. */
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { RichTextDocument } from "../../text/RichTextDocument.ts";
import { getBlockRichText } from "../blockElement.ts";
import { getParentComplexBlock, isComplexBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getCaretPos } from "../blockText.ts";
import {
  getAllBlocks,
  getAllBlocksInComplexBlock,
  getChildContainers,
  getNextBlock,
  inSameContainer,
} from "../container/navigation.ts";
import { findComplexBlock, getSelectionDetail } from "./readSelection.ts";
import {
  type ContainerSelection,
  hasBlocks,
  type SelectedBlockRange,
  type SelectionDetail,
} from "./SelectionDetail.ts";

/** Child containers without a selected block are left out. */
export function getSelectedBlocksInComplexBlock(complexBlock: HTMLElement, range: Range): ContainerSelection[] {
  const getSelectedPart = (block: HTMLElement): SelectedBlockRange => {
    // The edge stands in when the range's boundary is not in this block, or the block has no text.
    // A range from offset 2 in one cell to offset 3 in the third gives 2 to -1, 0 to -1 and 0 to
    // 3.
    const offsetOr = (edge: number, node: Node, offset: number) =>
      isTextTypeBlock(block) && block.contains(node) ? getCaretPos(block, node, offset) : edge;
    return {
      block,
      start: offsetOr(0, range.startContainer, range.startOffset),
      end: offsetOr(-1, range.endContainer, range.endOffset),
    };
  };
  return getChildContainers(complexBlock)
    .map((container) => ({
      container,
      selectedBlocks: getAllBlocks(container)
        .filter((block) => range.intersectsNode(block))
        .map(getSelectedPart),
    }))
    .filter(({ selectedBlocks }) => selectedBlocks.length > 0);
}

/** The selected blocks, a complex block being replaced by what is selected in it. */
export function getSelectedBlocksInDeep(editor: Editor): SelectedBlockRange[] {
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail)) return [];
  const { startBlock, endBlock, startOffset, endOffset, range } = detail;
  // A single block is returned as it is, even a complex one, which is not replaced by its content
  // here.
  if (startBlock === endBlock) return [{ block: startBlock, start: startOffset, end: endOffset }];
  // Only the first and last text blocks are cut by the selection's offsets; the blocks between
  // them count in full.
  return getSelectedRootBlocks(detail).flatMap((block) => {
    if (isComplexBlock(block)) {
      return getSelectedBlocksInComplexBlock(block, range).flatMap(({ selectedBlocks }) => selectedBlocks);
    }
    if (!isTextTypeBlock(block)) return { block, start: 0, end: -1 };
    return { block, start: block === startBlock ? startOffset : 0, end: block === endBlock ? endOffset : -1 };
  });
}

/** A selection that crosses containers is told in blocks of the outer container. */
export function getSelectedBlocksInRoot(editor: Editor): SelectedBlockRange[] {
  const deep = getSelectedBlocksInDeep(editor);
  const [first] = deep;
  // Blocks that share one container need no translation, so a selection within one cell keeps its
  // inner blocks.
  if (!first || deep.every(({ block }) => inSameContainer(block, first.block))) return deep;
  const outer: SelectedBlockRange[] = [];
  for (const entry of deep) {
    const complexBlock = getParentComplexBlock(entry.block);
    // Blocks of one complex block follow each other, so a look at the last entry is enough to
    // avoid repeats. A paragraph, three cell blocks of one table and another paragraph become
    // three entries, with the table from 0 to 1.
    if (!complexBlock) outer.push(entry);
    else if (outer.at(-1)?.block !== complexBlock) outer.push({ block: complexBlock, start: 0, end: 1 });
  }
  return outer;
}

export function getSelectedTextBlocks(editor: Editor): SelectedBlockRange[] {
  return getSelectedBlocksInDeep(editor).filter(({ block }) => isTextTypeBlock(block));
}

/**
 * An end inside a complex block is raised to that block, because getBlocksFromTo walks along one
 * container and needs both ends in it. Two cells of one table give just the table.
 */
export function getSelectedRootBlocks(detail: SelectionDetail): HTMLElement[] {
  assert(hasBlocks(detail), "no selection");
  return getBlocksFromTo(detail.startComplexBlock ?? detail.startBlock, detail.endComplexBlock ?? detail.endBlock);
}

/**
 * For a caret in a cell, the plain call gives the complex block around it, while deep gives the
 * block in the cell.
 */
export function getSelectedBlocks(editor: Editor, options: { deep?: boolean } = {}): HTMLElement[] {
  if (options.deep) return getSelectedBlocksInDeep(editor).map(({ block }) => block);
  const detail = getSelectionDetail(editor);
  return hasBlocks(detail) ? getSelectedRootBlocks(detail) : [];
}

/** Both ends included. */
function getBlocksFromTo(first: HTMLElement, last: HTMLElement): HTMLElement[] {
  const blocks = [first];
  // The push runs after the step and before the test, so the last block is included. If both ends
  // are the same block, the loop does not run and the list holds it once.
  for (let block: HTMLElement | null = first; block !== last; blocks.push(block)) {
    block = getNextBlock(block);
    // Running out of blocks means that the order or the container of the ends is wrong; the
    // assertion stops the walk there.
    assert(block, "the last block does not follow the first in its container");
  }
  return blocks;
}

export function isSelectionWritable(editor: Editor, detail: SelectionDetail): boolean {
  // A missing block does not object, so optional ones can be passed to every without a filter.
  const isWritable = (block: HTMLElement | null | undefined) => !block || editor.isBlockWritable(block);
  if (hasBlocks(detail)) {
    // A caret in a box's input is writable even if the block around it is not.
    if (detail.collapsed && detail.focusedOnInput) return true;
    const outer = getSelectedRootBlocks(detail);
    // Any cell between the two ends may be locked. A caret in a cell must not pay for a look at the whole table.
    const isInOneText = detail.startBlock === detail.endBlock && !isComplexBlock(detail.startBlock);
    // When one complex block is both start and end, all its inner blocks count as touched,
    // whatever the range covers. Otherwise a locked cell matters only if the range meets it.
    const isTouched = (block: HTMLElement) =>
      detail.startBlock === detail.endBlock || detail.range.intersectsNode(block);
    // The shortcut skips only the inner blocks; the complex block around the caret is in outer and
    // is still checked.
    const inner = isInOneText ? [] : outer.filter(isComplexBlock).flatMap(getAllBlocksInComplexBlock);
    return (
      [detail.startBlock, detail.endBlock, ...outer].every(isWritable) &&
      inner.every((block) => isWritable(block) || !isTouched(block))
    );
  }
  // Without blocks in the page's selection the selected cells decide, and without those either
  // nothing is writable.
  const selector = editor.getAgentSelector();
  if (!selector.isSelected()) return false;
  const blocks = selector.getSelectedBlocks();
  // The table, the blocks of the selected cells and the complex block around the first of them
  // must all allow writing.
  return [selector.getSelectedBlock(), ...blocks, blocks[0] && findComplexBlock(blocks[0])].every(isWritable);
}

/** Where offsets of an earlier text of the block lie in its present one. */
export function transformBlockOffset(block: HTMLElement, earlier: RichTextDocument, offsets: number[]): number[] {
  return getBlockRichText(block).transformOffset(earlier, offsets);
}
