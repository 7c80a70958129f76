// What a table's texts say as a chart.

const CHART_TYPES = ["line", "bar", "pie", "radar"] as const;

export type TableChartType = (typeof CHART_TYPES)[number];

interface TableChartData {
  type: TableChartType;
  labels: string[];
  series: { label: string; data: number[] }[];
}

/** A comma or blank between groups of three digits, of which the first isn't 0, and a dot that a comma follows. */
const THOUSANDS = /(?<=[1-9][\d,\s]*)[,\s](?=\d{3}(?!\d))|\.(?=[\d.]*,)/g;

/** No number is longer, but a cell may hold any text, and looking for its thousands takes time with the square of its length. */
const LONGEST_NUMBER = 50;

/** "$1,150" is 1150, as are "1 150" and "1.150,00", and "1,5" is 1.5. */
function readNumber(text: string): number {
  const plain = text
    .trim()
    .slice(0, LONGEST_NUMBER)
    .replace(/^([-+]?)\s*\p{Currency_Symbol}\s*/u, "$1");
  return Number.parseFloat(plain.replace(THOUSANDS, "").replace(",", ".")) || 0;
}

/** The first cell names the type, the rest of the first row the labels. Every other row is a series. */
export function readChartData([head = [], ...rows]: readonly string[][]): TableChartData {
  const [name = "", ...labels] = head;
  return {
    type: CHART_TYPES.find((type) => type === name.trim().toLowerCase()) ?? "line",
    labels,
    series: rows.map(([label = "", ...texts]) => ({ label, data: texts.map(readNumber) })),
  };
}
