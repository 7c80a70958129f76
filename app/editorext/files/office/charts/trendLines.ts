import { sum } from "es-toolkit";

/** The numbers that solve a system of equations, each of which is a row that ends with what it comes to. */
function solve(rows: number[][]): number[] {
  for (const [at, row] of rows.entries()) {
    const pivot = row[at] || 1e-12;
    for (const [other, values] of rows.entries()) {
      const factor = (values[at] ?? 0) / pivot;
      if (other !== at) rows[other] = values.map((value, column) => value - factor * (row[column] ?? 0));
    }
  }
  return rows.map((row, at) => (row.at(-1) ?? 0) / (row[at] || 1e-12));
}

/** The curve of this degree that lies nearest to the points. */
function fitCurve(points: [x: number, y: number][], degree: number): (x: number) => number {
  const powers = Array.from({ length: degree + 1 }, (_, power) => power);
  const add = (toTerm: (x: number, y: number) => number) => sum(points.map(([x, y]) => toTerm(x, y)));
  const factors = solve(
    powers.map((row) => [...powers.map((column) => add((x) => x ** (row + column))), add((x, y) => y * x ** row)]),
  );
  return (x) => sum(factors.map((factor, power) => factor * x ** power));
}

const same = (value: number) => value;

/** What turns each kind of curve into a straight line. */
const STRAIGHTENED: Record<string, [x: (value: number) => number, y: (value: number) => number]> = {
  exp: [same, Math.log],
  log: [Math.log, same],
  power: [Math.log, Math.log],
};

/** As in office programs. */
const MOST_DEGREE = 6;
const MOST_AVERAGED = 255;

/**
 * The values of a trend line, in the places of the points.
 * @param type The file's name for the kind of line.
 * @param order The degree of a curve, or how many values a moving average takes.
 */
export function followTrend(places: number[], values: number[], type: string, order: number): number[] {
  if (type === "movingAvg") {
    const count = Math.min(order, MOST_AVERAGED);
    return values.map((_, at) => (at + 1 < count ? Number.NaN : sum(values.slice(at + 1 - count, at + 1)) / count));
  }
  const [toX, toY] = STRAIGHTENED[type] ?? [same, same];
  const points = places
    .map((place, at): [number, number] => [toX(place), toY(values[at] ?? Number.NaN)])
    .filter((point) => point.every(Number.isFinite));
  const curve = fitCurve(points, type === "poly" ? Math.min(order, MOST_DEGREE) : 1);
  return places.map((place) => (toY === same ? curve(toX(place)) : Math.exp(curve(toX(place)))));
}
