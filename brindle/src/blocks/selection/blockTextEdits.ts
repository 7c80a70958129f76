/** The small edits of one block's text that keys and commands are made of. */
import { uniq } from "es-toolkit";
import { assert } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { AccessDeniedError } from "../../interface/errors.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { readBlockText } from "../blockData.ts";
import { getBlockComments, isHeadingBlock } from "../blockFields.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { inSameContainer } from "../container/navigation.ts";
import { isCollapsed } from "../HeadingBlock.ts";
import { selectBlock } from "./selectBlocks.ts";

/** Gives a block a new text as the user's own edit: on the page, in the undo history and in the document. */
export function writeBlockText(
  block: HTMLElement,
  text: RichTextDocument,
  caretOffset?: number,
  typedLength?: number,
): void {
  assert(isTextTypeBlock(block), "not a text block");
  getEditor(block).updateBlockText(block, text, { fromUndo: false, updateBlock: true, caretOffset, typedLength });
}

/** Deletes a block as the user's own edit. */
export function removeBlock(block: HTMLElement): void {
  getEditor(block).deleteBlock(block, { fromUndo: false, localAction: true });
}

/**
 * A folded heading takes its hidden section along when it is deleted, so edits that mean only its line unfold it.
 * @returns whether the block was a folded heading.
 */
export function unfoldHeading(block: HTMLElement): boolean {
  const folded = isHeadingBlock(block) && isCollapsed(block);
  if (folded) getEditor(block).expandHeadingBlock(block);
  return folded;
}

export function deleteBlockText(block: HTMLElement, start: number, end: number): void {
  const text = readBlockText(block);
  const resolve = (offset: number) => (offset === -1 ? text.getLength() : offset);
  const count = resolve(end) - resolve(start);
  if (count !== 0) writeBlockText(block, text.compose(RichTextOperations.createDeleteOp(start, count)), start);
}

export function insertBlockText(block: HTMLElement, offset: number, text: string): void {
  insertBlockRichText(block, offset, RichTextDocument.create(text));
}

export function insertBlockRichText(block: HTMLElement, offset: number, text: RichTextDocument): void {
  const before = readBlockText(block);
  const start = offset === -1 ? before.getLength() : offset;
  writeBlockText(block, before.insert(start, text), start + text.getLength());
}

/**
 * Joins the texts of two blocks in one of them, which keeps its own fields, and puts the caret at the joint.
 * @throws AccessDeniedError before anything changes, when either block is not writable.
 */
export function mergeBlock(first: HTMLElement, second: HTMLElement, keepFirst = true): true {
  assert(isTextTypeBlock(first) && isTextTypeBlock(second) && inSameContainer(first, second), "blocks cannot merge");
  const editor = getEditor(first);
  if (!editor.isBlockWritable(first) || !editor.isBlockWritable(second)) throw new AccessDeniedError();
  const [kept, removed] = keepFirst ? [first, second] : [second, first];
  const head = readBlockText(first);
  unfoldHeading(removed);
  writeBlockText(kept, head.insert(-1, readBlockText(second)));
  const comments = uniq([kept, removed].flatMap((block) => getBlockComments(block) ?? []));
  if (comments.length > (getBlockComments(kept)?.length ?? 0))
    editor.updateBlockData(kept, { comments }, { partial: true, updateBlock: true });
  selectBlock(kept, head.getLength());
  removeBlock(removed);
  return true;
}
