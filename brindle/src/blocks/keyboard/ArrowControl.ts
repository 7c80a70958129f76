/** Moves the caret for arrows, Home, End and the page keys. The browser would walk the blocks in the wrong order. */
import type { Editor } from "../../editor/Editor.ts";
import { getGraphemeAt } from "../../text/graphemes.ts";
import { moveCaretToLineEnd } from "../../utils/dom.ts";
import { getTextElement, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { getLineEndStop, getLineHomeOffset, isLineEndsWithBr } from "../selection/lineGeometry.ts";
import { selectBlock, selectBlocksWithDirect } from "../selection/selectBlocks.ts";
import type { BlockSelection } from "../selection/SelectionDetail.ts";
import { convertToTextWithFillChar } from "../text-element/textLength.ts";
import { cancelEvent } from "./cancelEvent.ts";
import { findMoveTarget, type MoveResult } from "./findMoveTarget.ts";
import { isMoveForward } from "./keyboardTypes.ts";

/** Cancels the event whenever the key is ours, also when there is nowhere to go. */
export function ArrowControl(editor: Editor, event: KeyboardEvent, detail: BlockSelection): void {
  const isSideways = event.key === "ArrowLeft" || event.key === "ArrowRight";
  if (detail.focusedOnInput || (isSideways && !detail.collapsed && !event.shiftKey)) return;
  cancelEvent(event);

  const towardsStart = isMoveForward(event.key);
  const movesStart = detail.direction < 0 || (detail.direction === 0 && towardsStart);
  const [block, offset] = movesStart ? [detail.startBlock, detail.startOffset] : [detail.endBlock, detail.endOffset];
  const place = { block, offset: offset === -1 ? getBlockTextLength(block) : offset };
  const endsSelection = !event.shiftKey && !detail.collapsed;
  const target = findMoveTarget({ editor, event, ...place }) ?? (endsSelection ? place : null);
  if (!target) return;

  const stop = snapToCharacter(target, isSideways ? towardsStart : true);
  if (!event.shiftKey) placeCaret(target, stop);
  else if (movesStart) selectBlocksWithDirect(target.block, stop, detail.endBlock, detail.endOffset, -1);
  else selectBlocksWithDirect(detail.startBlock, detail.startOffset, target.block, stop, 1);
}

/** The caret never stands inside an emoji, or between a letter and its accent. */
function snapToCharacter({ block, offset }: MoveResult, towardsStart: boolean): number {
  if (offset <= 0 || !isTextTypeBlock(block)) return offset;
  const { start, end } = getGraphemeAt(convertToTextWithFillChar(getTextElement(block)), offset);
  return towardsStart || start === offset ? start : end;
}

function placeCaret({ block, moveToEnd }: MoveResult, offset: number): void {
  // Where a line wraps inside a word, its end is the offset at which the next begins, and a caret set there shows below.
  const endsWrappedLine =
    moveToEnd &&
    offset > 0 &&
    getLineHomeOffset(block, offset) === offset &&
    !isLineEndsWithBr(block, offset - 1) &&
    getLineEndStop(block, offset - 1) === offset;
  selectBlock(block, endsWrappedLine ? getLineHomeOffset(block, offset - 1) : offset);
  if (endsWrappedLine) moveCaretToLineEnd();
}
