import { type Paragraph, Table, TableCell, TableRow } from "docx";
import { CellGrid, type GridCell } from "../doc/CellGrid.ts";
import type { DocBlock, TableDocBlock } from "../doc/DocData.ts";
import { BACKGROUNDS } from "./colors.ts";
import { getColumnWidths, widthOfWords } from "./columnWidths.ts";

const TWIPS_PER_PX = 15;
const TITLE_FILL = "F5F8FB";

type CellConverter = (cellId: string, contentWidth: number) => Promise<(Paragraph | Table)[]>;

function getFill(table: TableDocBlock, { cellId, row, col }: GridCell): string | undefined {
  const isShaded =
    (table.hasColTitle && col === 0) || (table.hasRowTitle && row === 0) || (table.isStripeStyle && row % 2 === 1);
  if (isShaded) return TITLE_FILL;
  return BACKGROUNDS.find((_each, index) => table[`${cellId}_background`] === `style-bg-color-${index}`)?.fill;
}

/** The cells are converted one after the other, in document order. */
export async function createTable(
  table: TableDocBlock,
  getBlocks: (cellId: string) => readonly DocBlock[],
  convertCell: CellConverter,
): Promise<Table> {
  const grid = CellGrid.readOf(table);
  const words = Array.from({ length: grid.colCount }, () => 0);
  grid.forEach((row) =>
    row.forEach(({ cellId, colSpan, virtual }, col) => {
      if (!virtual && colSpan === 1) words[col] = Math.max(words[col] ?? 0, widthOfWords(getBlocks(cellId)));
    }),
  );
  const widths = getColumnWidths(table.colsWidth, words);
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
