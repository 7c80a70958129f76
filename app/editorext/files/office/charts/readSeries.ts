import { sum, upperFirst } from "es-toolkit";
import type { ReadColor } from "../openColors.ts";
import { child, find, findAll } from "../packageParts.ts";
import type { Kind, Label, Marker, Series, TextLook } from "./Chart.ts";
import {
  childrenOf,
  countPoints,
  descend,
  findFill,
  findFormat,
  findOwnFormat,
  isOn,
  readNumber,
  readNumbers,
  readOption,
  readPoints,
  readText,
  readTextLook,
  writeNumber,
} from "./chartParts.ts";
import { followTrend } from "./trendLines.ts";

const UNITS_IN_PIXEL = 9525;
const USUAL_LINE = 28_575;
const MOST_TRENDS = 5;
/** Each series takes as long as so many points. */
const POINTS_OF_SERIES = 50;
/** Of a theme. */
const ACCENTS = 6;

const MARKERS: Record<string, Marker> = {
  dash: "line",
  diamond: "rectRot",
  dot: "line",
  plus: "cross",
  square: "rect",
  star: "star",
  triangle: "triangle",
  x: "crossRot",
};
/** In turn, where the file leaves them to the program. */
const USUAL_MARKERS: Marker[] = ["rectRot", "rect", "triangle", "crossRot", "star", "circle"];

const SIDES: Record<string, Label["side"]> = {
  b: "below",
  ctr: "middle",
  inBase: "start",
  inEnd: "inside",
  l: "left",
  outEnd: "outside",
  r: "right",
  t: "above",
};

const USUAL_SIDES: Record<Kind, Label["side"]> = {
  area: "middle",
  bar: "outside",
  bubble: "right",
  doughnut: "middle",
  line: "right",
  pie: "fitting",
  radar: "outside",
  scatter: "right",
};

/** What its group and chart tell about a series. */
export interface SeriesContext {
  kind: Kind;
  group: Element;
  names: string[][];
  /** The number of the chart's style, which colours what has no colour of its own. */
  style: number;
  textLook: TextLook;
  isStacked: boolean;
  /** Whether each point has a colour of its own. */
  isColorful: boolean;
  readColor: ReadColor;
}

/** Greys, the theme's colours in turn, or one of these from dark to light. */
function readStyleColor(style: number, index: number, readColor: ReadColor): string {
  const hue = (style - 1) % 8;
  const mix = (color: string, other: string, share: number) => `color-mix(in srgb, ${color}, ${other} ${share}%)`;
  if (hue === 1) {
    const accent = readColor(undefined, `accent${(index % ACCENTS) + 1}`);
    return index < ACCENTS ? accent : mix(accent, "black", 40);
  }
  const lightness = [0, 40, 20, 60][index % 4] ?? 0;
  if (hue === 0) return mix("black", "white", lightness + 20);
  return mix(readColor(undefined, `accent${hue - 1}`), "white", lightness);
}

function readDash(line: Element | undefined, width: number): number[] {
  const dash = readOption(line, "prstDash") ?? "solid";
  if (dash === "solid") return [];
  return /dash/i.test(dash) ? [width * 4, width * 3] : [width, width];
}

function readMarker(series: Element, index: number, usualColor: string, { kind, group, readColor }: SeriesContext) {
  const shape = readOption(series, "marker", "symbol");
  const isUsual =
    kind === "scatter" || (kind === "radar" ? readOption(group, "radarStyle") === "marker" : isOn(group, "marker"));
  if (shape === "none" || (!shape && !isUsual)) return undefined;
  const looks = descend(series, "marker", "spPr");
  const fill = [findFill(looks), findFill(descend(looks, "ln"))].find((each) => each && each.localName !== "noFill");
  return {
    shape: shape ? (MARKERS[shape] ?? "circle") : (USUAL_MARKERS[index % USUAL_MARKERS.length] ?? "circle"),
    size: (readNumber(series, "marker", "size") || 6) * 1.3,
    color: fill ? readColor(fill, "tx1") : usualColor,
  };
}

/** The parts of a label, by the option that asks for them, and by the name that a text written by hand has for them. */
const PARTS = {
  showDataLabelsRange: "CELLRANGE",
  showSerName: "SERIESNAME",
  showCatName: "CATEGORYNAME",
  showVal: "VALUE",
  showPercent: "PERCENTAGE",
};

/** How labels are written. */
interface LabelForm {
  parts: string[];
  /** By hand, with fields between the words. */
  words?: Element[];
  format?: string;
  separator: string;
  look: TextLook;
  side: Label["side"];
}

/** @param usual That of the series, where a label of one point doesn't tell. */
function readLabelForm(label: Element, usual: LabelForm, readColor: ReadColor): LabelForm | undefined {
  if (isOn(label, "delete")) return undefined;
  const more = descend(label, "extLst", "ext");
  const words = child(label, "tx");
  return {
    parts: Object.entries(PARTS).flatMap(([option, part]) => (isOn(label, option) || isOn(more, option) ? part : [])),
    words: words && findAll(words, "t"),
    format: findOwnFormat(label) ?? usual.format,
    separator: child(label, "separator")?.textContent ?? usual.separator,
    look: readTextLook(child(label, "txPr") ?? words, usual.look, readColor),
    side: SIDES[readOption(label, "dLblPos") ?? ""] ?? usual.side,
  };
}

/** What the file writes at the points: told for all of a group or series, or for one point. */
function readLabels(series: Element, name: string, values: number[], context: SeriesContext): Series["labels"] {
  const { group, names, kind, isStacked, readColor, textLook } = context;
  const all = child(series, "dLbls") ?? child(group, "dLbls");
  if (!all) return [];
  const side = kind === "bar" && isStacked ? "middle" : USUAL_SIDES[kind];
  const usual: LabelForm = { parts: [], separator: ", ", look: textLook, side };
  const form = readLabelForm(all, usual, readColor);
  const own = new Map(
    childrenOf(all, "dLbl").map((label) => [readNumber(label, "idx"), readLabelForm(label, form ?? usual, readColor)]),
  );
  const usualFormat = findFormat(child(series, "val") ?? child(series, "yVal"));
  // Newer programs can take the texts from cells.
  const cells = readPoints(find(series, "dlblRangeCache"));
  const total = sum(values.map((value) => Math.abs(value) || 0));

  return values.map((value, at) => {
    const { parts = [], words, format, separator, look = textLook, side } = (own.has(at) ? own.get(at) : form) ?? {};
    if (Number.isNaN(value) || (parts.length === 0 && !words) || !side) return undefined;
    const write = (part: string | null | undefined) => {
      if (part === "CELLRANGE") return cells[at];
      if (part === "SERIESNAME") return name;
      if (part === "CATEGORYNAME") return names[at]?.[0];
      if (part === "VALUE") return writeNumber(value, format ?? usualFormat);
      return part === "PERCENTAGE"
        ? writeNumber(Math.abs(value) / total, format?.includes("%") ? format : "0%")
        : undefined;
    };
    const written = words?.map((run) => write(run.parentElement?.getAttribute("type")) ?? readText(run));
    return { text: written?.join("") ?? parts.map(write).filter(Boolean).join(separator), look, side };
  });
}

/** For each value, or of all together. */
const ERROR_TYPES: Record<string, (values: number[], amount: number) => number[] | number> = {
  fixedVal: (_, amount) => amount,
  percentage: (values, amount) => values.map((value) => Math.abs(value * amount) / 100),
  stdDev: (values, amount) => deviate(values) * amount,
  stdErr: (values) => deviate(values) / Math.sqrt(values.length),
};

function deviate(all: number[]): number {
  const values = all.filter((value) => !Number.isNaN(value));
  const mean = sum(values) / values.length;
  return Math.sqrt(sum(values.map((value) => (value - mean) ** 2)) / (values.length - 1));
}

function readErrors(series: Element, values: number[]): Series["errors"] {
  const bars = childrenOf(series, "errBars").find((each) => readOption(each, "errDir") !== "x");
  if (!bars) return [];
  const compute = ERROR_TYPES[readOption(bars, "errValType") ?? ""];
  const type = readOption(bars, "errBarType");
  const read = (name: string) => {
    if (type !== name && type !== "both") return 0;
    return compute?.(values, readNumber(bars, "val")) ?? readNumbers(child(bars, name));
  };
  const [below, above] = [read("minus"), read("plus")];
  const pick = (amounts: number[] | number, at: number) => (Array.isArray(amounts) ? amounts[at] : amounts) || 0;
  return values.map((_, at) => [pick(below, at), pick(above, at)]);
}

/** The lines that a file has its program draw through a series. */
export function readTrends(series: Element, own: Series, readColor: ReadColor): Series[] {
  const trends = childrenOf(series, "trendline").slice(0, MOST_TRENDS);
  countPoints(trends.length * own.values.length);
  return trends.map((trend) => {
    const type = readOption(trend, "trendlineType") ?? "linear";
    const line = descend(trend, "spPr", "ln");
    const places = own.places.some(Number.isFinite) ? own.places : own.values.map((_, at) => at + 1);
    const order = readNumber(trend, type === "movingAvg" ? "period" : "order") || 2;
    const width = Number(line?.getAttribute("w") ?? USUAL_LINE / 2) / UNITS_IN_PIXEL;
    const fill = findFill(line);
    const color = fill ? readColor(fill, "tx1") : own.color;
    return {
      ...own,
      name: descend(trend, "name")?.textContent ?? `${upperFirst(type)} (${own.name})`,
      values: followTrend(places, own.values, type, order),
      color,
      line: { color, width, dash: readDash(line, width) },
      isSmooth: type !== "linear" && type !== "movingAvg",
      marker: undefined,
      errors: [],
      labels: [],
    };
  });
}

export function readSeries(series: Element, context: SeriesContext): Series {
  countPoints(POINTS_OF_SERIES);
  const { kind, group, readColor, style, isColorful } = context;
  const index = readNumber(series, "idx") || 0;
  const values = readNumbers(child(series, "val") ?? child(series, "yVal"));
  const title = child(series, "tx");
  const name = title && (readPoints(title)[0] ?? readText(title).trim());

  const looks = child(series, "spPr");
  const fill = findFill(looks);
  const line = descend(looks, "ln");
  const lineFill = findFill(line);
  const width = Number(line?.getAttribute("w") ?? USUAL_LINE) / UNITS_IN_PIXEL;
  const isLine = /^(?:line|radar|scatter)$/.test(kind);
  const isGround = !isLine || readOption(group, "radarStyle") === "filled";
  const seen = (isGround ? [fill, lineFill] : [lineFill, fill]).find((each) => each && each.localName !== "noFill");
  const styleColor = readStyleColor(style, index, readColor);
  const color = seen ? readColor(seen, "tx1") : styleColor;
  // Those of stocks are points between which other lines run.
  const usualLine = isLine && group.localName !== "stockChart" ? color : "transparent";
  const fillColor = fill ? readColor(fill, "tx1") : styleColor;
  const ownFills = new Map(
    childrenOf(series, "dPt").flatMap((point) => {
      const own = findFill(child(point, "spPr"));
      return own ? [[readNumber(point, "idx"), readColor(own, "tx1")]] : [];
    }),
  );
  const points = ownFills.size > 0 || isColorful ? values : [0];
  return {
    name: name ?? `Series ${index + 1}`,
    isNamed: !!name,
    values,
    places: readNumbers(child(series, "xVal")),
    sizes: readNumbers(child(series, "bubbleSize")),
    color,
    fills: points.map(
      (_, at) => ownFills.get(at) ?? (isColorful && !fill ? readStyleColor(style, at, readColor) : fillColor),
    ),
    line: { color: lineFill ? readColor(lineFill, "tx1") : usualLine, width, dash: readDash(line, width) },
    isSmooth: isOn(series, "smooth"),
    marker: isLine ? readMarker(series, index, color, context) : undefined,
    errors: readErrors(series, values),
    labels: readLabels(series, name ?? "", values, context),
  };
}
