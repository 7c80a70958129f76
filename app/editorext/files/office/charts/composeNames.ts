import type { Chart } from "./Chart.ts";
import { measureText, wrapText } from "./wrapText.ts";

/** Of a name that is written slantwise. */
const MOST_LETTERS = 24;

export const largestOf = (values: number[]) => values.reduce((most, value) => (value > most ? value : most), 0);

/** What stands at the places along the first axis. */
export interface Names {
  /** In lines. */
  labels: string[][];
  /** Of their text. */
  size: number;
  /** Whether all lie beside each other. Else some are written slantwise, and others left out. */
  hasRoom: boolean;
}

/** Text shrinks a little where that helps. */
export function composeNames({ names, groups, textLook }: Chart, width: number, height: number): Names {
  const count = largestOf([names.length, ...groups.flatMap(({ series }) => series.map(({ values }) => values.length))]);
  const texts = Array.from({ length: count }, (_, at) => names[at] ?? [String(at + 1)]);
  const look = groups[0]?.along.look ?? textLook;
  const isAcross = groups[0]?.isAcross;
  const room = isAcross ? width / 5 : (width * 0.85) / count - look.size / 2;
  const mostHeight = isAcross ? (height * 0.7) / count : height / 4;
  for (const share of room > look.size * 2 ? [1, 0.85, 0.7, 0.6] : []) {
    const size = look.size * share;
    const wrapped = texts.map((lines) => lines.flatMap((line) => wrapText(line, { ...look, size }, room)));
    const isFitting = (lines: string[]) =>
      lines.length * size * 1.2 < mostHeight && lines.every((line) => measureText(line, { ...look, size }) <= room);
    if (wrapped.every(isFitting)) return { labels: wrapped, size, hasRoom: true };
  }
  const shorten = (text: string) => (text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text);
  return { labels: texts.map((lines) => lines.map(shorten)), size: look.size, hasRoom: false };
}
