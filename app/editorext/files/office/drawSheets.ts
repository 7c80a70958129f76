import { type CellObject, read, utils, type WorkSheet } from "@e965/xlsx";
import { escape } from "es-toolkit";
import { type Unzipped, zipSync } from "fflate";
import { readCellLooks } from "./readCellLooks.ts";

/** More would take seconds to show. */
const MOST_CELLS = 100_000;
const MOST_ROWS = 5000;
const MOST_COLUMNS = 200;
/** In a cell. A file can name one long text in all of them. */
const MOST_LETTERS = 2000;

/** Stands for the rows that are left out. */
const MORE_ROWS = "\u22ee";

const SHEET_LOOKS = `
  html { height: 100%; }
  body { display: flex; flex-direction: column; height: 100%; margin: 0; background: #fff; color: #000; font: 11pt Carlito, Arial, sans-serif; }
  body > input { position: fixed; opacity: 0; }
  main { flex: 1; min-height: 0; }
  main > div { display: none; height: 100%; overflow: auto; }
  nav { display: flex; flex: none; overflow-x: auto; border-top: 1px solid #ccc; background: #f0f0f0; }
  label { padding: 5px 14px; border-right: 1px solid #ccc; font-size: 10pt; white-space: nowrap; cursor: pointer; }
  table { width: 0; border-collapse: collapse; table-layout: fixed; }
  th, td { overflow: hidden; padding: 0 3px; border: 1px solid #e2e2e2; white-space: nowrap; vertical-align: bottom; }
  th { position: sticky; top: 0; background: #f0f0f0; color: #666; font: 9pt Arial, sans-serif; text-align: center; vertical-align: middle; }
  tr > th:first-child { left: 0; }
  .number { text-align: right; }
  .state { text-align: center; }
  .runs-on { overflow: visible; }`;

const CLASS_OF_TYPE: Record<string, string> = { n: "number", d: "number", b: "state", e: "state" };

/** Both have gaps. */
type Row = (CellObject | undefined)[] | undefined;

interface Span {
  rows: number;
  columns: number;
}

/** By "row,column": the size of each joined cell, and nothing for those that it covers. */
function readSpans({ "!merges": merges = [] }: WorkSheet, rowCount: number, columnCount: number) {
  const spans = new Map<string, Span | undefined>();
  for (const { s, e } of merges) {
    const lastRow = Math.min(e.r, rowCount - 1);
    const lastColumn = Math.min(e.c, columnCount - 1);
    for (let row = s.r; row <= lastRow; row++)
      for (let column = s.c; column <= lastColumn; column++) spans.set(`${row},${column}`, undefined);
    spans.set(`${s.r},${s.c}`, { rows: lastRow - s.r + 1, columns: lastColumn - s.c + 1 });
  }
  return spans;
}

function drawCell(cell: CellObject | undefined, next: CellObject | undefined, span: Span | undefined): string {
  const text = cell?.w?.slice(0, MOST_LETTERS) ?? "";
  const look = (cell?.s as { fgColor?: { rgb?: string } } | undefined)?.fgColor?.rgb;
  const classes = [
    look && `x${Number.parseInt(look, 16)}`,
    CLASS_OF_TYPE[cell?.t ?? ""],
    cell?.t === "s" && !next?.w && "runs-on",
  ].filter(Boolean);
  const size = span ? ` rowspan="${span.rows}" colspan="${span.columns}"` : "";
  return `<td${classes.length > 0 ? ` class="${classes.join(" ")}"` : ""}${size}>${escape(text)}</td>`;
}

function drawSheet(sheet: WorkSheet): string {
  const cells = Array.from((sheet["!data"] ?? []) as Row[]);
  // Looks alone can reach to the last of a million rows.
  const lastColumn = (row: Row) => row?.findLastIndex((cell) => cell?.w) ?? -1;
  const merges = sheet["!merges"] ?? [];
  const usedColumns = 1 + Math.max(7, ...cells.map(lastColumn), ...merges.map(({ e }) => e.c));
  const columnCount = Math.min(MOST_COLUMNS, usedColumns);
  const usedRows =
    1 +
    Math.max(
      19,
      cells.findLastIndex((row) => lastColumn(row) >= 0),
      ...merges.map(({ e }) => e.r),
    );
  const rowCount = Math.min(MOST_ROWS, Math.floor(MOST_CELLS / columnCount), usedRows);
  const spans = readSpans(sheet, rowCount, columnCount);

  const columns = Array.from({ length: columnCount }, (_, column) => sheet["!cols"]?.[column]);
  const widths = columns.map((column) => `<col style="width: ${column?.hidden ? 0 : (column?.wpx ?? 64)}px">`);
  const names = columns.map((_, column) => `<th>${utils.encode_col(column)}</th>`);
  const rows = Array.from({ length: rowCount }, (_, row) => {
    const looks = sheet["!rows"]?.[row];
    if (looks?.hidden) return "";
    const drawn = columns.map((_column, column) => {
      const place = `${row},${column}`;
      const span = spans.get(place);
      return spans.has(place) && !span ? "" : drawCell(cells[row]?.[column], cells[row]?.[column + 1], span);
    });
    return `<tr style="height: ${looks?.hpx ?? 20}px"><th>${row + 1}</th>${drawn.join("")}</tr>`;
  });
  if (rowCount < usedRows) rows.push(`<tr><th>${MORE_ROWS}</th></tr>`);
  return `<table><colgroup><col style="width: 44px">${widths.join("")}</colgroup><tr><th></th>${names.join("")}</tr>${rows.join("")}</table>`;
}

/** A workbook as one table a sheet, with tabs that need no script. */
export function drawSheets(files: Unzipped): string {
  const looks = readCellLooks(files).map((look, index) => `td.x${index} { ${look} }`);
  const { SheetNames, Sheets, Workbook } = read(zipSync(files, { level: 0 }), {
    cellStyles: true,
    dense: true,
    sheetRows: MOST_ROWS + 1,
  });
  const shown = SheetNames.filter((name, index) => Sheets[name]?.["!data"] && !Workbook?.Sheets?.[index]?.Hidden);
  if (shown.length === 0) throw new Error("no sheets");
  const each = (draw: (name: string, index: number) => string) => shown.map(draw).join("");
  const rules = each(
    (_, index) => `
  #t${index}:checked ~ main > :nth-child(${index + 1}) { display: block; }
  #t${index}:checked ~ nav > :nth-child(${index + 1}) { background: #fff; font-weight: bold; }
  #t${index}:focus-visible ~ nav > :nth-child(${index + 1}) { outline: 2px solid #3b82f6; outline-offset: -2px; }`,
  );
  const tabs = each((_, index) => `<input type="radio" name="tab" id="t${index}"${index === 0 ? " checked" : ""}>`);
  const names = each((name, index) => `<label for="t${index}">${escape(name)}</label>`);
  const tables = each((name) => `<div>${drawSheet(Sheets[name] as WorkSheet)}</div>`);
  return `<style>${SHEET_LOOKS}${looks.join("\n")}${rules}</style>${tabs}<main>${tables}</main><nav>${names}</nav>`;
}
