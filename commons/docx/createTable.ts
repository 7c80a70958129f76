import { type Paragraph, Table, TableCell, TableRow } from "docx";
import { CellGrid, type GridCell } from "../doc/CellGrid.ts";
import type { TableDocBlock } from "../doc/DocData.ts";
import { BACKGROUNDS } from "./colors.ts";

const TWIPS_PER_PX = 15;
const DEFAULT_COLUMN_PX = 100;
const TITLE_FILL = "F5F8FB";
/** From the left margin to the right one, and to the edge of the paper. */
const TEXT_WIDTH_PX = 624;
const PAPER_WIDTH_PX = 720;

type CellConverter = (cellId: string, contentWidth: number) => Promise<(Paragraph | Table)[]>;

/** A table that would run off the paper is narrowed to the margins. */
function getColumnWidths({ cols, colsWidth }: TableDocBlock): number[] {
  const widths = Array.from({ length: cols }, (_each, col) => Math.max(colsWidth?.[col] ?? 0, 0) || DEFAULT_COLUMN_PX);
  const total = widths.reduce((sum, width) => sum + width, 0);
  return total > PAPER_WIDTH_PX ? widths.map((width) => (width * TEXT_WIDTH_PX) / total) : widths;
}

function getFill(table: TableDocBlock, { cellId, row, col }: GridCell): string | undefined {
  const isShaded =
    (table.hasColTitle && col === 0) || (table.hasRowTitle && row === 0) || (table.isStripeStyle && row % 2 === 1);
  if (isShaded) return TITLE_FILL;
  return BACKGROUNDS.find((_each, index) => table[`${cellId}_background`] === `style-bg-color-${index}`)?.fill;
}

/** The cells are converted one after the other, in document order. Fails when they don't tile the table. */
export async function createTable(table: TableDocBlock, convertCell: CellConverter): Promise<Table> {
  const grid = new CellGrid(table);
  const widths = getColumnWidths(table);
  const toTwips = (px: number) => Math.round(px * TWIPS_PER_PX);
  const rows: TableRow[] = [];
  for (let row = 0; row < grid.rowCount; row++) {
    const cells: TableCell[] = [];
    for (let col = 0; col < grid.colCount; col++) {
      const cell = grid.getCell({ row, col });
      if (cell.virtual) continue;
      const widthPx = widths.slice(col, col + cell.colSpan).reduce((sum, width) => sum + width, 0);
      const fill = getFill(table, cell);
      cells.push(
        new TableCell({
          columnSpan: cell.colSpan,
          rowSpan: cell.rowSpan,
          width: { size: toTwips(widthPx), type: "dxa" },
          shading: fill ? { type: "clear", color: "auto", fill } : undefined,
          children: await convertCell(cell.cellId, 0.9 * widthPx),
        }),
      );
    }
    rows.push(new TableRow({ children: cells }));
  }
  const columnWidths = widths.map(toTwips);
  const size = columnWidths.reduce((sum, width) => sum + width, 0);
  return new Table({ rows, columnWidths, width: { size, type: "dxa" }, layout: "fixed" });
}
