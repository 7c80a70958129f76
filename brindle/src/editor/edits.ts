import { assert, createTextBlockData, type DocBlock, genId } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { handleBlockDeleted, handleBlockInserted } from "../blocks/blockEvents.ts";
import { deleteNotAllowed, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockMarker } from "../blocks/blockMarker.ts";
import { carryComments } from "../blocks/carriedComments.ts";
import { createContainer } from "../blocks/container/Container.ts";
import {
  getAllBlocks,
  getBlockIndex,
  getParentContainer,
  insertBlockElements,
  removeBlockElement,
} from "../blocks/container/navigation.ts";
import { loadBlocks } from "../blocks/container/pageEdits.ts";
import { createBlockFromStored } from "../blocks/createBlock.ts";
import { splitTextBlock as splitText } from "../blocks/text-element/splitTextBlock.ts";
import {
  noteStoredData,
  updateBlockData as showBlockData,
  updateBlockText as showBlockText,
} from "../blocks/updateBlock.ts";
import type { ReplaceBlockOptions, UpdateBlockDataOptions, UpdateBlockTextOptions } from "../interface/editOptions.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import { type BlockData, blockDataToDocBlock, docData2BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { Editor } from "./Editor.ts";
import { getStoredBlock } from "./storedBlocks.ts";
import { assertInStep } from "./submit.ts";

/** Builds the block anew from data with the same id. Answers the old block when its embed may not be deleted. */
export function replaceBlock(
  editor: Editor,
  block: HTMLElement,
  data: BlockData,
  { fromUndo = false, focusToBlock = false }: ReplaceBlockOptions = {},
): HTMLElement {
  if (deleteNotAllowed(block)) return block;
  assert(data.id === getBlockId(block), "a replaced block keeps its id");
  const replace = () => {
    const container = getParentContainer(block);
    const index = getBlockIndex(block);
    handleBlockDeleted(container, block, index, { fromUndo, localAction: true });
    const replacement = createBlockFromStored(editor, blockDataToDocBlock(data));
    removeBlockElement(block);
    insertBlockElements(container, index, [replacement]);
    editor.submitReplaceBlockAction(container, index, data, fromUndo);
    handleBlockInserted(replacement, { fromUndo, localAction: true, focusToBlock });
    // Not at once: a command may replace thousands of blocks in a row.
    editor.scheduleTocUpdate();
    return replacement;
  };
  return fromUndo ? replace() : editor.inUndoGroup(replace);
}

export function replaceContainerData(editor: Editor, container: HTMLElement, blocks: DocBlock[]): void {
  assert(blocks.length > 0, "a container needs at least one block");
  const old = getAllBlocks(container);
  const title = old.find(editor.isTitleBlock);
  editor.inUndoGroup(() => {
    for (const block of old.toReversed()) {
      if (block !== title) editor.deleteBlock(block, { localAction: true, noFixEmptyContainer: true });
    }
    // The title cannot go, so it takes the first text.
    if (title) editor.updateBlockText(title, new RichTextDocument(blocks[0]?.text), { updateBlock: true });
    blocks.forEach((block, index) => {
      if (index === 0 && title) return;
      editor.insertBlock(container, index, block.type, docData2BlockData(block), { localAction: true });
    });
  });
}

/** It works in a read-only editor that takes comments: comments are anchored in a block's data. */
export function updateBlockData(
  editor: Editor,
  block: HTMLElement,
  data: Partial<BlockData>,
  options: UpdateBlockDataOptions = {},
): void {
  if (!editor.isBlockWritable(block) && !editor.isCommentable()) throw new AccessDeniedError();
  const { id, type, ...fields } = {
    ...getBlockMarker(block),
    ...(options.partial && editor.getBlockData(block)),
    ...data,
  };
  assert(id && type, "block data needs an id and a type");
  const merged: BlockData = { id, type, ...fields };

  // The page may cut the same text into other runs. Stored as a field, that would overwrite what others type just now.
  const storedText = getStoredBlock(editor, block).text;
  if (storedText && merged.text && isTextTypeBlock(block)) {
    const stored = new RichTextDocument(storedText);
    if (stored.diff(merged.text).toOps().length === 0) merged.text = stored;
  }

  if (options.updateBlock) showBlockData(block, merged);
  else noteStoredData(block, merged);
  editor.submitUpdateBlockDataAction(
    getParentContainer(block),
    getBlockIndex(block),
    getBlockId(block),
    merged,
    options,
  );
  if (editor.textToolbar.isVisible()) editor.updateCommandStatus();
}

/** `text` is the whole new text. The caller checks the permission. */
export function updateBlockText(
  editor: Editor,
  block: HTMLElement,
  text: RichTextDocument,
  options: UpdateBlockTextOptions = {},
): void {
  if (!editor.doc?.data()) throw new Error("no doc data while updating block text");
  const record = getStoredBlock(editor, block);
  if (!options.updateLocalOnly) assertInStep(editor, record, getBlockId(block));
  const stored = new RichTextDocument(record.text ?? []);
  const typed = stored.diff(text, options.caretOffset, options.typedLength);
  const marked = options.fromUndo ? text : carryComments(editor, getBlockId(block), stored, text, typed);
  const change = marked === text ? typed : stored.diff(marked, options.caretOffset, options.typedLength);
  const unseen = options.updateBlock ? change : text.diff(marked);
  if (options.updateBlock || unseen.ops.length > 0) showBlockText(block, unseen);
  if (options.updateLocalOnly) return;
  editor.submitBlockTextChanges(block, stored, marked, change, options.fromUndo);
  if (editor.isTitleBlock(block)) editor.callbacks.onTitleChanged?.(editor, editor.docId(), text.toPlainText());
}

/** Answers the new block that holds the text from the offset on. */
export function splitTextBlock(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  options: { keepFormat: boolean },
): HTMLElement {
  return editor.inUndoGroup(() => splitText(block, offset, options));
}

export function createEmptyContainerBlockData(): DocBlock[] {
  return [createTextBlockData()];
}

/** On the page only. */
export function createChildContainer(
  editor: Editor,
  parent: HTMLElement,
  id: string,
  blocks: DocBlock[] = createEmptyContainerBlockData(),
): HTMLElement {
  const container = createContainer(editor, parent, false, id);
  loadBlocks(editor, container, blocks);
  return container;
}

export function createEmptyChildContainer(editor: Editor, parent: HTMLElement, id: string): HTMLElement {
  const blocks = createEmptyContainerBlockData();
  const container = createChildContainer(editor, parent, id, blocks);
  editor.submitInsertContainerAction(id, blocks);
  return container;
}

/** In the document only; the block that names the answered id among its children builds the element. */
export function createEmptyChildContainerData(editor: Editor, blocks?: DocBlock[], id?: string): string {
  assert(!blocks === !id, "give both the blocks and the id, or neither");
  const containerId = id ?? genId();
  editor.submitInsertContainerAction(containerId, blocks ?? createEmptyContainerBlockData());
  return containerId;
}
