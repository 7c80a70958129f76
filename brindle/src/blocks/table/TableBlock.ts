/*
 * Connects a table block to the editor: it builds the stored data for a new table, draws it, and
 * answers questions about carets, ranges and neighbouring cells. Both creation and update go
 * through `drawTable`, and the other hooks then find cells through `getGrid`. Pointer events on
 * the content pass to the editor's table selector and the resize handle, while commands and paste
 * go to functions of their own. An update has to redraw before it tells the selector, which looks
 * up its corner cells in the new table.
 */
import { range } from "es-toolkit";
import { assert, type BlockAlign } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { t } from "../../locale/i18n.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { getEventElement } from "../../ui/listen.ts";
import { createElement } from "../../utils/elements.ts";
import { Icons } from "../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../utils/menuOrders.ts";
import type { BlockClass } from "../BlockClass.ts";
import { getBlockContent } from "../blockElement.ts";
import { isList } from "../blockKinds.ts";
import { createRange } from "../blockText.ts";
import { complexHooks } from "../complexHooks.ts";
import { getFirstBlock, getLastBlock } from "../container/navigation.ts";
import { isTab } from "../keyboard/keyboardTypes.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { pasteIntoCells } from "./cellClipboard.ts";
import { selectCell } from "./cellContent.ts";
import { hasTableFlag, readCellLook, setCellLooks } from "./cellFormatting.ts";
import { createTableSizePicker } from "./sizePicker.ts";
import { insertRow } from "./structureEdits.ts";
import { findBorderBar, updateBorderBar } from "./tableBorderBar.ts";
import type { TableFields } from "./TableCellGrid.ts";
import { updateChart } from "./tableChart.ts";
import { executeTableCommand, getContextMenuData, getTableCommandStatus } from "./tableCommands.ts";
import { drawTable, getCellByElement, getCellContainer, getGrid, getTable } from "./tableElement.ts";
import { hideResizeHandle, trackResizeHandle } from "./tableResize.ts";
import { handleTableScroll, watchTableSize } from "./tableScrolling.ts";
import { getCaretCells } from "./TableSelection.ts";
import { getTableSelector } from "./TableSelector.ts";

const DEFAULT_SIZE = 3;

/** Drawing checks what this takes on trust. */
function asTable(data: BlockData): TableFields {
  return data as unknown as TableFields;
}

/** Tab goes to the next cell, and from the last one into a new row. In a list it indents, as everywhere. */
function handleTab(block: HTMLElement, { collapsed, startBlock }: SelectionDetail, event: KeyboardEvent): boolean {
  // A range of selected text, a list block or a caret outside the cells leaves this falsy, and the
  // key is reported as not handled.
  const cell = isTab(event) && collapsed && startBlock && !isList(startBlock) && getCellByElement(block, startBlock);
  if (!cell) return false;
  const { realCells, rowCount } = getGrid(block);
  // `realCells` holds a merged cell once, so Tab skips the slots it covers. In a 2 by 2 table with
  // a merged top row there are three entries, and Tab from index 0 reaches row 1, column 0.
  const next = realCells[realCells.indexOf(cell) + 1];
  if (next) selectCell(block, next, "end");
  else if (insertRow(block, rowCount)) selectCell(block, { row: rowCount, col: 0 }, "end");
  return true;
}

/** A grid of child containers. The block keeps its data as stored, and the table element is drawn from that. */
export const tableBlock: BlockClass = {
  ...complexHooks,

  getBlockOptions: () => ({ textBlock: false, complexBlock: true, prefix: "/:t" }),

  getBlockMenuItems: () => [
    {
      id: "",
      text: t("blocks.table"),
      icon: Icons.tableIcon,
      order: BLOCK_MENU_ORDER.table,
      supportMarkdown: true,
      subItems: [{ id: "", text: "", element: createTableSizePicker() }],
    },
  ],

  createBlockTemplateData(editor, fields) {
    // Only a missing count gets the default; a given 0 is kept and fails the assertion below.
    const [rows, cols] = [Number(fields.rows ?? DEFAULT_SIZE), Number(fields.cols ?? DEFAULT_SIZE)];
    assert(
      [rows, cols].every((count) => Number.isInteger(count) && count >= 1),
      "a table needs rows and columns",
    );
    const { defaultCellWidth } = editor.options;
    // `children` is a flat list with one container per slot, so 2 rows and 3 columns give six and
    // no cell starts out merged.
    return {
      rows,
      cols,
      children: range(rows * cols).map(() => editor.createEmptyChildContainerData()),
      colsWidth: defaultCellWidth ? range(cols).map(() => defaultCellWidth) : undefined,
      noBorder: fields.noBorder,
      chart: fields.chart,
    };
  },

  createBlockContent(editor, _id, data, block) {
    const content = createElement("div");
    drawTable(editor, createElement("table", null, content), asTable(data));
    // The editor tells only the innermost block of the pointer, which is the one in the cell.
    content.addEventListener("mousedown", (event) => getTableSelector(editor).handleMouseDown(block, event));
    content.addEventListener("mousemove", (event) => trackResizeHandle(block, event));
    content.addEventListener("scroll", () => handleTableScroll(block));
    watchTableSize(block);
    updateChart(editor, block, Boolean(data.chart));
    return content;
  },

  updateBlockData(block, data) {
    const editor = getEditor(block);
    // Read before the redraw, while the caret is still where the user left it. Without both ends
    // of the selection in this table, nothing is saved or restored.
    const [caretCell] = getCaretCells(block) ?? [];
    const caret = caretCell && editor.saveSelectionState();
    const caretBlock = editor.getSelectionDetail().startBlock;
    drawTable(editor, getTable(block), asTable(data));
    // A caret whose block survived the redraw is left alone. Otherwise the saved state is
    // restored, and if that fails the caret goes to the cell it was in before.
    if (caretCell && caret && editor.getSelectionDetail().startBlock !== caretBlock) {
      if (!editor.restoreSelectionState(caret)) selectCell(block, caretCell);
    }
    hideResizeHandle(block);
    findBorderBar(block)?.updated();
    getTableSelector(editor).handleTableChanged(block);
    updateChart(editor, block, Boolean(data.chart));
  },

  // A table has two caret positions of its own, 0 before and 1 after; a node inside a cell gives
  // 0.
  getCaretPos: (block, node, offset) => (node === getBlockContent(block) && offset > 0 ? 1 : 0),

  createRange(block, offset) {
    const { rowCount, colCount } = getGrid(block);
    // Without rows there is no cell to hold the range.
    if (rowCount === 0) return complexHooks.createRange(block, offset);
    if (offset === 0) return createRange(getFirstBlock(getCellContainer(block, { row: 0, col: 0 })), 0);
    return createRange(getLastBlock(getCellContainer(block, { row: rowCount - 1, col: colCount - 1 })), -1);
  },

  getSubContainerInComplexBlock(block, container, direction) {
    const grid = getGrid(block);
    const cell = grid.getCellById(container.id);
    // Any direction but "top" means down. The step down clears the whole span: from a cell at row
    // 1 that spans 2 rows it lands on row 3. At the table's edge the result is null.
    const neighbour = cell && (direction === "top" ? grid.getTopCell(cell) : grid.getBottomCell(cell));
    return neighbour ? getCellContainer(block, neighbour) : null;
  },

  executeBlockCommand: executeTableCommand,
  getBlockCommandStatus: getTableCommandStatus,
  getContainerAlign: (block, container) => (readCellLook(block, container.id, "align") as BlockAlign) ?? null,
  getContextMenuData,
  getAbstract: () => `[${t("table.abstract")}]`,
  handleKeydownEvent: handleTab,
  handlePaste: pasteIntoCells,
  handleBlockFocusChanged: updateBorderBar,
  handleBlockMouseEnter: updateBorderBar,

  handleBlockMouseLeave(block) {
    updateBorderBar(block);
    // The handle follows mouse moves over the content, and none arrive once the pointer has left.
    hideResizeHandle(block);
  },

  /** Beside the cells there is no place for a caret. */
  handleBlockMouseDown(block, event) {
    if (getCellByElement(block, getEventElement(event))) return false;
    event.preventDefault();
    return true;
  },

  handleChildBlockChanged(block) {
    if (hasTableFlag(block, "chart")) updateChart(getEditor(block), block, true);
  },

  notify(block, command) {
    // Any other command, or a caret outside the table, yields an empty list and so no cell. When
    // the selection spans cells, only the one where it starts loses its colour.
    const [cell] = (command === "clearCellFontColor" && getCaretCells(block)) || [];
    if (cell) setCellLooks(block, [cell], { fontColor: undefined });
  },
};
