// Turns a chart of an office file into one of the library that draws charts, by the values that the file last showed.
import type {
  ChartConfiguration,
  ChartDataset,
  ChartType,
  LayoutPosition,
  LegendItem,
  Plugin,
  Point,
  Scale,
} from "chart.js";
import { sum, zip } from "es-toolkit";
import { formatCell } from "./formatCell.ts";
import type { ReadColor } from "./openColors.ts";
import { child, find, findAll } from "./packageParts.ts";

const MOST_POINTS = 10_000;

/** By the file's names for kinds of series, some of which have a deep form, too. */
const TYPES: Record<string, ChartType> = {
  areaChart: "line",
  barChart: "bar",
  bubbleChart: "bubble",
  doughnutChart: "doughnut",
  lineChart: "line",
  ofPieChart: "pie",
  pieChart: "pie",
  radarChart: "radar",
  scatterChart: "scatter",
};
const SIDES: Record<string, LayoutPosition> = { b: "bottom", l: "left", t: "top" };
const SHARE = "0%";
const LARGEST_BUBBLE = 30;
/** Of the largest value. An axis whose least value is larger needn't begin at zero. */
const LEAST_NEAR_ZERO = 5 / 6;

const childrenOf = (parent: Element, name: string) =>
  [...parent.children].filter(({ localName }) => localName === name);
const readValue = (parent: Element | undefined, name: string) =>
  (parent && child(parent, name))?.getAttribute("val") ?? undefined;
const isOn = (parent: Element | undefined, name: string) => /^(?:1|true)$/.test(readValue(parent, name) ?? "");

const writeNumber = (value: number, format?: string | null) =>
  formatCell({ t: "n", v: value, z: format ?? "General" }, "from1900").text;

/** In their places, some of which can be empty. Of names in several levels those next to the values. */
function readPoints(source: Element | undefined): string[] {
  const texts: string[] = [];
  for (const point of source ? findAll(find(source, "lvl") ?? source, "pt") : []) {
    const place = Number(point.getAttribute("idx"));
    if (place < MOST_POINTS) texts[place] = find(point, "v")?.textContent.trim() ?? "";
  }
  return Array.from(texts, (text) => text ?? "");
}

const readNumbers = (source: Element | undefined) =>
  readPoints(source).map((text) => (text ? Number(text) : Number.NaN));

function readNames(source: Element | undefined): string[] {
  const format = source && find(source, "formatCode")?.textContent;
  return readPoints(source).map((text) => (format && text ? writeNumber(Number(text), format) : text));
}

const findFill = (looks: Element | undefined) =>
  [...(looks?.children ?? [])].find(({ localName }) => localName.endsWith("Fill"));

/** Lines have one colour, and all else can have one for each point. */
function readLooks(series: Element, isLine: boolean, isPie: boolean, count: number, readColor: ReadColor) {
  const accent = (place: number) => `accent${(place % 6) + 1}`;
  const usual = accent(Number(readValue(series, "idx") ?? 0));
  const looks = child(series, "spPr");
  const line = findFill(looks && child(looks, "ln"));
  if (isLine) {
    const marker = child(series, "marker");
    const showLine = line?.localName !== "noFill";
    const color = readColor(showLine ? line : findFill(marker && child(marker, "spPr")), usual);
    const pointRadius = readValue(marker, "symbol") === "none" ? 0 : 4;
    return { fill: false, showLine, pointRadius, borderColor: color, backgroundColor: color };
  }
  const own = new Map(childrenOf(series, "dPt").map((point) => [readValue(point, "idx"), child(point, "spPr")]));
  const backgroundColor = Array.from({ length: count }, (_, at) =>
    readColor(findFill(own.get(String(at))) ?? findFill(looks), isPie ? accent(at) : usual),
  );
  return { backgroundColor, borderColor: readColor(line, "bg1"), borderWidth: isPie || line ? 1 : 0 };
}

function readAxis(axis: Element | undefined) {
  const title = (axis && child(axis, "title")?.textContent) ?? "";
  const hasLines = !!axis && !!child(axis, "majorGridlines");
  return { title: { display: !!title, text: title }, grid: { color: "#8884", drawOnChartArea: hasLines } };
}

function readValueAxis(axis: Element | undefined, isShare = false) {
  const format = isShare ? SHARE : axis && child(axis, "numFmt")?.getAttribute("formatCode");
  const scaling = axis && child(axis, "scaling");
  const isEven = !readValue(scaling, "logBase");
  // The library chooses the ends that are no number.
  const [min, max] = [Number(readValue(scaling, "min")), Number(readValue(scaling, "max"))];
  return {
    ...readAxis(axis),
    type: isEven ? "linear" : "logarithmic",
    min,
    max,
    afterDataLimits(scale: Scale) {
      if (isEven && Number.isNaN(min) && scale.min > 0 && scale.min < scale.max * LEAST_NEAR_ZERO) scale.min = 0;
    },
    ticks: { autoSkip: false, maxTicksLimit: 7, callback: (value: number) => writeNumber(value, format) },
  };
}

/** What the file writes at the points of a series. */
function readLabels(group: Element, series: Element, values: number[], names: string[]): string[] {
  const labels = child(series, "dLbls") ?? child(group, "dLbls");
  const format = labels && child(labels, "numFmt")?.getAttribute("formatCode");
  const usualFormat = find(child(series, "val") ?? series, "formatCode")?.textContent;
  const total = sum(values);
  return values.map((value, at) =>
    [
      isOn(labels, "showCatName") && names[at],
      isOn(labels, "showVal") && !Number.isNaN(value) && writeNumber(value, format ?? usualFormat),
      isOn(labels, "showPercent") && writeNumber(value / total, SHARE),
    ]
      .filter(Boolean)
      .join(" "),
  );
}

const writeLabels = (labels: string[][]): Plugin => ({
  id: "labels",
  afterDatasetsDraw(chart) {
    const { ctx: brush } = chart;
    Object.assign(brush, { textAlign: "center", lineWidth: 3, strokeStyle: "white", fillStyle: "black" });
    for (const [set, texts] of labels.entries())
      for (const [at, element] of chart.getDatasetMeta(set).data.entries()) {
        const { x, y } = (element as unknown as { getCenterPoint(): Point }).getCenterPoint();
        brush.strokeText(texts[at] ?? "", x, y);
        brush.fillText(texts[at] ?? "", x, y);
      }
  },
});

/** @returns Nothing for the few kinds that the library doesn't know. */
export function readChart(space: Document, readColor: ReadColor): ChartConfiguration | undefined {
  const chart = find(space, "chart");
  const plot = find(space, "plotArea");
  const groups = [...(plot?.children ?? [])].filter(({ localName }) => localName.endsWith("Chart"));
  const typeOf = ({ localName }: Element) => TYPES[localName.replace("3D", "")];
  const [first] = groups;
  if (!chart || !plot || !first || !groups.every(typeOf)) return undefined;

  const axes = new Map([...plot.children].map((axis) => [readValue(axis, "axId"), axis]));
  const isAcross = readValue(first, "barDir") === "bar";
  const [along, up] = isAcross ? ["y", "x"] : ["x", "y"];
  const names = readNames(find(first, "cat"));
  const scales: Record<string, object> = {};
  const datasets: ChartDataset[] = [];
  const labels: string[][] = [];
  for (const [index, group] of groups.entries()) {
    const type = typeOf(group) as ChartType;
    const grouping = readValue(group, "grouping") ?? "";
    const isShare = grouping === "percentStacked";
    const isStacked = /stacked/i.test(grouping);
    const isArea = group.localName.startsWith("area");
    const isLine = !isArea && /^(?:line|radar|scatter)$/.test(type);
    const isPie = type === "pie" || type === "doughnut";
    const hasPlaces = type === "scatter" || type === "bubble";
    // Of several series a pie shows the first.
    const series = childrenOf(group, "ser").slice(0, type === "pie" ? 1 : undefined);
    const values = series.map((each) => readNumbers(child(each, "val") ?? child(each, "yVal")));
    const totals = zip(...values).map((each) => sum(each.map((value) => Math.abs(value || 0))));

    const [alongAxis, upAxis] = childrenOf(group, "axId").map((id) => axes.get(id.getAttribute("val") ?? ""));
    const scale = `${up}${readValue(upAxis, "axId")}`;
    if (upAxis && type !== "radar") {
      const isReversed = readValue(alongAxis && child(alongAxis, "scaling"), "orientation") === "maxMin";
      scales[along] ??= {
        ...(alongAxis?.localName === "valAx" ? readValueAxis(alongAxis) : readAxis(alongAxis)),
        // From below, where the library begins above.
        reverse: isAcross !== isReversed,
      };
      const position = index > 0 ? (isAcross ? "top" : "right") : undefined;
      scales[scale] ??= {
        axis: up,
        stacked: !hasPlaces,
        ...(position && { position }),
        ...readValueAxis(upAxis, isShare),
      };
    }
    for (const [at, each] of series.entries()) {
      const name = child(each, "tx");
      const own = values[at] ?? [];
      const places = readNumbers(child(each, "xVal"));
      const hasNumbers = places.some((place) => !Number.isNaN(place));
      const sizes = readNumbers(child(each, "bubbleSize"));
      const largest = Math.max(...sizes);
      const data = own.map((value, point) => {
        const size = Math.sqrt((sizes[point] ?? 0) / largest);
        if (hasPlaces) return { x: hasNumbers ? places[point] : point + 1, y: value, r: LARGEST_BUBBLE * size };
        return isShare ? value / (totals[point] || 1) : value;
      });
      labels.push(readLabels(group, each, own, names));
      datasets.push({
        type,
        label: name && find(name, "v")?.textContent,
        data,
        ...readLooks(each, isLine, isPie, own.length, readColor),
        ...(isArea && { fill: true, pointRadius: 0 }),
        ...(hasPlaces && { clip: LARGEST_BUBBLE }),
        ...(scales[scale] && { [`${up}AxisID`]: scale }),
        // What isn't stacked is a stack of its own.
        ...(!isPie && { stack: isStacked ? String(index) : `${index}.${at}` }),
        // The least lies above all others: lines, and the last of the areas that aren't stacked.
        order: isLine ? -Infinity : isArea && !isStacked ? -at : 0,
      } as ChartDataset);
    }
  }
  const count = Math.max(...datasets.map(({ data }) => data.length));
  const legend = child(chart, "legend");
  const unnamed = legend && childrenOf(legend, "legendEntry").filter((entry) => isOn(entry, "delete"));
  const unnamedPlaces = new Set(unnamed?.map((entry) => readValue(entry, "idx")));
  const words = findAll(child(chart, "title") ?? legend ?? chart, "t").map(({ textContent }) => textContent);
  const usualTitle = datasets.length === 1 && !isOn(chart, "autoTitleDeleted") ? datasets[0]?.label : "";
  const title = words.join("") || usualTitle;
  return {
    type: typeOf(first),
    data: { labels: Array.from({ length: count }, (_, at) => names[at] ?? String(at + 1)), datasets },
    options: {
      indexAxis: along,
      scales,
      plugins: {
        legend: {
          display: !!legend,
          position: SIDES[readValue(legend, "legendPos") ?? ""] ?? "right",
          labels: {
            filter: ({ datasetIndex, index }: LegendItem & { index?: number }) =>
              !unnamedPlaces.has(String(datasetIndex ?? index)),
          },
        },
        title: { display: !!title, text: title },
      },
    },
    plugins: [writeLabels(labels)],
  } as ChartConfiguration;
}
