import { type CellObject, read, SSF, utils, type WorkBook, type WorkSheet } from "@e965/xlsx";
import { escape, range, sum } from "es-toolkit";
import { strFromU8, type Unzipped, zipSync } from "fflate";
import { fillPoints } from "./charts/fillPoints.ts";
import { drawOverSheet, findSheetParts, MOST_OBJECTS, ROW_HEIGHT } from "./drawOverSheet.ts";
import { type DayCount, formatCell, UNWRITTEN_FORMATS } from "./formatCell.ts";
import { measureBehind, measureDigit, measureInCell } from "./measureInCell.ts";
import { find, parsePart } from "./packageParts.ts";
import { readCellLooks } from "./readCellLooks.ts";

/** In all sheets together. More would take seconds to show. */
const MOST_CELLS = 100_000;
/** In their markup. A small file can name one long text in all cells. */
const MOST_LETTERS = 4_500_000;
const MOST_LETTERS_IN_CELL = 1000;
const MOST_ROWS = 5000;
/** Plans of a year have a day in each. */
const MOST_COLUMNS = 400;
const MOST_SHEETS = 200;
/** In letters: what a sheet's part tells before its cells. */
const SHEET_HEAD = 10_000;
const PIXELS_IN_POINT = 96 / 72;

const USUAL_FONT = "font: 11pt Carlito, Arial, sans-serif";

const SHEET_LOOKS = `
  body { display: flex; flex-wrap: wrap; align-content: start; margin: 0; background: #f0f0f0; color: #000; ${USUAL_FONT}; }
  /* Each sheet lies above the row of all tabs, and only that of the chosen tab shows. */
  section { display: contents; }
  section > div { display: none; position: relative; order: -1; flex: 0 0 100%; height: calc(100vh - 30px); overflow: auto; background: #fff; }
  section:has(:checked) > div { display: block; }
  label { padding: 0 14px; border-right: 1px solid #ccc; font-size: 10pt; line-height: 30px; white-space: nowrap; cursor: pointer; }
  label:has(:checked) { background: #fff; font-weight: bold; }
  label:has(:focus-visible) { outline: 2px solid #3b82f6; outline-offset: -2px; }
  label > input { position: absolute; opacity: 0; }
  table { width: 0; border-collapse: collapse; table-layout: fixed; }
  th, td { overflow: hidden; padding: 0 3px; border: 1px solid #e2e2e2; white-space: nowrap; overflow-wrap: break-word; vertical-align: bottom; }
  th { position: sticky; z-index: ${MOST_OBJECTS + 1}; top: 0; background: #f0f0f0; color: #666; font: 9pt Arial, sans-serif; text-align: center; vertical-align: middle; }
  tr > th:first-child { z-index: ${MOST_OBJECTS}; left: 0; }
  .over { position: relative; overflow: visible; padding: 0; border: 0; }
  .over > * { position: absolute; }
  .words { box-sizing: border-box; overflow: auto; padding: 0 8px; white-space: normal; }
  .filled { border: 1px solid #ccc; background: #fff; }
  .beyond { top: 100%; width: 120px; height: 200px; white-space: normal; }
  .number { text-align: right; }
  .state { text-align: center; }
  .runs-on { overflow: visible; }
  .runs-on > div { min-width: max-content; margin-right: -3px; padding-right: 3px; overflow: hidden; }`;

const CLASS_OF_TYPE: Record<string, string> = { n: "number", d: "number", b: "state", e: "state" };

const DIGIT = /\p{Nd}/u;
const NUMBERS = /\p{Nd}(?:[\p{Nd}\p{Zs}.,'’]*\p{Nd})?/gu;
const RIGHT_TO_LEFT = /[\u0590-\u08ff]/;
const LONGEST_NUMBER = 40;
/** Those of a currency, a unit or a date. */
const MOST_LETTERS_IN_NUMBER = 5;

/**
 * Or a date. Programs that export tables often write both as texts: "R$ 1.234", "1 234,50 zł", "2026年12月30日". With letters
 * it is long or parted: "JAN 2026" or "KW 12" would make the narrow days of a plan wider.
 */
function isNumber(text: string): boolean {
  const letterCount = text.match(/\p{L}/gu)?.length ?? 0;
  if (text.length > LONGEST_NUMBER || letterCount > MOST_LETTERS_IN_NUMBER) return false;
  return (letterCount > 0 ? /\p{Nd}[\p{L}\p{Zs}.,'’]\p{Nd}|\p{Nd}{5}/u : DIGIT).test(text);
}

/** Between two numbers in the middle of their cells, in pixels. Others have room beside them. */
const GAP = 6;

/** Both have gaps. */
type Row = (CellObject | undefined)[] | undefined;

/** A cell that isn't drawn yet. */
interface ShownCell {
  text: string;
  color: string | undefined;
  /** Its declarations, and the classes that stand for them. */
  look: string;
  classes: (string | undefined)[];
  span: Span | undefined;
  column: number;
  /** The column after it. */
  end: number;
  /** That of a number, a part of which would read as another one. */
  leastWidth: number;
  /** Over the empty cells beside it, as texts in one line do. */
  canRunOn: boolean;
}

/** A row while its cells are drawn, from left to right. */
interface Line {
  drawn: ShownCell[];
  /** What it shows in each column. */
  contents: (CellObject | undefined)[];
  widths: number[];
  /** Where the words end that go on over other cells, in pixels. */
  writtenTo: number;
}

/** A joined cell. */
interface Span {
  /** Where its content is stored, which can be a hidden row. */
  row: number;
  column: number;
  /** Of those that it covers, without the hidden ones. */
  shownRows: number[];
  columnCount: number;
}

/** By "row,column" of each cell that is joined with others. */
function readSpans({ "!merges": merges = [] }: WorkSheet, heights: number[], columnCount: number) {
  const spans = new Map<string, Span>();
  // Honest ones don't overlap.
  let cellsLeft = heights.length * columnCount;
  for (const { s, e } of merges) {
    const lastRow = Math.min(e.r, heights.length - 1);
    const lastColumn = Math.min(e.c, columnCount - 1);
    if (lastRow < s.r || lastColumn < s.c) continue;
    cellsLeft -= (lastRow - s.r + 1) * (lastColumn - s.c + 1);
    if (cellsLeft < 0) break;
    const shownRows = range(s.r, lastRow + 1).filter((row) => heights[row]);
    const span = { row: s.r, column: s.c, shownRows, columnCount: lastColumn - s.c + 1 };
    for (const row of shownRows)
      for (let column = s.c; column <= lastColumn; column++) spans.set(`${row},${column}`, span);
  }
  return spans;
}

const isFilled = (cell: CellObject | undefined) => !!cell && (cell.t === "z" ? !!cell.f : cell.v !== "");

/**
 * Over which columns the words of a cell can go on, as those beside it are empty.
 * @param lines All rows: a joined cell can have some of them beside it.
 * @returns The first, and the one after the last, unless nothing follows.
 */
function findRoom({ look, span, column, end }: ShownCell, line: Line, lines: Line[]): [first: number, next?: number] {
  const beside = span ? span.shownRows.map((row) => lines[row]) : [line];
  const isTaken = (at: number) => beside.some((row) => isFilled(row?.contents[at]));
  const isAligned = /text-align: (?:center|right)/.test(look);
  const first = isAligned ? 1 + line.contents.findLastIndex((_, at) => at < column && isTaken(at)) : column;
  const next = line.contents.findIndex((_, at) => at >= end && isTaken(at));
  return next < 0 ? [first] : [first, next];
}

/** Makes a column as wide as a number needs it. A text, as a date above a narrow column, first takes the room beside it. */
function fitNumber(cell: ShownCell, line: Line, lines: Line[]): void {
  const { look, column, end, leastWidth, canRunOn } = cell;
  const { widths } = line;
  const missing = leastWidth - sum(widths.slice(column, end));
  if (missing <= 0) return;
  const [first, next] = canRunOn ? findRoom(cell, line, lines) : [column, end];
  // The words before it may need the room between.
  if (next === undefined || sum(widths.slice(first && column, next)) >= leastWidth) {
    cell.leastWidth = 0;
    return;
  }
  // A hidden column stays so.
  const last = widths.findLastIndex((width, at) => width > 0 && at >= column && at < end);
  const width = widths[last];
  if (width) widths[last] = width + missing + (/text-align: center/.test(look) ? GAP : 0);
}

/** Whether a text that ends after some pixels shows only some digits of a number, which would read as another one. */
function cutsNumber(text: string, look: string, room: number): boolean {
  const isShown = (words: string) => measureInCell(words, look) - measureBehind(look) <= room;
  // The last words of Hebrew and Arabic stand first.
  const isBackwards = RIGHT_TO_LEFT.test(text);
  return [...text.matchAll(NUMBERS)].some(({ 0: number, index }) => {
    const end = index + number.length;
    const [upToFirstDigit, upToLast] = isBackwards
      ? [text.slice(end - 1), text.slice(index)]
      : [text.slice(0, index + 1), text.slice(0, end)];
    return isShown(upToFirstDigit) && !isShown(upToLast);
  });
}

/**
 * Lets the words of a cell go on over the empty ones beside it, up to the next words.
 * @returns Nothing where they stand as they are.
 */
function runOn(cell: ShownCell, line: Line, lines: Line[]): string | undefined {
  const { text, look, column, end } = cell;
  const { widths } = line;
  const width = sum(widths.slice(column, end));
  if (!width || !cell.canRunOn) return undefined;
  const side = /text-align: (center|right)/.exec(look)?.[1];
  const [first, next] = findRoom(cell, line, lines);
  if (next === undefined && side !== "right") return escape(text);
  // Most cells of a list. Measuring them would take as long as all else.
  if (next === end && !side && !DIGIT.test(text)) return undefined;
  const wanted = measureInCell(text, look);
  if (wanted <= width) return next === end ? undefined : escape(text);
  const left = sum(widths.slice(0, column));
  const from = Math.max(line.writtenTo, sum(widths.slice(0, first)));
  const to = next === undefined ? Infinity : sum(widths.slice(0, next));
  // Right-aligned words get all room on their left, to end where their cell does. Others begin further left for want of it.
  const start = side === "right" ? from : Math.max(from, Math.min(left, to - wanted));
  const room = to - start;
  const isMisleading = wanted > room && cutsNumber(text, look, room);
  if (to - from <= width && !isMisleading) return undefined;
  line.writtenTo = Math.min(Math.max(start + wanted, left + width), to);
  const style = [
    start < left && `margin-left: ${start - left}px`,
    wanted > room && `min-width: ${room - measureInCell("", look) + measureBehind(look)}px; padding: 0`,
    isMisleading && "text-overflow: ellipsis",
  ].filter(Boolean);
  return style.length > 0 ? `<div style="${style.join("; ")}">${escape(text)}</div>` : escape(text);
}

function drawCell(cell: ShownCell, line: Line, lines: Line[]): string {
  const { text, color, span } = cell;
  const running = text && !cell.leastWidth ? runOn(cell, line, lines) : undefined;
  const classes = [...cell.classes, running && "runs-on"].filter(Boolean);
  const attributes = [
    classes.length > 0 && ` class="${classes.join(" ")}"`,
    span && ` rowspan="${span.shownRows.length}" colspan="${span.columnCount}"`,
    color && ` style="color: ${color}"`,
  ].filter(Boolean);
  return `<td${attributes.join("")}>${running ?? escape(text)}</td>`;
}

function countDays(files: Unzipped, { Workbook }: WorkBook): DayCount {
  if (Workbook?.WBProps?.date1904) return "from1904";
  const program = find(parsePart(files, "docProps/app.xml"), "Application")?.textContent ?? "";
  return /office\//i.test(program) ? "endless" : "from1900";
}

/** Programs that leave the computing to others store nothing for each formula, or 0. */
function isComputed(files: Unzipped, { Sheets }: WorkBook): boolean {
  const computing = find(parsePart(files, "xl/workbook.xml"), "calcPr");
  if (!/^(?:1|true)$/.test(computing?.getAttribute("fullCalcOnLoad") ?? "")) return true;
  const rows = Object.values(Sheets).flatMap((sheet) => (sheet["!data"] ?? []) as Row[]);
  const formulas = rows.flatMap((row) => row?.filter((cell) => cell?.f) ?? []);
  return formulas.length === 0 || formulas.some((cell) => cell?.v);
}

/** Draws one sheet after the other, until there is enough to look at. */
class SheetWriter {
  private cellsLeft = MOST_CELLS;
  private lettersLeft = MOST_LETTERS;
  /** The unit of columns' widths, at which the package that reads the cells only guesses. */
  private readonly digitWidth: number;
  private readonly parts: ReturnType<typeof findSheetParts>;
  private readonly days: DayCount;
  private readonly isComputed: boolean;
  private readonly completeChart: (chart: Document) => void;

  /** @param looks The declarations of each, by its number. */
  constructor(
    private readonly files: Unzipped,
    private readonly looks: string[],
    book: WorkBook,
  ) {
    this.parts = findSheetParts(files);
    this.days = countDays(files, book);
    const digitWidth = measureDigit(looks[0] ?? USUAL_FONT);
    // The programs that count days without an end don't round it.
    this.digitWidth = this.days === "endless" ? digitWidth : Math.round(digitWidth);
    this.isComputed = isComputed(files, book);
    this.completeChart = (chart) => fillPoints(chart, book.Sheets, this.isComputed);
  }

  /** A formula that nobody has computed yet shows itself. */
  private showFormula(cell: CellObject | undefined): CellObject {
    const isUncomputed = cell?.f && (cell.t === "z" || (!this.isComputed && cell.v === 0));
    return isUncomputed ? { t: "s", v: `=${cell.f}`, s: cell.s } : (cell ?? { t: "z" });
  }

  private readCell(cell: CellObject, span: Span | undefined, column: number): ShownCell {
    const { text: fullText, color } = formatCell(cell, this.days);
    const text = fullText.slice(0, MOST_LETTERS_IN_CELL);
    const number = Number.parseInt((cell.s as { fgColor?: { rgb?: string } } | undefined)?.fgColor?.rgb ?? "", 16);
    const look = this.looks[number] ?? USUAL_FONT;
    const classes = [this.looks[number] && `x${number}`, CLASS_OF_TYPE[cell.t]];
    const isText = !(cell.t in CLASS_OF_TYPE);
    const leastWidth = !isText || isNumber(text) ? measureInCell(text, look) : 0;
    const canRunOn = isText && !/pre-wrap|writing-mode/.test(look);
    return { text, color, look, classes, span, column, end: column + (span?.columnCount ?? 1), leastWidth, canRunOn };
  }

  /** In pixels, of the columns to which a sheet gives no width of their own. */
  private readUsualWidth(part: string): number {
    const head = strFromU8(this.files[part]?.subarray(0, SHEET_HEAD) ?? new Uint8Array(), true);
    const [looks = ""] = /<(?:\w+:)?sheetFormatPr\s[^>]*/.exec(head) ?? [];
    const read = (name: string) => Number(new RegExp(`\\s${name}="([^"]*)"`).exec(looks)?.[1]);
    const width = read("defaultColWidth");
    if (width > 0) return Math.round(width * this.digitWidth);
    // As many digits and the room beside them, in steps of 8 pixels.
    return Math.ceil(((read("baseColWidth") || 8) * this.digitWidth + 5) / 8) * 8;
  }

  write(name: string, sheet: WorkSheet): string {
    const part = this.parts.get(name) ?? "";
    // A sheet that is only a chart.
    if (!sheet["!data"]) {
      const drawings = drawOverSheet(this.files, this.completeChart, part, [], 0, [], []);
      return `<table>${drawings.map(([, cell]) => cell).join("")}</table>`;
    }
    const cells = Array.from((sheet["!data"] ?? []) as Row[]);
    // Looks alone can reach to the last of a million rows.
    const lastColumn = (row: Row) => row?.findLastIndex(isFilled) ?? -1;
    const merges = sheet["!merges"] ?? [];
    const ends = merges.map(({ e }) => e);
    const columnCount = Math.min(MOST_COLUMNS, 1 + Math.max(7, ...cells.map(lastColumn), ...ends.map(({ c }) => c)));
    const lastRow = Math.max(
      19,
      cells.findLastIndex((row) => lastColumn(row) >= 0),
      ...ends.map(({ r }) => r),
    );
    const rowCount = Math.min(MOST_ROWS, Math.floor(this.cellsLeft / columnCount), lastRow + 1);
    this.cellsLeft -= rowCount * columnCount;

    const usualWidth = this.readUsualWidth(part);
    const widths = Array.from({ length: columnCount }, (_, column) => {
      const { hidden, width } = sheet["!cols"]?.[column] ?? {};
      if (hidden) return 0;
      // The package gives null where the file names a column without its width.
      return typeof width === "number" ? Math.round(width * this.digitWidth) : usualWidth;
    });
    const heights = Array.from({ length: rowCount }, (_, row) => {
      const looks = sheet["!rows"]?.[row];
      // The package takes its points for pixels.
      return looks?.hidden ? 0 : looks?.hpt === undefined ? ROW_HEIGHT : looks.hpt * PIXELS_IN_POINT;
    });
    const spans = readSpans(sheet, heights, columnCount);
    const drawnWidths = [...widths];
    const drafts = heights.map((height, row): Line => {
      const joined = widths.map((_, column) => spans.get(`${row},${column}`));
      const contents = joined.map((span, column) => cells[span?.row ?? row]?.[span?.column ?? column]);
      const drawn = joined.flatMap((span, column) => {
        const isCovered = span && (span.shownRows[0] !== row || span.column !== column);
        if (!height || isCovered) return [];
        return [this.readCell(this.showFormula(contents[column]), span, column)];
      });
      return { drawn, contents, widths: drawnWidths, writtenTo: 0 };
    });
    // Before anything is drawn: columns also get wider for the words that go on over them.
    for (const line of drafts) for (const cell of line.drawn) fitNumber(cell, line, drafts);
    const rows: string[] = [];
    for (const [row, line] of drafts.entries()) {
      if (this.lettersLeft < 0) break;
      const drawn = line.drawn.map((cell) => drawCell(cell, line, drafts));
      rows.push(heights[row] ? `<tr style="height: ${heights[row]}px"><th>${row + 1}</th>${drawn.join("")}` : "");
      this.lettersLeft -= rows.at(-1)?.length ?? 0;
    }
    const rest = rows.length <= lastRow ? `<p class="left-out"></p>` : "";
    const columns = drawnWidths.map((width) => `<col style="width: ${width}px">`);
    const names = widths.map((_, column) => `<th>${utils.encode_col(column)}</th>`);
    const lines = [`<tr style="height: ${ROW_HEIGHT}px"><th></th>${names.join("")}`, ...rows];
    if (cells.some((row) => lastColumn(row) >= columnCount))
      lines[0] += `<td class="over"><div class="left-out beyond"></div></td>`;
    for (const [row, cell] of drawOverSheet(
      this.files,
      this.completeChart,
      part,
      widths,
      usualWidth,
      heights,
      drawnWidths,
    ))
      lines[Math.min(row, rows.length)] += cell;
    return `<table><colgroup><col style="width: 44px">${columns.join("")}</colgroup>${lines.join("")}</table>${rest}`;
  }
}

/**
 * A workbook as one table a sheet, with tabs that need no script.
 * @param old The bytes of a file that is no package. Only its values show.
 */
export function drawSheets(files: Unzipped, old?: Uint8Array): string {
  const looks = readCellLooks(files);
  if (old) for (const [id, code] of UNWRITTEN_FORMATS) SSF.load(code, id);
  const book = read(old ?? zipSync(files, { level: 0 }), {
    cellStyles: true,
    cellText: false,
    dense: true,
    // Pages and plain texts are often named as workbooks. Guesses at their values would change them.
    raw: true,
    sheetRows: MOST_ROWS + 1,
  });
  const { SheetNames, Sheets, Workbook } = book;
  const isShown = (name: string) => !!Sheets[name]?.["!data"] || Sheets[name]?.["!type"] === "chart";
  const shown = SheetNames.filter((name, index) => isShown(name) && !Workbook?.Sheets?.[index]?.Hidden);
  if (shown.length === 0) throw new Error("no sheets");
  const writer = new SheetWriter(files, looks, book);
  const sheets = shown.slice(0, MOST_SHEETS).map((name, index) => {
    const tab = `<label><input type="radio" name="tab"${index === 0 ? " checked" : ""}>${escape(name)}</label>`;
    return `<section><div>${writer.write(name, Sheets[name] as WorkSheet)}</div>${tab}</section>`;
  });
  const rules = looks.map((look, index) => `td.x${index} { ${look} }`);
  return `<style>${SHEET_LOOKS}${rules.join("\n")}</style>${sheets.join("")}`;
}
