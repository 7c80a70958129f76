import { assert, genId } from "../../../commons/index.ts";
import { isEmptyTextBlock } from "../blocks/blockData.ts";
import { handleBlockInserted } from "../blocks/blockEvents.ts";
import { accept } from "../blocks/blockHooks.ts";
import { isComplexBlock, isComplexBlockType, isEmbedBlock, isList, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { autoScroll } from "../blocks/container/autoScroll.ts";
import {
  getBlockByIndex,
  getBlockCount,
  getBlockIndex,
  getNextBlock,
  getParentBlock,
  getParentContainer,
  insertBlockElements,
  isMainContainer,
} from "../blocks/container/navigation.ts";
import { createBlockFromStored } from "../blocks/createBlock.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import { AccessDeniedError, InvalidParamError } from "../interface/errors.ts";
import { type BlockData, blockDataToDocBlock } from "../text/BlockData.ts";
import type { Editor } from "./Editor.ts";
import { submitInsertBlocksAction } from "./submit.ts";

const AT_CARET = -2;
const AT_END = -1;

/** Where a new block goes, and what has to make room for it. */
interface Placement {
  container: HTMLElement;
  index: number;
  /** An empty block whose place the new one takes. */
  replaces?: HTMLElement;
  /** The text that is cut in two around the new block. */
  splits?: { block: HTMLElement; offset: number };
}

/** `index` is a position in the container, -1 for its end or -2 for the caret. Without data the type's template is used. */
export function insertBlock(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  type: string,
  data: BlockData | null,
  options: InsertBlockOptions = {},
): HTMLElement {
  const isDirect = container && data && !options.breakText && (index > 0 || (index === 0 && options.fromUndo));
  const placement = isDirect ? { container, index } : findPlacement(editor, container, index, type, options);
  assert(placement.index <= getBlockCount(placement.container), `no position ${placement.index} in the container`);
  const insert = () => {
    const blockData = data ?? editor.createBlockData(type);
    const fitted = options.autoCorrectList && !isDirect ? fitToList(editor, placement, blockData) : blockData;
    return insertAt(editor, placement, fitted, options);
  };
  if (options.fromUndo) return insert();

  if (editor.isReadOnly() || !editor.canInsertBlockAt(placement.container, placement.index)) {
    throw new AccessDeniedError();
  }
  return editor.inUndoGroup(() => {
    const block = insert();
    if (options.focusToBlock) editor.selectBlock(block, isComplexBlock(block) ? 0 : -1);
    const appended = fixTextBlockAtContainerEnd(editor, block);
    if (options.breakText) putCaretAfter(editor, block);
    else if (isDirect && appended && isEmbedBlock(block)) editor.selectBlock(appended, 0);
    if (!isDirect) editor.fixSelection({ autoScroll: true });
    else if (options.focusToBlock) autoScroll(editor);
    return block;
  });
}

function insertAt(editor: Editor, placement: Placement, data: BlockData, options: InsertBlockOptions): HTMLElement {
  const { container, index, replaces, splits } = placement;
  if (splits) editor.splitTextBlock(splits.block, splits.offset, { keepFormat: true });
  const block = createBlockFromStored(editor, blockDataToDocBlock(data));
  insertBlockElements(container, index, [block]);
  editor.submitInsertBlockAction(container, block, index, data, options.fromUndo);
  handleBlockInserted(block, options);
  if (replaces) editor.deleteBlock(replaces, { fromUndo: options.fromUndo, localAction: true });
  return block;
}

function findPlacement(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  type: string,
  options: InsertBlockOptions,
): Placement {
  const placement = locate(editor, container, index, options);
  if (isMainContainer(placement.container)) return placement;
  const owner = getParentBlock(placement.container);
  assert(owner, "the container belongs to no block");
  // Complex blocks never nest.
  if (isComplexBlockType(type)) return { container: getParentContainer(owner), index: getBlockIndex(owner) + 1 };
  if (!accept(owner, type)) throw new InvalidParamError();
  return placement;
}

function locate(editor: Editor, given: HTMLElement | null, index: number, options: InsertBlockOptions): Placement {
  const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
  if (index === AT_CARET && startBlock) return locateAtCaret(editor, startBlock, startOffset, options);
  if (index === AT_CARET || index === AT_END) {
    const container = given ?? (startBlock ? getParentContainer(startBlock) : editor.rootContainer());
    return { container, index: getBlockCount(container) };
  }

  assert(given, "a position needs a container");
  if (index >= getBlockCount(given)) return { container: given, index };
  const reference = getBlockByIndex(given, index);
  if (options.breakText && reference === startBlock && isTextTypeBlock(reference) && startOffset !== 0) {
    return { container: given, index: index + 1, splits: splitAt(reference, startOffset) };
  }
  return { container: given, index: editor.isTitleBlock(reference) ? 1 : index };
}

function locateAtCaret(editor: Editor, block: HTMLElement, offset: number, options: InsertBlockOptions): Placement {
  const container = getParentContainer(block);
  const index = getBlockIndex(block);
  const after = { container, index: index + 1 };
  if (!isTextTypeBlock(block)) return after;
  if (isEmptyTextBlock(block)) {
    const stays = editor.isTitleBlock(block) || editor.isChildEditor() || !editor.isBlockWritable(block);
    return stays ? after : { container, index, replaces: block };
  }
  if (offset === 0) return editor.isTitleBlock(block) ? after : { container, index };
  return options.breakText && editor.isBlockWritable(block) ? { ...after, splits: splitAt(block, offset) } : after;
}

function splitAt(block: HTMLElement, offset: number): Placement["splits"] {
  return offset > 0 && offset < getBlockTextLength(block) ? { block, offset } : undefined;
}

/** A new list item joins the list above it, or starts a list one level below when it is indented further. */
function fitToList(editor: Editor, { container, index }: Placement, data: BlockData): BlockData {
  if (data.type !== BLOCK_TYPE.LIST || index === 0) return data;
  const previousBlock = getBlockByIndex(container, index - 1);
  if (!isList(previousBlock)) return data;
  const previous = editor.getBlockData(previousBlock);
  const nextBlock = getNextBlock(previousBlock);
  const nextPadding = nextBlock && editor.getBlockData(nextBlock).padding;
  const wantedLevel = data.padding || (nextPadding ? nextPadding + 1 : Number(data.level ?? 1));
  const level = Number(previous.level ?? 1);
  const list = wantedLevel <= level ? { level, groupId: previous.groupId } : { level: level + 1, groupId: genId() };
  return { ...data, ...list, ordered: previous.ordered };
}

function putCaretAfter(editor: Editor, block: HTMLElement): void {
  const next = getNextBlock(block);
  if (next) editor.selectBlock(next, 0);
  else editor.insertTextBlock(getParentContainer(block), AT_END, "");
}

/** Sees to it that there is a line to type in below everything else. Answers the block that it added. */
export function fixTextBlockAtContainerEnd(editor: Editor, block: HTMLElement): HTMLElement | null {
  const container = getParentContainer(block);
  if (isTextTypeBlock(getBlockByIndex(container, AT_END))) return null;
  return insertBlock(editor, container, AT_END, BLOCK_TYPE.TEXT, null, { localAction: true });
}

/** The caller checks the permission and opens the undo group. */
export function batchInsertBlocks(
  editor: Editor,
  container: HTMLElement,
  index: number,
  blocks: BlockData[],
): HTMLElement[] {
  if (blocks.length === 0) return [];
  const elements = blocks.map((data) => createBlockFromStored(editor, blockDataToDocBlock(data)));
  submitInsertBlocksAction(editor, container, index, blocks);
  insertBlockElements(container, index, elements);
  for (const block of elements) handleBlockInserted(block, { fromUndo: false, localAction: true, focusToBlock: false });
  return elements;
}
