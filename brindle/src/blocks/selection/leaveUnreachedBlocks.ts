import { getPreviousVisibleBlockInDeep } from "../container/deepNavigation.ts";
import { getParentBlock } from "../container/navigation.ts";
import { endsAtBlockStart } from "./readSelection.ts";
import { selectBlock, selectBlocksWithDirect } from "./selectBlocks.ts";
import { hasBlocks, type SelectionDetail } from "./SelectionDetail.ts";

/**
 * The browser lets a triple click, and a drag into the gap below a line, end in the block after the gap. For an embed
 * that means the whole embed. The selection ends with the last block that the pointer was on instead.
 */
export function leaveUnreachedBlocks(detail: SelectionDetail, press: MouseEvent, release: MouseEvent): void {
  if (!hasBlocks(detail) || detail.startBlock === detail.endBlock) return;
  const { startBlock, startOffset, endBlock, direction } = detail;
  const isAbove = ({ clientY }: MouseEvent, block: HTMLElement) => clientY < block.getBoundingClientRect().top;
  const stepBack = (block: HTMLElement) => getPreviousVisibleBlockInDeep(block) ?? startBlock;

  let end = endBlock;
  // With Shift, the press moves one end of a selection and says nothing of the other.
  if (endsAtBlockStart(detail) && !press.shiftKey) {
    // A triple click in an empty last line takes the block above, be it a table.
    if (direction > 0 && press.target instanceof Node && getParentBlock(press.target) === endBlock)
      return selectBlock(endBlock, 0);
    // The view may have scrolled since the press, so a drag upwards takes one step at most.
    const startedInGap = direction < 0 && isAbove(press, endBlock);
    if (release.detail > 1 || startedInGap) end = stepBack(end);
  }
  while (direction > 0 && end !== startBlock && isAbove(release, end)) end = stepBack(end);
  if (end !== endBlock) selectBlocksWithDirect(startBlock, startOffset, end, -1, direction);
}
