// Gives the tables of a slide the looks of their styles, and their rows the height of their text.
import { sum, sumBy } from "es-toolkit";
import { child, DRAWING, find, findAll } from "../packageParts.ts";
import { countLines } from "./measureText.ts";
import { styleText } from "./styleText.ts";

/** Of a font size of 0.01 points, in the units of the file. */
const LINE_HEIGHT = 1.2 * 127;
/** Above and below the text together. */
const CELL_PADDING = 91_440;
/** More can't be seen on a slide. */
const MOST_STYLED_CELLS = 10_000;

const NO_STYLE = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";

/** The lines around a cell, as a table's style and the cell name them. */
const SIDES = [
  ["left", "lnL"],
  ["right", "lnR"],
  ["top", "lnT"],
  ["bottom", "lnB"],
] as const;

function styleCell(cell: Element, parts: Element[], isAtEdge: Record<string, boolean>): void {
  const text = parts.map((part) => find(part, "tcTxStyle")).find(Boolean);
  styleText(cell, text?.lastElementChild, text?.getAttribute("b") === "on");
  const looks = find(cell, "tcPr") ?? cell.appendChild(document.createElementNS(DRAWING, "tcPr"));
  const fill = parts.map((part) => find(part, "fill")?.firstElementChild).find(Boolean);
  const hasFill = [...looks.children].some(({ localName }) => localName.endsWith("Fill"));
  if (fill && !hasFill) looks.append(fill.cloneNode(true));
  for (const [side, name] of SIDES) {
    if (child(looks, name)) continue;
    const between = side === "left" || side === "right" ? "insideV" : "insideH";
    const lines = parts.map((part) => {
      const isWhole = part.localName === "wholeTbl";
      const named = find(part, isWhole && !isAtEdge[side] ? between : side);
      return named && child(named, "ln");
    });
    const line = lines.find(Boolean);
    if (!line) continue;
    const own = looks.appendChild(document.createElementNS(DRAWING, name));
    own.setAttribute("w", line.getAttribute("w") ?? "12700");
    own.append(...line.cloneNode(true).childNodes);
  }
}

/** A style tells the looks of the first and last row and column, of every other row, and of the rest. */
function styleTable(table: Element, rows: Element[][], styles: Element[]): void {
  const id = find(table, "tableStyleId");
  const style = styles.find((each) => each.getAttribute("styleId") === id?.textContent);
  // The package draws black lines for any style that is named.
  if (style || id?.textContent === NO_STYLE) id?.remove();
  if (!style || sumBy(rows, (row) => row.length) > MOST_STYLED_CELLS) return;
  const isOn = (name: string) => /^(?:1|true)$/.test(find(table, "tblPr")?.getAttribute(name) ?? "");
  for (const [y, row] of rows.entries())
    for (const [x, cell] of row.entries()) {
      const isAtEdge = { left: x === 0, right: x === row.length - 1, top: y === 0, bottom: y === rows.length - 1 };
      const names = [
        isAtEdge.top && isOn("firstRow") && "firstRow",
        isAtEdge.bottom && isOn("lastRow") && "lastRow",
        isAtEdge.left && isOn("firstCol") && "firstCol",
        isAtEdge.right && isOn("lastCol") && "lastCol",
        isOn("bandRow") && (y - Number(isOn("firstRow"))) % 2 === 0 && "band1H",
        isOn("bandCol") && (x - Number(isOn("firstCol"))) % 2 === 0 && "band1V",
        "wholeTbl",
      ];
      const parts = names.flatMap((name) => (name && child(style, name)) || []);
      styleCell(cell, parts, isAtEdge);
    }
}

/** A row is as high as its text, whatever the file says. In the units of the file, as are the font sizes. */
function fitRow(row: Element, cells: Element[], columns: number[], font: string): void {
  const heights = cells.map((cell, index) => {
    const span = Number(cell.getAttribute("gridSpan")) || 1;
    if (Number(cell.getAttribute("rowSpan")) > 1) return 0;
    const room = sum(columns.slice(index, index + span)) - 2 * CELL_PADDING;
    return (
      sumBy(findAll(cell, "p"), (line) => {
        const size = Number(find(line, "rPr")?.getAttribute("sz")) || 1800;
        return countLines(line.textContent, size, room, font) * size * LINE_HEIGHT;
      }) + CELL_PADDING
    );
  });
  row.setAttribute("h", String(Math.round(Math.max(Number(row.getAttribute("h")) || 0, ...heights))));
}

/** @param font The text's usual one. */
export function styleTables(slide: Document, styles: Element[], font: string): void {
  for (const table of findAll(slide, "tbl")) {
    const columns = findAll(table, "gridCol").map((column) => Number(column.getAttribute("w")));
    const rows = findAll(table, "tr").map((row) => ({ row, cells: findAll(row, "tc") }));
    styleTable(
      table,
      rows.map(({ cells }) => cells),
      styles,
    );
    for (const { row, cells } of rows) {
      fitRow(row, cells, columns, font);
      // The package looks for the place of a cell's text only where that of a shape's is.
      for (const cell of cells) {
        const anchor = child(cell, "tcPr")?.getAttribute("anchor");
        if (anchor) find(cell, "bodyPr")?.setAttribute("anchor", anchor);
      }
    }
  }
}
