// Turns a chart into one of the library that draws charts.
import type { ChartConfiguration, ChartDataset, ChartType, LegendItem, Scale } from "chart.js";
import { sum, zip } from "es-toolkit";
import type { Axis, Chart, Group, Kind, Series, TextLook } from "./Chart.ts";
import { drawErrors, drawGround, drawLabels, drawRanges } from "./chartMarks.ts";
import { composeNames, largestOf, type Names } from "./composeNames.ts";
import { FONTS, measureText, wrapText } from "./wrapText.ts";

/** Of the chart's shorter side. */
const LARGEST_BUBBLE = 1 / 8;
/** Beyond the values, for their labels: a share of the axis. */
const ROOM = 1 / 20;
/** Of the largest value. An axis whose least value is larger needn't begin at zero. */
const LEAST_NEAR_ZERO = 5 / 6;
const USUAL_TICKS = 7;
const MOST_TICKS = 50;
const MOST_MEASURED = 200;

const TYPES: Record<Kind, ChartType> = {
  area: "line",
  bar: "bar",
  bubble: "bubble",
  doughnut: "doughnut",
  line: "line",
  pie: "pie",
  radar: "radar",
  scatter: "scatter",
};
/** Lines lie over bars, and these over areas. */
const LAYERS: Partial<Record<Kind, number>> = { area: 2000, bar: 1000 };

const toFont = ({ size, weight }: TextLook) => ({ family: FONTS, size, weight });
const isRound = ({ kind }: Group) => kind === "pie" || kind === "doughnut";
const hasPlaces = ({ kind }: Group) => kind === "scatter" || kind === "bubble";
/** Places begin on the left and below, where the library begins on the left and above. */
const isBackwards = ({ isAcross, along }: Group) => isAcross !== along.isReversed;

/** @param offset Whether values lie between the lines across the chart. */
function composeAxis(axis: Axis, side: "x" | "y", offset = false) {
  const { title, look, lineColor, isShown } = axis;
  return {
    axis: side,
    offset,
    display: isShown || !!lineColor,
    position: side === "x" ? (axis.isFar ? "top" : "bottom") : axis.isFar ? "right" : "left",
    title: { display: !!title, text: title?.lines, color: title?.look.color, font: title && toFont(title.look) },
    grid: {
      offset,
      color: lineColor,
      drawOnChartArea: !!lineColor,
      drawTicks: isShown,
      borderColor: isShown ? "#8888" : "transparent",
    },
    // Measuring thousands of names would take longer than drawing the chart.
    ticks: { display: isShown, color: look.color, font: toFont(look), sampleSize: MOST_MEASURED },
  };
}

function composeValueAxis(axis: Axis, side: "x" | "y") {
  const { least, most, step, isLogarithmic } = axis;
  const composed = composeAxis(axis, side);
  const hasStep = step > 0 && (most - least) / step < MOST_TICKS;
  return {
    ...composed,
    type: isLogarithmic ? "logarithmic" : "linear",
    // Else the library chooses.
    ...(!Number.isNaN(least) && { min: least }),
    ...(!Number.isNaN(most) && { max: most }),
    reverse: axis.isReversed,
    afterDataLimits(scale: Scale) {
      const isFarFromZero = scale.min > scale.max * LEAST_NEAR_ZERO;
      if (isLogarithmic) return;
      if (Number.isNaN(least) && scale.min > 0 && !isFarFromZero) scale.min = 0;
      const room = (scale.max - scale.min) * ROOM;
      if (Number.isNaN(most) && scale.max > 0) scale.max += room;
      if (Number.isNaN(least) && scale.min < 0) scale.min -= room;
    },
    afterBuildTicks(scale: Scale) {
      if (isLogarithmic) scale.ticks = scale.ticks.filter(({ value }) => Number.isInteger(Math.log10(value)));
    },
    ticks: {
      ...composed.ticks,
      autoSkip: false,
      ...(hasStep ? { stepSize: step } : { maxTicksLimit: USUAL_TICKS }),
      callback: (value: number) => axis.write(value),
    },
  };
}

function composeScales(groups: Group[], { size, hasRoom }: Names) {
  const scales: Record<string, object> = {};
  const isPiled = groups.some(({ kind, stacking }) => kind === "bar" && stacking !== "none");
  for (const group of groups) {
    const { kind, isAcross, along, stacking } = group;
    const isWhole = stacking === "share" && Number.isNaN(group.up.most);
    const up = isWhole ? { ...group.up, most: 1 } : group.up;
    if (isRound(group)) continue;
    if (kind === "radar") {
      const { position: _, ticks, ...scale } = composeValueAxis(up, "y");
      const pointLabels = { color: along.look.color, font: toFont(along.look) };
      const backdropColor = "transparent";
      scales.r = { ...scale, type: "radialLinear", axis: "r", ticks: { ...ticks, backdropColor }, pointLabels };
      continue;
    }
    const [side, otherSide] = isAcross ? (["y", "x"] as const) : (["x", "y"] as const);
    const places = composeAxis({ ...along, look: { ...along.look, size } }, side, !along.isTight);
    scales[side + along.id] ??= hasPlaces(group)
      ? composeValueAxis(along, side)
      : {
          ...places,
          type: "category",
          ticks: { ...places.ticks, ...(hasRoom && { autoSkip: false, maxRotation: 0 }) },
          reverse: isBackwards(group),
          stacked: isPiled,
        };
    // Bars below zero are a pile of their own, and in other piles they are taken off.
    scales[otherSide + up.id] ??= { ...composeValueAxis(up, otherSide), stacked: isPiled || "single" };
  }
  return scales;
}

/** In how many parts of a place's width its bars lie, and how wide they are in these. */
function composeBars({ gap, overlap, stacking, series }: Group) {
  const count = stacking === "none" ? series.length : 1;
  const width = 1 / (count - (count - 1) * overlap + gap);
  if (count === 1 || overlap >= 1) return { grouped: false, categoryPercentage: width, barPercentage: 1 };
  return { categoryPercentage: width * count * (1 - overlap), barPercentage: 1 / (1 - overlap) };
}

/** What differs from kind to kind. */
function composeLook(group: Group, series: Series, at: number, atGap: Chart["atGap"]) {
  const { kind, stacking } = group;
  const { color, line, marker, fills, isSmooth } = series;
  const edge = { borderColor: line.color, borderWidth: line.color === "transparent" ? 0 : line.width };
  const way = { tension: isSmooth ? 0.4 : 0, spanGaps: atGap === "goOn", borderDash: line.dash };
  switch (kind) {
    case "area": {
      const fill = stacking === "none" || at === 0 ? "origin" : "-1";
      return { ...edge, ...way, fill, backgroundColor: color, pointRadius: 0 };
    }
    case "bar":
      return { ...edge, ...composeBars(group), backgroundColor: fills };
    case "bubble":
      return { ...edge, backgroundColor: fills };
    case "pie":
    case "doughnut":
      return {
        backgroundColor: fills,
        borderColor: edge.borderWidth > 0 ? line.color : "white",
        borderWidth: 1,
        cutout: kind === "pie" ? 0 : `${group.hole}%`,
        rotation: group.start,
        // Labels around it need room.
        radius: series.labels.some((label) => label?.side === "outside") ? "80%" : "100%",
      };
    case "line":
    case "radar":
    case "scatter":
      return {
        ...edge,
        ...way,
        fill: group.isFilled && "start",
        showLine: edge.borderWidth > 0,
        backgroundColor: color,
        pointStyle: marker?.shape,
        pointRadius: marker ? marker.size / 2 : 0,
        pointBackgroundColor: marker?.color,
        pointBorderColor: marker?.color,
        pointBorderWidth: 2,
      };
  }
}

/** @param side The shorter one of the chart. */
function composeSeries(group: Group, number: number, atGap: Chart["atGap"], side: number): ChartDataset[] {
  const { kind, stacking, isAcross, along, up } = group;
  const columns = stacking === "share" ? zip(...group.series.map(({ values }) => values)) : [];
  const totals = columns.map((values) => sum(values.map((value) => Math.abs(value) || 0)));
  const largest = largestOf(group.series.map(({ sizes }) => largestOf(sizes)));
  const fallsInGaps = kind === "area" ? atGap !== "goOn" : kind === "line" && atGap === "fall";
  const isTurned = stacking === "none" && (kind !== "bar" || isBackwards(group));
  const axes = !isRound(group) &&
    kind !== "radar" && {
      indexAxis: isAcross ? "y" : "x",
      xAxisID: `x${isAcross ? up.id : along.id}`,
      yAxisID: `y${isAcross ? along.id : up.id}`,
    };
  const datasets = group.series.map((series, at) => {
    const hasNumbers = series.places.some((place) => !Number.isNaN(place));
    const data = series.values.map((value, point) => {
      const radius = Math.sqrt(Math.abs(series.sizes[point] ?? 0) / largest) * LARGEST_BUBBLE * side;
      if (hasPlaces(group)) return { x: hasNumbers ? series.places[point] : point + 1, y: value, r: radius };
      if (Number.isNaN(value)) return fallsInGaps ? 0 : value;
      return stacking === "share" ? value / (totals[point] || 1) : value;
    });
    return {
      type: TYPES[kind],
      data,
      ...composeLook(group, series, at, atGap),
      ...axes,
      // What isn't stacked is a stack of its own.
      ...(axes && { stack: stacking === "none" ? `${number}.${at}` : String(number) }),
      ...(hasPlaces(group) && { clip: side }),
      // Of those that lie over each other the last is on top, and so is the last group, as that of a second axis.
      order: (LAYERS[kind] ?? 0) - 2 * number + (isTurned ? -at : at) / group.series.length,
    } as unknown as ChartDataset;
  });
  // The first ring lies within the others.
  return kind === "doughnut" ? datasets.toReversed() : datasets;
}

/** @returns Nothing where the chart has none. */
function composeLegend({ legend, groups, names }: Chart, width: number) {
  if (!legend) return { display: false };
  const { look, leftOut } = legend;
  const [only, others] = groups;
  const entries = groups
    .flatMap(({ isColorful, series }) => {
      if (!isColorful) return series.map(({ name, color }) => ({ text: name, fillStyle: color }));
      return (series[0]?.fills ?? []).map((fillStyle, at) => ({ text: names[at]?.[0] ?? String(at + 1), fillStyle }));
    })
    .filter((_, at) => !leftOut.has(at));
  const room = Math.max(0, ...entries.map(({ text }) => measureText(text, look))) + look.size * 3;
  const isBeside = /^(?:left|right)$/.test(legend.side) && room < width / 5;
  // There it is as high as the piles, and in their order.
  if (isBeside && !only?.isAcross && !others && only?.stacking !== "none") entries.reverse();
  return {
    display: true,
    position: isBeside || legend.side === "top" ? legend.side : "bottom",
    labels: {
      color: look.color,
      font: toFont(look),
      boxWidth: look.size,
      generateLabels: () => entries.map((entry) => ({ ...entry, lineWidth: 0 }) as LegendItem),
    },
  };
}

export function composeChart(chart: Chart, width: number, height: number): ChartConfiguration {
  const { title, groups, textLook } = chart;
  const side = Math.min(width, height);
  const titleLines = title?.lines.flatMap((line) => wrapText(line, title.look, width * 0.9));
  const names = composeNames(chart, width, height);
  return {
    type: TYPES[groups[0]?.kind ?? "bar"],
    data: {
      labels: names.labels,
      datasets: groups.flatMap((group, number) => composeSeries(group, number, chart.atGap, side)),
    },
    options: {
      scales: composeScales(groups, names),
      layout: { padding: textLook.size / 2 },
      plugins: {
        legend: composeLegend(chart, width),
        title: { display: !!title, text: titleLines, color: title?.look.color, font: title && toFont(title.look) },
      },
    },
    plugins: [drawGround(chart), drawRanges(groups), drawErrors(groups), drawLabels(groups)],
  } as ChartConfiguration;
}
