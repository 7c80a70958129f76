import type { Chart } from "./Chart.ts";
import { countPoints } from "./chartParts.ts";

const MS_IN_DAY = 86_400_000;
/** The day 0 of spreadsheets. */
const FIRST_DAY = Date.UTC(1899, 11, 30);
const MOST_PLACES = 10_000;

/** Dates that are at least so many days apart count in months or years. */
const UNITS: { from: number; toPlace(date: Date): number; toTime(place: number): number }[] = [
  { from: 365, toPlace: (date) => date.getUTCFullYear(), toTime: (year) => Date.UTC(year, 0) },
  {
    from: 28,
    toPlace: (date) => date.getUTCFullYear() * 12 + date.getUTCMonth(),
    toTime: (month) => Date.UTC(Math.floor(month / 12), month % 12),
  },
  { from: 1, toPlace: (date) => Math.floor(date.getTime() / MS_IN_DAY), toTime: (day) => day * MS_IN_DAY },
];

/** A day, and the number of its date if there is one. */
interface Place {
  day: number;
  at?: number;
}

/** @returns Nothing if dates would share a place. */
function findPlaces(days: number[]): Place[] | undefined {
  const sorted = days.toSorted((a, b) => a - b);
  const least = sorted.reduce((gap, day, at) => Math.min(gap, day - (sorted[at - 1] ?? -Infinity)), Infinity);
  for (const { from, toPlace, toTime } of UNITS) {
    const numbers = days.map((day) => toPlace(new Date(FIRST_DAY + day * MS_IN_DAY)));
    if (!(least >= from) || new Set(numbers).size < days.length) continue;
    const first = numbers.reduce((a, b) => Math.min(a, b), Infinity);
    const count = numbers.reduce((a, b) => Math.max(a, b), -Infinity) - first + 1;
    if (!(count <= MOST_PLACES)) return undefined;
    const places: Place[] = Array.from({ length: count }, (_, at) => ({
      day: (toTime(first + at) - FIRST_DAY) / MS_IN_DAY,
    }));
    for (const [at, number] of numbers.entries()) places[number - first] = { day: days[at] ?? 0, at };
    return places;
  }
  return undefined;
}

/** Puts dates as far from each other as they are apart, so that the days, months or years between them have a place, too. */
export function placeByDate(chart: Chart, days: number[], write: (day: number) => string): Chart {
  const places = findPlaces(days);
  if (!places) return chart;
  countPoints(places.length * chart.groups.flatMap(({ series }) => series).length);
  const spread = <T>(items: T[], between: T) =>
    places.map(({ at }) => (at === undefined ? between : (items[at] ?? between)));
  return {
    ...chart,
    names: places.map(({ day, at }) => chart.names[at ?? -1] ?? [write(day)]),
    groups: chart.groups.map((group) => ({
      ...group,
      series: group.series.map((series) => ({
        ...series,
        values: spread(series.values, Number.NaN),
        fills: series.fills.length > 1 ? spread(series.fills, "transparent") : series.fills,
        labels: spread(series.labels, undefined),
      })),
    })),
    atGap: "goOn",
  };
}
