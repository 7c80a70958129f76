// What a table's texts say as a chart.

const CHART_TYPES = ["line", "bar", "pie", "radar"] as const;

export type TableChartType = (typeof CHART_TYPES)[number];

interface TableChartData {
  type: TableChartType;
  labels: string[];
  series: { label: string; data: number[] }[];
}

/** The first cell names the type, the rest of the first row the labels. Every other row is a series. */
export function readChartData([head = [], ...rows]: readonly string[][]): TableChartData {
  const [name = "", ...labels] = head;
  return {
    type: CHART_TYPES.find((type) => type === name.trim().toLowerCase()) ?? "line",
    labels,
    series: rows.map(([label = "", ...texts]) => ({ label, data: texts.map((text) => Number.parseFloat(text) || 0) })),
  };
}
