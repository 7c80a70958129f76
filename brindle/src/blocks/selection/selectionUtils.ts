// What the package publishes as the namespace `selectionUtils`.
export { getCaretType, tryMoveCaretToBlock } from "./caretPlacement.ts";
export {
  getCaretDetail,
  getFirstLineOffset,
  getLastLineOffset,
  getLineEndOffset,
  getLineHomeOffset,
  getOffsetOfLine,
  isLineEndsWithBr,
} from "./lineGeometry.ts";
export {
  collapseToEnd,
  getRange,
  getRangeDetail,
  getSelection,
  getSelectionDetail,
  getSelectionDirect,
  isCollapsed,
  isEqualSelectionDetail,
  isSelected,
} from "./readSelection.ts";
export {
  selectBlock,
  selectBlockChild,
  selectBlocks,
  selectBlocksWithDirect,
  selectBox,
  selectCompositionSpanFillChar,
} from "./selectBlocks.ts";
export {
  getSelectedBlocks,
  getSelectedBlocksInComplexBlock,
  getSelectedBlocksInDeep,
  getSelectedBlocksInRoot,
  getSelectedRootBlocks,
  getSelectedTextBlocks,
  isSelectionWritable,
  transformBlockOffset,
} from "./selectedBlocks.ts";
