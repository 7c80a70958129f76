import type { ChartConfiguration } from "chart.js";

type Fields = Record<string, unknown>;

const asFields = (value: unknown): Fields => (value && typeof value === "object" ? (value as Fields) : {});
const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : value ? [value] : []);

/** Leaves out what is not set, so that the library's own value holds. */
function pickSet(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}

function readFont({ fontColor, fontSize, fontFamily, fontStyle, ...rest }: Fields): Fields {
  const font = pickSet({ size: fontSize, family: fontFamily, weight: fontStyle });
  return pickSet({ color: fontColor, ...(Object.keys(font).length > 0 && { font }), ...rest });
}

function readScale(stored: unknown): Fields {
  const { ticks, gridLines, scaleLabel, ...rest } = asFields(stored);
  const { min, max, suggestedMin, suggestedMax, beginAtZero, reverse, ...shownTicks } = asFields(ticks);
  const { labelString, ...title } = asFields(scaleLabel);
  return pickSet({
    ...pickSet({ min, max, suggestedMin, suggestedMax, beginAtZero, reverse }),
    ticks: readFont(shownTicks),
    grid: gridLines,
    title: scaleLabel && readFont({ ...title, text: labelString }),
    ...rest,
  });
}

function readScales({ xAxes, yAxes, ...named }: Fields): Fields {
  const axes = [
    ...asList(xAxes).map((axis, index) => ({ axis, name: index > 0 ? `x${index}` : "x", letter: "x" })),
    ...asList(yAxes).map((axis, index) => ({ axis, name: index > 0 ? `y${index}` : "y", letter: "y" })),
  ];
  const scales = axes.map(({ axis, name, letter }) => [
    asFields(axis).id ?? name,
    { axis: letter, ...readScale(axis) },
  ]);
  return { ...named, ...(Object.fromEntries(scales) as Fields) };
}

/**
 * A stored configuration as the library wants it. Many were written for its version 2, which had other names for titles,
 * legends, scales and lying bars, and drew lines curved and filled.
 */
export function readChartConfiguration(stored: unknown): ChartConfiguration {
  const { type, options, ...rest } = asFields(stored);
  const { title, legend, tooltips, scales, plugins, elements, ...others } = asFields(options);
  const isOld =
    type === "horizontalBar" || [title, legend, tooltips, asFields(scales).xAxes, asFields(scales).yAxes].some(Boolean);
  if (!isOld) return stored as ChartConfiguration;
  const { labels, ...legendRest } = asFields(legend);
  return {
    ...rest,
    type: type === "horizontalBar" ? "bar" : type,
    options: {
      ...others,
      ...(type === "horizontalBar" && { indexAxis: "y" }),
      ...(scales !== undefined && { scales: readScales(asFields(scales)) }),
      elements: { ...asFields(elements), line: { tension: 0.4, fill: "origin", ...asFields(asFields(elements).line) } },
      plugins: pickSet({
        title: title && readFont(asFields(title)),
        legend: legend && pickSet({ ...legendRest, labels: labels && readFont(asFields(labels)) }),
        tooltip: tooltips,
        ...asFields(plugins),
      }),
    },
  } as ChartConfiguration;
}
