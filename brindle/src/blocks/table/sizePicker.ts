import { range } from "es-toolkit";
import { getCurrentCommandBlock, getEditor, hideCurrentPopover } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { createElement } from "../../utils/elements.ts";
import { getParentComplexBlock, isBlockRemoved } from "../blockKinds.ts";
import { getMenuInsertIndex } from "../TextBlock.ts";

const PICKER_SIZE = 9;

/** Never into a cell: from there it goes behind the table. */
function insertTableFromPicker(rows: number, cols: number): void {
  const target = getCurrentCommandBlock();
  hideCurrentPopover();
  if (isBlockRemoved(target)) return;
  const editor = getEditor(target);
  editor.bringCaretTo(target);
  editor.insertTable(getMenuInsertIndex(getParentComplexBlock(target) ?? target), cols, rows);
}

/** The grid in the block menu on which the pointer draws up the size of a new table. */
export function createTableSizePicker(): HTMLElement {
  const picker = createElement("div", ["table-creator"]);
  let picked = { rows: 0, cols: 0 };

  const cells = range(PICKER_SIZE).flatMap((row) => {
    const line = createElement("div", ["table-creator-row"], picker);
    return range(PICKER_SIZE).map((col) => {
      const element = createElement("div", ["table-creator-cell"], line);
      element.id = `table-creator-cell-${row}-${col}`;
      // One cell is no table.
      element.addEventListener("mouseenter", () => (row + col > 0 ? highlight(row + 1, col + 1) : highlight(0, 0)));
      return { element, row, col };
    });
  });

  function highlight(rows: number, cols: number): void {
    picked = { rows, cols };
    for (const { element, row, col } of cells) element.classList.toggle(EDITOR_CLASS.ACTIVE, row < rows && col < cols);
  }

  picker.addEventListener("mouseleave", () => highlight(0, 0));
  picker.addEventListener("click", () => picked.rows > 0 && insertTableFromPicker(picked.rows, picked.cols));
  return picker;
}
