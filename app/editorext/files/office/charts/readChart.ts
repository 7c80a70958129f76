import type { ReadColor } from "../openColors.ts";
import { child, find } from "../packageParts.ts";
import type { Axis, Chart, Group, Kind, Legend, Series, TextLook, Words } from "./Chart.ts";
import {
  childrenOf,
  descend,
  findFill,
  findFormat,
  findOwnFormat,
  isOn,
  readNumber,
  readNumbers,
  readOption,
  readPoints,
  readTextLook,
  readWords,
  writeNumber,
} from "./chartParts.ts";
import { placeByDate } from "./placeByDate.ts";
import { readSeries, readTrends } from "./readSeries.ts";

/** By the file's names for them, some of which have a deep form, too. */
const KINDS: Record<string, Kind> = {
  areaChart: "area",
  barChart: "bar",
  bubbleChart: "bubble",
  doughnutChart: "doughnut",
  lineChart: "line",
  ofPieChart: "pie",
  pieChart: "pie",
  radarChart: "radar",
  scatterChart: "scatter",
  stockChart: "line",
};
const AT_GAPS: Record<string, Chart["atGap"]> = { span: "goOn", zero: "fall" };
const SIDES: Record<string, Legend["side"]> = { b: "bottom", l: "left", t: "top" };
/** An axis can count in them. */
const UNITS: Record<string, number> = {
  hundreds: 1e2,
  thousands: 1e3,
  tenThousands: 1e4,
  hundredThousands: 1e5,
  millions: 1e6,
  tenMillions: 1e7,
  hundredMillions: 1e8,
  billions: 1e9,
  trillions: 1e12,
};
const SHORT_DATE = "m/d/yy";
/** More than any program lets a chart have. */
const MOST_SERIES = 255;
const MOST_PARTS = 10;
/** The charts of these styles are light on dark. */
const FIRST_DARK_STYLE = 41;

/** Of a chart that doesn't tell, by the program that shows it. */
export interface UsualLooks {
  /** In pixels. */
  textSize: number;
  ground: string;
  frame: string;
}

const readUnit = (axis: Element | undefined) =>
  UNITS[readOption(axis, "dispUnits", "builtInUnit") ?? ""] ?? (readNumber(axis, "dispUnits", "custUnit") || 1);

/** In one or several levels, those next to the values first. */
function readNames(source: Element | undefined, format: string | undefined): string[][] {
  const levels = source ? [...source.getElementsByTagNameNS("*", "lvl")] : [];
  const [nearest = [], ...others] = (levels.length > 0 ? levels : [source]).map(readPoints);
  const write = (name: string) => (format && name && Number.isFinite(+name) ? writeNumber(+name, format) : name);
  return nearest.map((name, at) => [write(name), ...others.flatMap((names) => names[at] || [])]);
}

class ChartReader {
  private readonly chart: Element;
  private readonly looks: Element | undefined;
  private readonly style: number;
  private readonly textLook: TextLook;
  private readonly axes: Map<string | undefined, Element>;

  constructor(
    { documentElement: space }: Document,
    plot: Element,
    private readonly readColor: ReadColor,
    private readonly usual: UsualLooks,
  ) {
    this.chart = plot.parentElement as Element;
    this.looks = child(space, "spPr");
    // Newer programs number the same styles from 101.
    this.style = (Number(find(space, "style")?.getAttribute("val")) || 2) % 100;
    const color = this.readColor(undefined, this.isDark ? "bg1" : "tx1");
    const usualLook: TextLook = { color, size: usual.textSize, weight: "normal" };
    this.textLook = readTextLook(child(space, "txPr"), usualLook, this.readColor);
    this.axes = new Map([...plot.children].map((axis) => [readOption(axis, "axId"), axis]));
  }

  private get isDark() {
    return this.style >= FIRST_DARK_STYLE;
  }

  private readLineColor(lines: Element | undefined, usual: string): string | undefined {
    const fill = findFill(descend(lines, "spPr", "ln"));
    return lines && (fill ? this.readColor(fill, "tx1") : usual);
  }

  /** With the unit in which the axis counts, where the file shows that. */
  private readAxisTitle(axis: Element | undefined): Words | undefined {
    const look: TextLook = { ...this.textLook, weight: "bold" };
    const title = readWords(descend(axis, "title"), look, this.readColor);
    const unit = descend(axis, "dispUnits", "dispUnitsLbl");
    if (!unit) return title;
    const written = readWords(unit, look, this.readColor)?.lines ?? [`× ${writeNumber(readUnit(axis), "#,##0")}`];
    return { look, ...title, lines: [...(title?.lines ?? []), ...written] };
  }

  private readAxis(axis: Element | undefined, other: Element | undefined): Axis {
    const isReversed = (each: Element | undefined) => readOption(each, "scaling", "orientation") === "maxMin";
    const unit = readUnit(axis);
    const format = descend(axis, "numFmt")?.getAttribute("formatCode") ?? undefined;
    return {
      id: readOption(axis, "axId") ?? "",
      title: this.readAxisTitle(axis),
      isShown: !isOn(axis, "delete") && readOption(axis, "tickLblPos") !== "none",
      look: readTextLook(descend(axis, "txPr"), this.textLook, this.readColor),
      lineColor: this.readLineColor(descend(axis, "majorGridlines"), "#8884"),
      isFar: (readOption(axis, "crosses") === "max") !== isReversed(other),
      isReversed: isReversed(axis),
      isLogarithmic: !!readOption(axis, "scaling", "logBase"),
      isTight: readOption(other, "crossBetween") === "midCat",
      least: readNumber(axis, "scaling", "min"),
      most: readNumber(axis, "scaling", "max"),
      step: readNumber(axis, "majorUnit"),
      write: (value) => writeNumber(value / unit, format),
    };
  }

  /** That of the places, and that of the values. Some programs name them the other way round. */
  private findAxes(part: Element | undefined): (Element | undefined)[] {
    const ids = part ? childrenOf(part, "axId").map((id) => id.getAttribute("val") ?? "") : [];
    const [first, second] = ids.map((id) => this.axes.get(id));
    return first?.localName === "valAx" && second?.localName !== "valAx" ? [second, first] : [first, second];
  }

  private readGroups(part: Element, kind: Kind, names: string[][]): Group[] {
    const grouping = readOption(part, "grouping") ?? "";
    const isStacked = /stacked/i.test(grouping);
    const [along, up] = this.findAxes(part);
    // Of several series a pie shows the first.
    const series = childrenOf(part, "ser").slice(0, kind === "pie" ? 1 : undefined);
    const isSingle = series.length === 1 && (kind === "bar" || kind === "bubble");
    const isColorful = kind === "pie" || kind === "doughnut" || (isSingle && readOption(part, "varyColors") === "1");
    const { readColor, style, textLook } = this;
    const context = { kind, group: part, names, style, textLook, isStacked, isColorful, readColor };
    const changes = child(part, "upDownBars");
    const readChange = (name: string, usual: string) => readColor(findFill(descend(changes, name, "spPr")), usual);
    const own = series.map((each) => readSeries(each, context));
    const group: Group = {
      kind,
      isAcross: readOption(part, "barDir") === "bar",
      stacking: grouping === "percentStacked" ? "share" : isStacked ? "sum" : "none",
      along: this.readAxis(along, up),
      up: this.readAxis(up, along),
      series: own,
      isColorful,
      gap: (readNumber(part, "gapWidth") || 150) / 100,
      overlap: (readNumber(part, "overlap") || 0) / 100,
      isFilled: readOption(part, "radarStyle") === "filled",
      hole: readNumber(part, "holeSize") || 50,
      start: readNumber(part, "firstSliceAng") || 0,
      rangeColor: this.readLineColor(child(part, "hiLowLines"), textLook.color),
      changeColors: changes && [readChange("upBars", "bg1"), readChange("downBars", "tx1")],
    };
    const trends = series.flatMap((each, at) => readTrends(each, own[at] as Series, readColor));
    if (trends.length === 0) return [group];
    const trendKind = kind === "scatter" || kind === "bubble" ? "scatter" : "line";
    const plain = { stacking: "none", isColorful: false, rangeColor: undefined, changeColors: undefined } as const;
    return [group, { ...group, ...plain, kind: trendKind, series: trends }];
  }

  private readLegend(): Legend | undefined {
    const legend = child(this.chart, "legend");
    if (!legend) return undefined;
    const leftOut = childrenOf(legend, "legendEntry").filter((entry) => isOn(entry, "delete"));
    return {
      side: SIDES[readOption(legend, "legendPos") ?? ""] ?? "right",
      look: readTextLook(child(legend, "txPr"), this.textLook, this.readColor),
      leftOut: new Set(leftOut.map((entry) => readNumber(entry, "idx"))),
    };
  }

  /** That of a single series also stands over a chart without a title of its own. */
  private readTitle(groups: Group[]) {
    const title = child(this.chart, "title");
    const usualLook: TextLook = { ...this.textLook, size: this.textLook.size * 1.2, weight: "bold" };
    const written = readWords(title, usualLook, this.readColor);
    const [only, second] = groups.flatMap(({ series }) => series);
    if (written || second || !only?.isNamed || isOn(this.chart, "autoTitleDeleted")) return written;
    return { lines: [only.name], look: readTextLook(title, usualLook, this.readColor) };
  }

  read(parts: Element[], kinds: Kind[]): Chart {
    const source = parts.flatMap((part) => childrenOf(part, "ser").flatMap((series) => child(series, "cat") ?? []))[0];
    const [axis] = this.findAxes(parts[0]);
    const isDated = axis?.localName === "dateAx";
    const ownFormat = findOwnFormat(axis) ?? findFormat(source);
    const format = isDated && (ownFormat ?? "General") === "General" ? SHORT_DATE : ownFormat;
    const names = readNames(source, format);
    const groups = parts.flatMap((part, index) => this.readGroups(part, kinds[index] as Kind, names));
    const fill = findFill(this.looks);
    const frame = findFill(descend(this.looks, "ln"));
    const chart: Chart = {
      title: this.readTitle(groups),
      legend: this.readLegend(),
      ground: fill || this.isDark ? this.readColor(fill, "tx1") : this.usual.ground,
      frame: frame ? this.readColor(frame, "tx1") : this.usual.frame,
      textLook: this.textLook,
      names,
      groups,
      atGap: AT_GAPS[readOption(this.chart, "dispBlanksAs") ?? ""] ?? "break",
    };
    return isDated ? placeByDate(chart, readNumbers(source), (day) => writeNumber(day, format)) : chart;
  }
}

/** @returns Nothing for the few kinds that aren't known. */
export function readChart(space: Document, readColor: ReadColor, usual: UsualLooks): Chart | undefined {
  const plot = find(space, "plotArea");
  const parts = [...(plot?.children ?? [])].filter(({ localName }) => localName.endsWith("Chart"));
  const kinds = parts.flatMap(({ localName }) => KINDS[localName.replace("3D", "")] ?? []);
  const seriesCount = parts.flatMap((part) => childrenOf(part, "ser")).length;
  if (!plot || kinds.length < parts.length || seriesCount === 0) return undefined;
  if (seriesCount > MOST_SERIES || parts.length > MOST_PARTS) return undefined;
  return new ChartReader(space, plot, readColor, usual).read(parts, kinds);
}
