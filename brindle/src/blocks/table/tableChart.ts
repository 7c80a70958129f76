// The chart below a table that has the flag for it, drawn from the table's own cells.
import type { Chart, ChartConfiguration } from "chart.js";
import { range } from "es-toolkit";
import { boxToText } from "../../../../commons/index.ts";
import { toError } from "../../interface/errors.ts";
import type { Editor } from "../../editor/Editor.ts";
import { findEditor } from "../../editor/registry.ts";
import { t } from "../../locale/i18n.ts";
import { createElement } from "../../utils/elements.ts";
import { loadChartLibrary } from "../../utils/loadChartLibrary.ts";
import { getBlockPlainText, readBlockText } from "../blockData.ts";
import { getBlockToolsContainer } from "../blockElement.ts";
import { isBoxData } from "../box/boxData.ts";
import { hasTableFlag, readCellLook, setTableFlag } from "./cellFormatting.ts";
import { readChartData, type TableChartType } from "./chartData.ts";
import { getGrid } from "./tableElement.ts";
import { getBlocksInCells } from "./TableSelection.ts";

const REDRAW_DELAY_MS = 1000;

interface ShownChart {
  chart: Chart;
  type: TableChartType;
  holder: HTMLElement;
}

/** By table block. The library keeps every chart until it is destroyed, so those of tables that have gone are too. */
const charts = new Map<HTMLElement, ShownChart>();
const sweepingEditors = new WeakSet<Editor>();
const pendingDraws = new WeakMap<HTMLElement, () => void>();
/** Tables whose chart somebody has just switched on. */
const awaited = new WeakSet<HTMLElement>();

function removeChart(block: HTMLElement): void {
  const shown = charts.get(block);
  charts.delete(block);
  shown?.chart.destroy();
  shown?.holder.remove();
}

function removeOrphans(): void {
  for (const block of charts.keys()) if (!block.isConnected) removeChart(block);
}

/** The colour at a third of its opacity, in a form that the library can read. */
function fade(color: string): string {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return color;
  context.fillStyle = color;
  context.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(0, 0, 1, 1).data;
  return `#${[red, green, blue, Math.floor(alpha / 3)].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
}

/** The background of the row's first cell, else the next of the editor's colours. */
function getRowColor(editor: Editor, block: HTMLElement, row: number): string {
  const background = readCellLook(block, getGrid(block).getRealCell({ row, col: 0 }).cellId, "background");
  const own = background && getComputedStyle(editor.rootElement).getPropertyValue(`--${background}`).trim();
  const { colors } = editor.options;
  return own && own !== "transparent" ? own : (colors[(row - 1) % colors.length] ?? "");
}

/** With what mentions, dates and formulas say. A line break is a blank. */
function readName(block: HTMLElement): string {
  const texts = readBlockText(block).ops.map((op) => (isBoxData(op) && boxToText(op.attributes)) || op.insert);
  return texts.join("");
}

function createConfig(editor: Editor, block: HTMLElement): ChartConfiguration<TableChartType> {
  const grid = getGrid(block);
  // A date is no number, and a mention must not hide the one behind it.
  const readText = (row: number, col: number) =>
    getBlocksInCells(block, [grid.getRealCell({ row, col })])
      .map(row === 0 || col === 0 ? readName : getBlockPlainText)
      .join("\n");
  const texts = range(grid.rowCount).map((row) => range(grid.colCount).map((col) => readText(row, col)));
  const { type, labels, series } = readChartData(texts);
  const { colors } = editor.options;
  // The legend of a pie names its parts, which could not be told apart in their row's colour.
  const partColors = labels.map((_label, part) => colors[part % colors.length] ?? "");
  const datasets = series.map((values, index) => {
    if (type === "pie")
      return { ...values, borderColor: partColors, backgroundColor: partColors.map(fade), borderWidth: 2 };
    const borderColor = getRowColor(editor, block, index + 1);
    return { ...values, borderColor, backgroundColor: fade(borderColor), borderWidth: 2 };
  });
  const onClick = () => editor.selectBlock(block, 0, -1);
  return { type, data: { labels, datasets }, options: { onClick, maintainAspectRatio: false } };
}

async function drawChart(block: HTMLElement): Promise<void> {
  const editor = findEditor(block);
  if (!editor || !hasTableFlag(block, "chart")) return;
  const Library = await loadChartLibrary(editor.options.cdn);
  removeOrphans();
  if (!block.isConnected || !hasTableFlag(block, "chart")) return;

  const config = createConfig(editor, block);
  const shown = charts.get(block);
  if (shown?.type === config.type) {
    shown.chart.data = config.data;
    return shown.chart.update("none");
  }
  removeChart(block);
  const holder = createElement("div", ["editor-table-chart"], getBlockToolsContainer(block, true));
  const canvas = createElement("canvas", ["editor-chartjs-canvas"], holder);
  Object.assign(canvas, { role: "img", ariaLabel: t("table.abstract") });
  charts.set(block, { chart: new Library(canvas, config) as Chart, type: config.type, holder });
  // Below a long table it would come unseen.
  if (awaited.delete(block)) holder.scrollIntoView({ block: "nearest" });
  if (!sweepingEditors.has(editor)) editor.own(removeOrphans);
  sweepingEditors.add(editor);
}

/** Shows, removes or redraws the chart as the table's data asks. A chart that shows already waits for a pause. */
export function updateChart(editor: Editor, block: HTMLElement, isWanted: boolean): void {
  pendingDraws.get(block)?.();
  if (!isWanted) return removeChart(block);
  // The table stays as it is, and the next change tries again.
  const draw = () =>
    drawChart(block).catch((error) => console.warn(`failed to draw a chart: ${toError(error).message}`));
  pendingDraws.set(block, editor.later(draw, charts.has(block) ? REDRAW_DELAY_MS : 0));
}

export function toggleChart(block: HTMLElement): void {
  const isWanted = !hasTableFlag(block, "chart");
  if (isWanted) awaited.add(block);
  setTableFlag(block, "chart", isWanted);
}
