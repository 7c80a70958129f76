// Finding and removing the anchors of a comment.
import type { Editor } from "../editor/Editor.ts";
import { hasClass } from "../utils/dom.ts";
import { readBlockText } from "./blockData.ts";
import { COMMENT_CLASS_PREFIX, getBlockComments, setBlockComments } from "./blockFields.ts";
import { isTextTypeBlock } from "./blockKinds.ts";
import { getBlockClass } from "./blockRegistry.ts";
import { getParentBlock } from "./container/navigation.ts";
import type { SelectedBlockRange } from "./selection/SelectionDetail.ts";

function textKey(commentId: string): string {
  return `comment-${commentId.toLowerCase()}`;
}

/** Takes the comment's mark off every block that carries it, on the page only, and returns those blocks. */
export function removeBlockComment(editor: Editor, commentId: string): HTMLElement[] {
  const marked = editor.rootContainer().getElementsByClassName(COMMENT_CLASS_PREFIX + commentId);
  const blocks = Array.from(marked, getParentBlock).filter((block) => block !== null);
  for (const block of blocks)
    setBlockComments(
      block,
      getBlockComments(block)?.filter((id) => id !== commentId),
    );
  return blocks;
}

/** The parts of the block that the comment covers. */
export function getCommentInfo(block: HTMLElement, commentId: string): SelectedBlockRange[] {
  if (!isTextTypeBlock(block))
    return hasClass(block, COMMENT_CLASS_PREFIX + commentId) ? [{ block, start: 0, end: 1 }] : [];
  const ranges: SelectedBlockRange[] = [];
  let end = 0;
  for (const { insert, attributes } of readBlockText(block).ops) {
    const start = end;
    end += insert.length;
    if (attributes?.commentId !== commentId && !attributes?.[textKey(commentId)]) continue;
    const last = ranges.at(-1);
    if (last?.end === start) last.end = end;
    else ranges.push({ block, start, end });
  }
  return ranges;
}

function removeBlockAnchors(editor: Editor, block: HTMLElement, commentId: string): void {
  const touched = removeBlockComment(editor, commentId);
  const [first] = touched;
  if (touched.length > 1) console.warn(`too more blocks effected after delete one comment: ${touched.length}`);
  else if (first && first !== block) console.warn(`effected block is not the passed block: ${first.id}, ${block.id}`);
  for (const other of touched) storeBlockComments(editor, other);
}

/** Stores the threads that the block shows and no other field, since it is also done while the note is only read. */
export function storeBlockComments(editor: Editor, block: HTMLElement): void {
  const { comments: _old, ...stored } = editor.getBlockDataFromDoc(block);
  const comments = getBlockComments(block);
  editor.updateBlockData(block, comments ? { ...stored, comments } : stored, { fromUndo: true, updateBlock: false });
}

/** Removes and stores the removal of every anchor that the comment has in the block. */
export function removeComment(editor: Editor, block: HTMLElement, commentId: string): void {
  if (getBlockComments(block)?.includes(commentId) ?? true) removeBlockAnchors(editor, block, commentId);
  if (isTextTypeBlock(block)) {
    const text = readBlockText(block)
      .removeAttributes("commentId", commentId)
      .removeAttributes(textKey(commentId), commentId, true);
    // No undo step: undoing would anchor a comment that is gone.
    editor.updateBlockText(block, text, { fromUndo: true, updateBlock: true });
  }
  getBlockClass(block).removeComment?.(block, commentId);
}
