import { omit } from "es-toolkit";
import { genId } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { isHeadingBlock } from "../blocks/blockFields.ts";
import { deleteNotAllowed, isComplexBlock } from "../blocks/blockKinds.ts";
import { getBlockCount, getBlockIndex, getParentContainer, isMainContainer } from "../blocks/container/navigation.ts";
import { expandHeadingBlock, isCollapsed } from "../blocks/HeadingBlock.ts";
import { keepingListsNumbered, noteListChange } from "../blocks/list/pageLists.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

/** The first position that a block may take in the container. */
function firstFreeIndex(editor: Editor, container: HTMLElement): number {
  return editor.options.titleInEditor && isMainContainer(container) ? 1 : 0;
}

/** A copy would share its child containers with the original. That goes for a placeholder of a complex block too. */
function hasChildren(editor: Editor, block: HTMLElement): boolean {
  return isComplexBlock(block) || editor.getBlockData(block).children !== undefined;
}

function withNewBoxIds(text: RichTextDocument): RichTextDocument {
  const runs = text.toOps();
  for (const { attributes } of runs) {
    if (attributes?.box) attributes.id = genId();
  }
  return new RichTextDocument(runs);
}

/** Where the caret is in the block, or null when it is elsewhere. */
function caretOffsetIn(editor: Editor, block: HTMLElement): number | null {
  const { blockId, offset } = editor.getCaretPos();
  return blockId === getBlockId(block) ? offset : null;
}

export function cloneBlock(
  editor: Editor,
  block: HTMLElement,
  options: { type: "above" | "below"; focusToNewBlock?: boolean },
): boolean {
  const container = getParentContainer(block);
  const index = getBlockIndex(block);
  if (hasChildren(editor, block) || index < firstFreeIndex(editor, container)) return false;

  const source = editor.getBlockData(block);
  const fields = omit(source, ["lock", "markerData", "markerExpired", "markerWidth"]);
  const data: BlockData = { ...fields, id: genId(), type: source.type };
  if (source.text) data.text = withNewBoxIds(source.text);
  const offset = caretOffsetIn(editor, block);
  const copy = editor.inUndoGroup(() =>
    keepingListsNumbered(() => {
      noteListChange(block);
      return editor.insertBlock(container, options.type === "above" ? index : index + 1, data.type, data);
    }),
  );
  if (options.focusToNewBlock) editor.selectBlock(copy, offset ?? 0);
  return true;
}

/** The document knows no move: the block is inserted under a new id and deleted at its old place. */
export function moveBlock(editor: Editor, block: HTMLElement, options: { type: "up" | "down" }): boolean {
  const container = getParentContainer(block);
  const index = getBlockIndex(block);
  const target = options.type === "up" ? index - 1 : index + 2;
  if (Math.min(index, target) < firstFreeIndex(editor, container) || target > getBlockCount(container)) return false;
  // A block that cannot be deleted would end up there twice.
  if (hasChildren(editor, block) || deleteNotAllowed(block) || !editor.isBlockWritable(block)) return false;

  const offset = caretOffsetIn(editor, block);
  editor.inUndoGroup(() => {
    // Deleting a folded heading takes its section along.
    if (isHeadingBlock(block) && isCollapsed(block)) expandHeadingBlock(block);
    const data = { ...editor.getBlockData(block), id: genId() };
    keepingListsNumbered(() => {
      noteListChange(block);
      const copy = editor.insertBlock(container, target, data.type, data);
      if (offset !== null) editor.selectBlock(copy, offset);
      editor.deleteBlock(block, { localAction: false });
    });
  });
  return true;
}

export function replaceBlockToText(editor: Editor, block: HTMLElement, text: string): HTMLElement {
  requireWritable(editor, block);
  const data = editor.createBlockData(BLOCK_TYPE.TEXT, { text: RichTextDocument.fromText(text) }, getBlockId(block));
  return editor.replaceBlock(block, data, { focusToBlock: true });
}
