// The block commands that begin with "table/", and the table's part of the context menu.
import { getEditor } from "../../editor/registry.ts";
import { type CommandItem, ITEM_SEP } from "../../interface/CommandItem.ts";
import type { CommandParams, CommandStatus } from "../../interface/commands.ts";
import { t } from "../../locale/i18n.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { selectCell } from "./cellContent.ts";
import { hasTableFlag, readCellLook, setCellLooks, setTableFlag } from "./cellFormatting.ts";
import * as edits from "./structureEdits.ts";
import { type CellRange, isSpanned, rangeOfCell } from "./TableCellGrid.ts";
import { toggleChart } from "./tableChart.ts";
import { getCellByElement, getGrid, type TableFlag } from "./tableElement.ts";
import { isValidLook } from "./tableFields.ts";
import { getCaretCells, getTableSelection, getTargetRange } from "./TableSelection.ts";

type Command = (block: HTMLElement, params: CommandParams) => void;
type RangeCommand = (block: HTMLElement, area: CellRange, params: CommandParams) => void;

function onRange(getRange: (block: HTMLElement) => CellRange | null, run: RangeCommand): Command {
  return (block, params) => {
    const area = getRange(block);
    if (area) run(block, area, params);
  };
}

/** Beside a caret only the first slot of its cell counts, so a merged cell grows by the new line. */
function insertBeside(insert: (block: HTMLElement, area: CellRange) => void): Command {
  return (block) => {
    const selection = getTableSelection(block);
    const [start, end] = getCaretCells(block) ?? [];
    if (selection) {
      selectCell(block, { row: selection.startRow, col: selection.startCol });
      insert(block, selection);
    } else if (start && end) {
      insert(block, { startRow: start.row, startCol: start.col, endRow: end.row, endCol: end.col });
    }
  };
}

function setBackground(block: HTMLElement, area: CellRange, background?: string): void {
  setCellLooks(block, getGrid(block).getCellsIn(area), { background });
}

const CELL_COMMANDS: Record<string, Command> = {
  "table/insertRowAbove": insertBeside((block, area) => edits.insertRow(block, area.startRow)),
  "table/insertRowBelow": insertBeside((block, area) => edits.insertRow(block, area.endRow + 1)),
  "table/insertColLeft": insertBeside((block, area) => edits.insertColumn(block, area.startCol)),
  "table/insertColRight": insertBeside((block, area) => edits.insertColumn(block, area.endCol + 1)),
  "table/clearCellBackground": onRange(getTargetRange, (block, area) => setBackground(block, area)),
  "table/setCellBackground": onRange(getTargetRange, (block, area, { color }) => {
    if (isValidLook("background", color)) setBackground(block, area, color);
  }),
};

const COMMANDS: Record<string, Command> = {
  ...CELL_COMMANDS,
  "table/splitCell": onRange(getTargetRange, edits.splitCell),
  "table/mergeCells": onRange(getTableSelection, edits.mergeCells),
  "table/deleteSelectedRows": onRange(getTableSelection, edits.deleteRow),
  "table/deleteSelectedCols": onRange(getTableSelection, edits.deleteColumn),
  "table/showBorder": (block) => setTableFlag(block, "noBorder", false),
  "table/hideBorder": (block) => setTableFlag(block, "noBorder", true),
  "table/delete": edits.deleteTable,
};

export function executeTableCommand(block: HTMLElement, command: string, params: CommandParams): boolean {
  COMMANDS[command]?.(block, params);
  return command in COMMANDS;
}

/** A command without an entry is not available. The colours of the first selected cell are entries too. */
export function getTableCommandStatus(block: HTMLElement): CommandStatus {
  const enabled = ["table/showBorder"];
  const status: CommandStatus = {};
  const grid = getGrid(block);
  const area = getTargetRange(block);
  const cells = area ? grid.getCellsIn(area) : [];
  if (cells[0]) enabled.push(...Object.keys(CELL_COMMANDS), ...(isSpanned(cells[0]) ? ["table/splitCell"] : []));

  const selection = getTableSelection(block);
  if (selection) {
    const isSingle = cells.length === 1;
    if (!isSingle) enabled.push("table/mergeCells");
    if (selection.startRow > 0 && (isSingle || grid.hasAllCols(selection))) enabled.push("table/deleteSelectedRows");
    if (!grid.hasAllCols(selection) && (isSingle || grid.hasAllRows(selection)))
      enabled.push("table/deleteSelectedCols");
    const first = grid.getFullySelectedCells(selection)[0] ?? cells[0];
    for (const look of ["background", "fontColor"] as const) {
      const color = first && readCellLook(block, first.cellId, look);
      if (color) status[color] = true;
    }
  }
  for (const command of enabled) status[command] = "enabled";
  return status;
}

export function getContextMenuData(block: HTMLElement, detail: SelectionDetail): CommandItem[] | null {
  const editor = getEditor(block);
  const cell = getCellByElement(block, detail.startBlock);
  if (!cell || !editor.isBlockWritable(block) || editor.isMarkdownOnly()) return null;

  const has = (flag: TableFlag) => hasTableFlag(block, flag);
  const toggle = (flag: TableFlag) => () => setTableFlag(block, flag, !has(flag));
  const tick = (id: string, flag: TableFlag) => ({
    id,
    text: t(`table.${id}`),
    checked: has(flag),
    onClick: toggle(flag),
  });
  const split = () => {
    // Others may have changed the table while the menu was open.
    const now = getGrid(block).getCellById(cell.cellId);
    if (now) edits.splitCell(block, rangeOfCell(now));
  };
  const subItems: CommandItem[] = [
    tick("rowTitle", "hasRowTitle"),
    tick("colTitle", "hasColTitle"),
    tick("stripeStyle", "isStripeStyle"),
    ITEM_SEP,
    ...(isSpanned(cell) ? [{ id: "splitCell", text: t("table.splitCell"), onClick: split }] : []),
    {
      id: "showBorder",
      text: t(has("noBorder") ? "table.showBorder" : "table.hideBorder"),
      onClick: toggle("noBorder"),
    },
    {
      id: "showAsChart",
      text: t(has("chart") ? "table.hideChart" : "table.showChart"),
      onClick: () => toggleChart(block),
    },
  ];
  return [{ id: "table", text: t("blocks.table"), subItems }];
}
