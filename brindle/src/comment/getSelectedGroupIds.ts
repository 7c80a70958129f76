/*
 * Finds the comment threads at the selection, from the most specific place to the least. Text
 * within one block is asked first, through the status at both ends; without a shared thread there,
 * the block's own comments answer, then those of its top block.
 */
import { getBlockComments } from "../blocks/blockFields.ts";
import { getTextCommandStatus } from "../blocks/blockHooks.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { getTopBlock } from "../blocks/container/navigation.ts";
import { hasBlocks } from "../blocks/selection/SelectionDetail.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { getAnchorGroupIds } from "./anchors.ts";

function getIdsAt(block: HTMLElement, offset: number, selectNext: boolean): unknown[] {
  // The thread ids are the values; the keys only tell which entries concern comments.
  return Object.entries(getTextCommandStatus(block, offset, { selectNext }))
    .filter(([key]) => key === "commentId" || key.startsWith("comment-"))
    .map(([, groupId]) => groupId);
}

/** The threads that the selection lies in. A caret counts with the text after it. */
export function getSelectedGroupIds(editor: Editor): unknown[] {
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return [];
  const { startBlock: block, endBlock, startOffset, endOffset, collapsed } = detail;
  if (!isTextTypeBlock(block)) {
    const pictures = block.querySelectorAll<HTMLElement>(`img.${EDITOR_CLASS.COMMENT}`);
    return [block, ...pictures].flatMap(getAnchorGroupIds);
  }
  if (block === endBlock) {
    const length = getBlockTextLength(block);
    if (editor.isBlockEntireSelected(block) || (collapsed && startOffset === length)) return [];
    const atStart = getIdsAt(block, startOffset, true);
    // A negative end offset stands for the end of the block.
    const atEnd = collapsed ? atStart : getIdsAt(block, endOffset < 0 ? length : endOffset, false);
    // Only the two ends are compared: [a, b] at the start and [b, c] at the end give [b].
    const shared = atStart.filter((groupId) => atEnd.includes(groupId));
    if (shared.length > 0) return shared;
  }
  // A selection across several text blocks comes straight here and is judged by its first block.
  return getBlockComments(block) ?? getBlockComments(getTopBlock(block) ?? block) ?? [];
}
