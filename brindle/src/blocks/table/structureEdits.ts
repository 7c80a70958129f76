// The changes of a table's shape as the user makes them: each is one undo step, and leaves the caret somewhere sensible.
// None touches a table that may not be changed, or removes a cell that holds a locked block.
import type { GridCell } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { blockData2DocBlock, isEmptyTextBlock, saveData } from "../blockData.ts";
import { getBlockType } from "../blockElement.ts";
import { cloneDocument } from "../clipboard/cloneDocument.ts";
import { getAllBlocks, getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { getAllBlocksAlign } from "../selection/commandStatus.ts";
import { appendToCell, selectCell } from "./cellContent.ts";
import { clearOwnAlign } from "./cellFormatting.ts";
import * as shape from "./reshaping.ts";
import { type CellRange, isSpanned } from "./TableCellGrid.ts";
import { changeTable } from "./tableData.ts";
import { getCellContainer, getGrid } from "./tableElement.ts";
import { withCellLooks } from "./tableFields.ts";
import { getBlocksInCells, isRangeWritable } from "./TableSelection.ts";

/** Before the row at the index; the row count appends. */
export function insertRow(block: HTMLElement, index: number): boolean {
  return changeTable(block, (data, fresh) => shape.withNewRows(data, index, 1, fresh));
}

export function insertColumn(block: HTMLElement, index: number): boolean {
  return changeTable(block, (data, fresh) => shape.withNewColumns(data, index, 1, fresh));
}

/** Deletes the rows of the range; with the last of them goes the table. */
export function deleteRow(block: HTMLElement, { startRow, endRow }: CellRange): void {
  const rows = { ...getGrid(block).wholeRange, startRow, endRow };
  if (getGrid(block).hasAllRows(rows)) return deleteTable(block);
  if (!isRangeWritable(block, rows)) return;
  changeTable(block, (data) => shape.withoutRows(data, rows));
  selectCell(block, { row: startRow, col: 0 });
}

export function deleteColumn(block: HTMLElement, { startCol, endCol }: CellRange): void {
  const columns = { ...getGrid(block).wholeRange, startCol, endCol };
  if (getGrid(block).hasAllCols(columns)) return deleteTable(block);
  if (!isRangeWritable(block, columns)) return;
  changeTable(block, (data, fresh) => shape.withoutColumns(data, columns, fresh.width));
  selectCell(block, { row: 0, col: startCol });
}

/** Leaves an empty line in its place. */
export function deleteTable(block: HTMLElement): void {
  if (!isRangeWritable(block, getGrid(block).wholeRange)) return;
  const editor = getEditor(block);
  editor.getAgentSelector().clearSelection();
  editor.inUndoGroup(() => {
    // The line comes first, so that the note never runs empty and refills itself.
    const line = editor.insertTextBlock(getParentContainer(block), getBlockIndex(block), "");
    editor.deleteBlock(block, { localAction: true });
    editor.selectBlock(line, 0);
  });
}

/** Splits the merged cells that the range meets. Each keeps its content in its first slot. */
export function splitCell(block: HTMLElement, area: CellRange): void {
  const first = getGrid(block).getCellsIn(area).find(isSpanned);
  if (!first || !isRangeWritable(block, area)) return;
  changeTable(block, (data, fresh) => shape.withSplitCells(data, area, fresh));
  selectCell(block, first);
}

function isBlankLine(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.TEXT && isEmptyTextBlock(block);
}

/** Moves the text, as moving a line does, so that it stands in one place only, whatever others do to the table. */
function gatherContent(block: HTMLElement, target: GridCell, sources: GridCell[]): void {
  const editor = getEditor(block);
  const container = getCellContainer(block, target);
  const filled = getBlocksInCells(block, sources).filter((inner) => !isBlankLine(inner));
  const blocks = filled.map((inner) => blockData2DocBlock(saveData(inner)));
  if (blocks.length > 0) appendToCell(container, cloneDocument({ blocks, comments: {} }).blocks);
  // A folded heading takes its hidden lines along.
  for (const inner of filled.toReversed()) editor.deleteBlock(inner, { localAction: true });
  for (const inner of getAllBlocks(container).slice(0, -1)) {
    if (!isBlankLine(inner)) break;
    editor.deleteBlock(inner, { localAction: true });
  }
}

export function mergeCells(block: HTMLElement, area: CellRange): void {
  if (getGrid(block).getCellsIn(area).length < 2 || !isRangeWritable(block, area)) return;
  const editor = getEditor(block);
  editor.inUndoGroup(() => {
    if (!getGrid(block).isAllCellFullySelected(area))
      changeTable(block, (data, fresh) => shape.withSplitCells(data, area, fresh));
    const [target, ...sources] = getGrid(block).getCellsIn(area);
    if (!target) return;
    gatherContent(block, target, sources);
    const blocks = getBlocksInCells(block, [target]);
    const align = getAllBlocksAlign(editor, blocks).length > 1 ? "left" : "center";
    clearOwnAlign(blocks);
    // Last, so that an undo which cannot bring the cells back stops before it takes the copies away.
    changeTable(block, (data) => withCellLooks(shape.withMergedCells(data, area), [target.cellId], { align }));
    selectCell(block, target, "end");
  });
}
