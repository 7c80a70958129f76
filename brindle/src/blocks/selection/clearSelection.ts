/** Removes what is selected. */
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { isEntireSelected } from "../blockElement.ts";
import { clearSelection as clearOwnSelection } from "../blockHooks.ts";
import { clearingCommentedText } from "../carriedComments.ts";
import { isBlockRemoved, isComplexBlock, isEmbedBlock, isList, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import {
  getAllBlocks,
  getBlockCount,
  getBlockIndex,
  getFirstBlock,
  getNextBlock,
  getParentContainer,
  getPreviousBlock,
  inSameContainer,
  isMainContainer,
} from "../container/navigation.ts";
import { keepingListsNumbered } from "../list/pageLists.ts";
import { deleteBlockText, mergeBlock, removeBlock, unfoldHeading } from "./blockTextEdits.ts";
import { selectBlock } from "./selectBlocks.ts";
import { getSelectedBlocksInComplexBlock, getSelectedRootBlocks } from "./selectedBlocks.ts";
import { type BlockSelection, hasBlocks, type SelectedBlockRange, type SelectionDetail } from "./SelectionDetail.ts";

interface ClearOptions {
  /** Join what is left of the first and the last block. Enter doesn't, and so leaves a break. */
  merge: boolean;
}

/**
 * The flags record which branch ran. With deleteNothing set, clearSelection leaves the caret
 * alone, whatever the focus fields hold.
 */
export interface ClearSelectionResult {
  deleteNothing?: boolean;
  deleteOneBlock?: boolean;
  deleteOneTextBlockText?: boolean;
  deleteMultiBlocks?: boolean;
  /** The first block of several was deleted whole. */
  deleteStart?: boolean;
  deleteEnd?: boolean;
  merged?: boolean;
  /** The block that takes the caret, or the two neighbours of what was deleted. */
  focusBlocks: (HTMLElement | null)[];
  focusOffset: number;
}

type Focus = Pick<ClearSelectionResult, "focusBlocks" | "focusOffset">;

const focusIn = (block: HTMLElement | null, focusOffset: number): Focus => ({ focusBlocks: [block], focusOffset });
/**
 * Must be called before the deletion, while the blocks still have neighbours. The offset -1 is
 * meant for the previous block; clearSelection enters the next one at 0.
 */
const focusAround = (first: HTMLElement, last: HTMLElement): Focus => ({
  focusBlocks: [getPreviousBlock(first), getNextBlock(last)],
  focusOffset: -1,
});

/** One undo step; the caret ends where the selection was. */
export function clearSelection(detail: SelectionDetail, options: ClearOptions): void {
  assert(hasBlocks(detail), "no selection");
  const editor = getEditor(detail.startBlock);
  // Read up front, since the start block may be gone by the time an emptied container needs a new
  // line.
  const container = getParentContainer(detail.startBlock);
  const clear = () => {
    const { deleteNothing, focusBlocks, focusOffset } = clearSelectionCore(editor, detail, options);
    if (deleteNothing) return;
    // A neighbour can vanish during the clearing, so removed blocks are dropped here. With both
    // neighbours left, merging prefers the end of the previous one and Enter prefers the start of
    // the next.
    const [block, next] = focusBlocks.map((found) => (found && !isBlockRemoved(found) ? found : null));
    if (next && !(block && options.merge)) selectBlock(next, 0);
    else if (block) selectBlock(block, focusOffset);
    else if (getBlockCount(container) > 0) selectBlock(getFirstBlock(container), 0);
    else editor.insertTextBlock(container, 0, "");
  };
  editor.inUndoGroup(() => clearingCommentedText(editor, detail, clear));
}

/** Opens no undo group and leaves the caret to the caller. */
export function clearSelectionCore(
  editor: Editor,
  detail: SelectionDetail,
  options: ClearOptions,
): ClearSelectionResult {
  assert(hasBlocks(detail), "no selection");
  const { startBlock, endBlock, startOffset, endOffset } = detail;
  if (detail.collapsed) {
    const nothing = { deleteNothing: true, ...focusIn(startBlock, startOffset) };
    // Reported as nothing deleted, so that the caret is not moved after the block has dealt with
    // its focused image itself.
    if (editor.getFocusedImage() && clearOwnSelection(startBlock)) return nothing;
    if (isEmbedBlock(startBlock) || isEntireSelected(startBlock)) return deleteOneBlock(startBlock);
    console.warn("can not clear an collapsed selection");
    return nothing;
  }
  const inText = isTextTypeBlock(startBlock);
  // A triple click selects up to the start of the next block. With no text selected, it is the break that is meant.
  const isLineTail =
    inText && endOffset === 0 && getNextBlock(startBlock) === endBlock && startOffset < getBlockTextLength(startBlock);
  // With start offset 3 in a text of 10 and the end at 0 of the next block, units 3 to 10 go and
  // the next block stays untouched. If the start is already at 10, this is skipped and the two
  // blocks are handled as a range.
  if (isLineTail || (inText && startBlock === endBlock)) {
    deleteBlockText(startBlock, startOffset, isLineTail ? -1 : endOffset);
    return { deleteOneTextBlockText: true, ...focusIn(startBlock, startOffset) };
  }
  if (startBlock === endBlock) return deleteOneBlock(startBlock);
  const clear = inSameContainer(startBlock, endBlock) ? clearInContainer : clearAcrossContainers;
  return { deleteMultiBlocks: true, ...clear(editor, detail, options) };
}

/** Empties a child container down to one empty block, which is returned. */
export function clearContainer(container: HTMLElement): HTMLElement {
  // Fails on an empty container, the main container or a leading complex block. Callers must use
  // the returned block, because a list or non-text block is replaced rather than emptied.
  const [first, ...others] = getAllBlocks(container);
  assert(first && !isMainContainer(container) && !isComplexBlock(first), "container cannot be cleared");
  removeBlocks(others);
  if (!isTextTypeBlock(first) || isList(first)) return getEditor(first).replaceBlockToText(first, "");
  deleteBlockText(first, 0, -1);
  return first;
}

function deleteOneBlock(block: HTMLElement): ClearSelectionResult {
  const focus = focusAround(block, block);
  removeBlock(block);
  return { deleteOneBlock: true, ...focus };
}

/**
 * Handles ends that are siblings. Everything that depends on positions (neighbours, index,
 * selected child blocks) is collected before the first edit, then text is trimmed, whole blocks
 * are removed and the remains are joined if asked.
 */
function clearInContainer(editor: Editor, detail: BlockSelection, { merge }: ClearOptions): ClearSelectionResult {
  const { startBlock: first, endBlock: last, startOffset, endOffset } = detail;
  const blocks = getSelectedRootBlocks({ ...detail, startComplexBlock: undefined, endComplexBlock: undefined });
  let deleteStart = startOffset === 0 && !editor.isTitleBlock(first);
  let deleteEnd = endOffset === -1 || endOffset === getBlockTextLength(last);
  // When both ends are covered, a text block among them stays as the empty line. For two fully
  // selected paragraphs, the first is emptied, the second is removed and the caret lands at 0 in
  // the first.
  if (deleteStart && deleteEnd) {
    if (isTextTypeBlock(first)) deleteStart = false;
    else if (isTextTypeBlock(last)) deleteEnd = false;
  }
  const around = focusAround(first, last);
  const [container, index] = [getParentContainer(first), getBlockIndex(first)];
  const contents = [
    deleteStart ? [] : getSelectedContents(first, detail),
    deleteEnd ? [] : getSelectedContents(last, detail),
  ];

  blocks.forEach(unfoldHeading);
  if (!deleteStart && isTextTypeBlock(first)) deleteBlockText(first, startOffset, -1);
  if (!deleteEnd && isTextTypeBlock(last)) deleteBlockText(last, 0, endOffset);
  for (const entries of contents.flat()) clearChildBlocks(entries, merge);
  // Reached when neither end is a text block, so no emptied line is left for Enter. The new line
  // is not in the list collected earlier and so survives the removal below.
  const gap = deleteStart && deleteEnd && !merge ? editor.insertTextBlock(container, index, "") : null;
  // An end that stays is cut off the list. Of four blocks with the first kept and the last
  // deleted, slice(1) removes the other three.
  removeBlocks(blocks.slice(deleteStart ? 0 : 1, deleteEnd ? undefined : -1));

  const flags = { deleteStart, deleteEnd };
  if (deleteStart && deleteEnd) return { ...flags, ...(gap ? focusIn(gap, 0) : around) };
  if (deleteStart) return { ...flags, ...focusIn(last, 0) };
  if (deleteEnd) return { ...flags, ...focusIn(first, startOffset) };
  if (!merge) return { ...flags, ...focusIn(last, 0) };
  // "abcd" selected from 2 up to offset 1 of "wxyz" leaves "ab" and "xyz", which become "abxyz"
  // with the caret at 2. If either end is not text, both stay and the caret goes to the end of the
  // first.
  const merged = isTextTypeBlock(first) && isTextTypeBlock(last) && mergeBlock(first, last);
  return { ...flags, merged, ...focusIn(first, merged ? startOffset : -1) };
}

/** No text is joined across containers, and a complex block that holds an end of the selection stays. */
function clearAcrossContainers(_editor: Editor, detail: BlockSelection, { merge }: ClearOptions): ClearSelectionResult {
  const { startBlock, endBlock, startOffset, endOffset, startComplexBlock, endComplexBlock } = detail;
  const blocks = getSelectedRootBlocks(detail);
  // Text blocks at the ends are trimmed but not removed, even when fully selected. Another kind of
  // block goes if the selection starts at its 0 or, at the other end, reaches past 0.
  const deleteStart = !startComplexBlock && !isTextTypeBlock(startBlock) && startOffset === 0;
  const deleteEnd = !endComplexBlock && !isTextTypeBlock(endBlock) && endOffset !== 0;
  const around = focusAround(startBlock, endBlock);
  // The set keeps a complex block that holds both ends, such as two cells of one table, from being
  // cleared twice.
  const contents = [...new Set([startComplexBlock, endComplexBlock])].flatMap((block) =>
    block ? getSelectedContents(block, detail) : [],
  );

  blocks.forEach(unfoldHeading);
  if (!startComplexBlock && isTextTypeBlock(startBlock)) deleteBlockText(startBlock, startOffset, -1);
  if (!endComplexBlock && isTextTypeBlock(endBlock)) deleteBlockText(endBlock, 0, endOffset);
  const kept = contents.map((entries) => clearChildBlocks(entries, merge));
  removeBlocks(blocks.slice(deleteStart ? 0 : 1, deleteEnd ? undefined : -1));

  const flags = { deleteStart, deleteEnd };
  const first = startComplexBlock ? kept[0] : startBlock;
  // The end block may have been removed inside its complex block; the block kept in the last
  // cleared container then stands in for it.
  const last = isBlockRemoved(endBlock) && endComplexBlock ? kept.at(-1) : endBlock;
  if (first && !isBlockRemoved(first) && (merge || deleteEnd)) {
    // Inside a child container, a merge may have put text behind the start offset. If "ab" was
    // joined with "xyz", the caret belongs at 2, not at the end. Outside, the tail was cut off, so
    // the end is the right spot.
    const joinedInside = startComplexBlock && startComplexBlock !== startBlock && first === startBlock;
    return { ...flags, ...focusIn(first, joinedInside && isTextTypeBlock(first) ? startOffset : -1) };
  }
  const [previous] = around.focusBlocks;
  if (merge && previous) return { ...flags, ...focusIn(previous, -1) };
  return { ...flags, ...(last && !isBlockRemoved(last) ? focusIn(last, 0) : around) };
}

/** The selected blocks of each child container. To be asked before the first edit, which moves the range. */
function getSelectedContents(block: HTMLElement, detail: BlockSelection): SelectedBlockRange[][] {
  if (!isComplexBlock(block)) return [];
  return getSelectedBlocksInComplexBlock(block, detail.range).map(({ selectedBlocks }) => selectedBlocks);
}

/** Clears the selected blocks of one child container, of which one stays or leaves an empty line. Returns the first. */
function clearChildBlocks(entries: SelectedBlockRange[], merge: boolean): HTMLElement | undefined {
  const [first, last] = [entries[0], entries.at(-1)];
  if (!first || !last) return undefined;
  // One entry can be both first and last; the set keeps its text from being deleted twice. Text
  // blocks strictly between the ends are not listed here and are removed whole.
  const texts = [...new Set([first, last])].filter(({ block }) => isTextTypeBlock(block));
  const staying = texts.length > 0 ? texts : [first];
  for (const { block, start, end } of texts) deleteBlockText(block, start, end);
  removeBlocks(entries.filter((entry) => !staying.includes(entry)).map(({ block }) => block));
  if (merge && texts.length === 2) mergeBlock(first.block, last.block);
  const [kept] = staying;
  // With no text block at either end, the first block was spared above so that the container does
  // not run empty. An embed among these is swapped for an empty line, and the new element is
  // returned.
  return kept && isEmbedBlock(kept.block) ? getEditor(kept.block).replaceBlockToText(kept.block, "") : kept?.block;
}

function removeBlocks(blocks: HTMLElement[]): void {
  // Unfolding comes first for the whole batch, since deleting a folded heading would take along
  // its hidden blocks, whether selected or not.
  blocks.forEach(unfoldHeading);
  keepingListsNumbered(() => {
    for (const block of blocks.toReversed()) removeBlock(block);
  });
}
