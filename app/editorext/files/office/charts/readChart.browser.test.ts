import { expect, test } from "vitest";
import { parseXml } from "../packageParts.ts";
import type { Chart } from "./Chart.ts";
import { composeChart } from "./composeChart.ts";
import { readChart } from "./readChart.ts";

const CHART = "http://schemas.openxmlformats.org/drawingml/2006/chart";

const points = (...values: (number | string | undefined)[]) =>
  values.map((value, at) => (value === undefined ? "" : `<pt idx="${at}"><v>${value}</v></pt>`)).join("");
const series = (values: Parameters<typeof points>, more = "") =>
  `<ser>${more}<val><numLit>${points(...values)}</numLit></val></ser>`;

function read(plot: string, more = ""): Chart {
  const space = `<chartSpace xmlns="${CHART}"><chart><plotArea>${plot}</plotArea>${more}</chart></chartSpace>`;
  const usual = { textSize: 13, ground: "white", frame: "transparent" };
  return readChart(parseXml(space), (_, name) => name, usual) ?? expect.unreachable("unknown");
}

const compose = (plot: string, more?: string) => composeChart(read(plot, more), 600, 400);
const readData = (plot: string, more?: string) => compose(plot, more).data.datasets.map(({ data }) => data);

test("each value is a share of all in its place, and below zero if it is less", () => {
  const group = `<grouping val="percentStacked"/>${series([30, -20])}${series([10, 20])}`;
  expect(readData(`<barChart>${group}</barChart>`)).toEqual([
    [0.75, -0.5],
    [0.25, 0.5],
  ]);
});

test("a missing value breaks a line, or lets it fall, as the file says", () => {
  const line = `<lineChart>${series([1, undefined, 3])}</lineChart>`;
  expect(readData(line)).toEqual([[1, Number.NaN, 3]]);
  expect(readData(line, `<dispBlanksAs val="zero"/>`)).toEqual([[1, 0, 3]]);
});

test("dates lie as far from each other as they are apart", () => {
  const [along, up] = [1, 2].map((id) => `<axId val="${id}"/>`);
  const axes = `<valAx>${up}</valAx><dateAx>${along}</dateAx>`;
  const dates = (...days: number[]) =>
    `<cat><numLit><formatCode>yyyy-mm-dd</formatCode>${points(...days)}</numLit></cat>`;
  const draw = (...days: number[]) =>
    read(`<lineChart>${series([1, 2, 3], dates(...days))}${along}${up}</lineChart>${axes}`);
  const week = draw(46_023, 46_024, 46_027);
  expect(week.names.flat()).toEqual(["2026-01-01", "2026-01-02", "2026-01-03", "2026-01-04", "2026-01-05"]);
  expect(week.groups[0]?.series[0]?.values).toEqual([1, 2, Number.NaN, Number.NaN, 3]);
  // The first days of months.
  expect(draw(46_023, 46_054, 46_082).groups[0]?.series[0]?.values).toEqual([1, 2, 3]);
  // Two values of one day both show.
  expect(draw(46_023, 46_023, 46_027).groups[0]?.series[0]?.values).toEqual([1, 2, 3]);
});

test("names of several levels stand below each other", () => {
  const names = `<cat><multiLvlStrRef><lvl>${points("Q1", "Q2", "Q1")}</lvl><lvl>${points("2025", undefined, "2026")}</lvl></multiLvlStrRef></cat>`;
  expect(read(`<barChart>${series([1, 2, 3], names)}</barChart>`).names).toEqual([
    ["Q1", "2025"],
    ["Q2"],
    ["Q1", "2026"],
  ]);
});

test("an axis that counts in thousands says so", () => {
  const unit = `<dispUnits><builtInUnit val="thousands"/><dispUnitsLbl/></dispUnits>`;
  const { up } =
    read(`<barChart>${series([5000])}<axId val="1"/><axId val="2"/></barChart>
    <catAx><axId val="1"/></catAx><valAx><axId val="2"/>${unit}</valAx>`).groups[0] ?? {};
  expect([up?.write(5000), up?.title?.lines]).toEqual(["5", ["× 1,000"]]);
});

test("a point has the label that the file gives it", () => {
  const own = `<dLbl><idx val="1"/><tx><rich><p><r><t>Best: </t></r><fld type="VALUE"><t>[VALUE]</t></fld></p></rich></tx></dLbl><dLbl><idx val="2"/><delete val="1"/></dLbl>`;
  const labels = `<dLbls>${own}<numFmt formatCode="0.0" sourceLinked="0"/><showVal val="1"/></dLbls>`;
  const [only] = read(`<barChart>${series([1, 2, 3], labels)}</barChart>`).groups[0]?.series ?? [];
  expect(only?.labels.map((label) => label?.text)).toEqual(["1.0", "Best: 2.0", undefined]);
});

test.each([
  ["linear", 1, [2, 4, 6, 8]],
  ["exp", 1, [2, 4, 8, 16]],
  ["power", 1, [3, 12, 27, 48]],
  ["poly", 2, [1, 0, 1, 4]],
])("the trend of values that follow a rule is that rule: %s", (type, order, values) => {
  const trend = `<trendline><trendlineType val="${type}"/><order val="${order}"/></trendline>`;
  const [, line] = readData(`<barChart>${series(values, trend)}</barChart>`);
  for (const [at, value] of values.entries()) expect(line?.[at]).toBeCloseTo(value);
});

test("bars of a second axis lie over those of the first, and lines over both", () => {
  const bars = `<barChart>${series([1])}${series([2])}</barChart>`;
  const { datasets } = compose(`<lineChart>${series([3])}</lineChart>${bars}${bars}`).data;
  const [line = 0, ...orders] = datasets.map(({ order = 0 }) => order);
  // The least is on top.
  expect(Math.max(...orders.slice(2))).toBeLessThan(Math.min(...orders.slice(0, 2)));
  expect(line).toBeLessThan(Math.min(...orders));
});

test("a chart that would take long isn't drawn", () => {
  const space = (group: string) => `<barChart>${group}</barChart>`;
  expect(() => read(space(`<ser><val><pt idx="4000000000"><v>1</v></pt></val></ser>`))).toThrow("too many points");
  expect(() => read(space(series([1]).repeat(300)))).toThrow("unknown");
});
