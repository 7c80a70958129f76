// What the library that draws charts leaves to others.
import type { Chart as Drawing, Plugin } from "chart.js";
import type { Chart, Group, Label } from "./Chart.ts";
import { FONTS } from "./wrapText.ts";

/** Between a point and its label. */
const GAP = 3;
/** Of red, green and blue together. */
const LIGHTEST_TEXT = 380;

interface Shape {
  x: number;
  y: number;
  /** Of bars. */
  base?: number;
  horizontal?: boolean;
  /** Of slices. */
  startAngle?: number;
  endAngle?: number;
  innerRadius?: number;
  outerRadius?: number;
}

const shapesOf = (drawing: Drawing, index: number) => drawing.getDatasetMeta(index).data as unknown as Shape[];

export const drawGround = ({ ground, frame }: Chart): Plugin => ({
  id: "ground",
  beforeDraw({ ctx: brush, width, height }) {
    Object.assign(brush, { fillStyle: ground, strokeStyle: frame, lineWidth: 1 });
    brush.fillRect(0, 0, width, height);
    brush.strokeRect(0.5, 0.5, width - 1, height - 1);
  },
});

/** Lines from the least to the largest value in each place, and bars from the first to the last. */
export const drawRanges = (groups: Group[]): Plugin => ({
  id: "ranges",
  beforeDatasetsDraw(drawing) {
    const { ctx: brush, chartArea } = drawing;
    let first = 0;
    for (const { series, rangeColor, changeColors, gap } of groups) {
      const shapes = series.map((_, at) => shapesOf(drawing, first + at));
      first += series.length;
      const places = rangeColor || changeColors ? (shapes[0] ?? []) : [];
      const width = chartArea.width / places.length / (1 + gap);
      for (const [at, { x }] of places.entries()) {
        const heights = shapes.flatMap((each) => each[at]?.y ?? []).filter((y) => !Number.isNaN(y));
        const [start = 0, end = start] = [heights[0], heights.at(-1)];
        const top = Math.min(...heights);
        Object.assign(brush, { fillStyle: rangeColor ?? "transparent", strokeStyle: "gray", lineWidth: 1 });
        brush.fillRect(x - 0.5, top, 1, Math.max(...heights) - top);
        if (!changeColors) continue;
        brush.fillStyle = changeColors[end <= start ? 0 : 1];
        brush.fillRect(x - width / 2, start, width, end - start);
        brush.strokeRect(x - width / 2, start, width, end - start);
      }
    }
  },
});

/** A whisker at each value that may be off. */
export const drawErrors = (groups: Group[]): Plugin => ({
  id: "errors",
  afterDatasetsDraw(drawing) {
    const { ctx: brush, scales } = drawing;
    brush.fillStyle = "#444";
    let index = 0;
    for (const { series, isAcross, up } of groups)
      for (const { values, errors } of series) {
        const scale = scales[(isAcross ? "x" : "y") + up.id];
        const shapes = shapesOf(drawing, index++);
        for (const [at, [below, above]] of errors.entries()) {
          const { x = 0, y = 0 } = shapes[at] ?? {};
          const draw = (from: number, side: number, length: number, width: number) =>
            isAcross ? brush.fillRect(from, y + side, length, width) : brush.fillRect(x + side, from, width, length);
          const value = values[at] ?? Number.NaN;
          const [start = 0, end = 0] = [value - below, value + above].map((each) => scale?.getPixelForValue(each));
          draw(start, -0.5, end - start, 1);
          draw(start, -4, 1, 8);
          draw(end, -4, 1, 8);
        }
      }
  },
});

/** Where a label's middle lies, if its half would take this much room. */
function placeLabel(shape: Shape, side: Label["side"], halfWidth: number, halfHeight: number): [x: number, y: number] {
  const { x, y, base, horizontal, startAngle = 0, endAngle = 0, innerRadius = 0, outerRadius } = shape;
  const move = (fromX: number, fromY: number, toX: number, toY: number): [number, number] => [
    fromX + toX * (halfWidth + GAP),
    fromY + toY * (halfHeight + GAP),
  ];
  if (outerRadius !== undefined) {
    const angle = (startAngle + endAngle) / 2;
    const [toX, toY] = [Math.cos(angle), Math.sin(angle)];
    const middle = (innerRadius + outerRadius) / 2 + (innerRadius ? 0 : outerRadius / 8);
    const isNarrow = (endAngle - startAngle) * middle < 2 * Math.min(halfWidth, halfHeight * 2);
    if (side === "outside" || (side === "fitting" && isNarrow))
      return move(x + toX * outerRadius, y + toY * outerRadius, toX, toY);
    if (side === "inside") return move(x + toX * outerRadius, y + toY * outerRadius, -toX, -toY);
    return [x + toX * middle, y + toY * middle];
  }
  if (base !== undefined) {
    const [toX, toY] = horizontal ? [Math.sign(x - base) || 1, 0] : [0, Math.sign(y - base) || -1];
    const [startX, startY] = horizontal ? [base, y] : [x, base];
    if (side === "outside") return move(x, y, toX, toY);
    if (side === "inside") return move(x, y, -toX, -toY);
    return side === "start" ? move(startX, startY, toX, toY) : [(x + startX) / 2, (y + startY) / 2];
  }
  const [toX, toY] = { left: [-1, 0], right: [1, 0], below: [0, 1], middle: [0, 0] }[side as string] ?? [0, -1];
  return toX || toY ? move(x, y, toX ?? 0, toY ?? 0) : [x, y];
}

export const drawLabels = (groups: Group[]): Plugin => ({
  id: "labels",
  afterDatasetsDraw(drawing) {
    const { ctx: brush } = drawing;
    const all = groups.flatMap(({ kind, series }) => (kind === "doughnut" ? series.toReversed() : series));
    for (const [index, { labels }] of all.entries())
      for (const [at, shape] of shapesOf(drawing, index).entries()) {
        const { text = "", look, side = "middle" } = labels[at] ?? {};
        if (!text || !look || Number.isNaN(shape.x + shape.y)) continue;
        const { color, size, weight } = look;
        const isLight = (color.match(/\d+/g) ?? []).reduce((sum, part) => sum + Number(part), 0) > LIGHTEST_TEXT;
        const edge = { lineWidth: 2, lineJoin: "round", strokeStyle: isLight ? "transparent" : "#fffa" };
        Object.assign(brush, { fillStyle: color, ...edge, textAlign: "center", textBaseline: "middle" });
        brush.font = `${weight} ${size}px ${FONTS}`;
        const lines = text.split("\n");
        const halfWidth = Math.max(...lines.map((line) => brush.measureText(line).width)) / 2;
        const [x, y] = placeLabel(shape, side, halfWidth, (lines.length * size) / 2);
        for (const [number, line] of lines.entries()) {
          const lineY = y + (number - (lines.length - 1) / 2) * size * 1.1;
          brush.strokeText(line, x, lineY);
          brush.fillText(line, x, lineY);
        }
      }
  },
});
