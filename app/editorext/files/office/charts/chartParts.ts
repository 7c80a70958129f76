// What all that reads a chart's part has in common.
import { formatCell } from "../formatCell.ts";
import type { ReadColor } from "../openColors.ts";
import { child, find, findAll } from "../packageParts.ts";
import type { TextLook, Words } from "./Chart.ts";

/** Of all charts of a file together. They take a few seconds. */
const MOST_POINTS = 70_000;
const MOST_LETTERS = 1000;
let pointsLeft = MOST_POINTS;

/** For points, and for whatever takes as long as so many of them. */
export function countPoints(count: number): void {
  pointsLeft -= Math.max(0, count);
  if (pointsLeft < 0) throw new Error("too many points");
}

/** Whether the charts so far took more than a third of the time that a preview has for them, or all of it. */
export const isTimeShort = () => pointsLeft < (MOST_POINTS * 2) / 3;
export const isTimeUp = () => pointsLeft < 0;

export const childrenOf = (parent: Element, name: string) =>
  [...parent.children].filter(({ localName }) => localName === name);

/** The element at the end of a path of names. */
export const descend = (parent: Element | undefined, ...path: string[]) =>
  path.reduce<Element | undefined>((each, name) => each && child(each, name), parent);

export const readOption = (parent: Element | undefined, ...path: string[]) =>
  descend(parent, ...path)?.getAttribute("val") ?? undefined;

export const readNumber = (parent: Element | undefined, ...path: string[]) =>
  Number.parseFloat(readOption(parent, ...path) ?? "");

/** An option without a value is on. */
export function isOn(parent: Element | undefined, name: string): boolean {
  const option = descend(parent, name);
  return !!option && !/^(?:0|false)$/.test(option.getAttribute("val") ?? "");
}

export const writeNumber = (value: number, format = "General") =>
  formatCell({ t: "n", v: value, z: format }, "from1900").text;

export const readText = (element: Element) => element.textContent.slice(0, MOST_LETTERS);

/** In their places, some of which can be empty. */
export function readPoints(source: Element | undefined): string[] {
  const texts: string[] = [];
  for (const point of source?.getElementsByTagNameNS("*", "pt") ?? []) {
    const place = Number(point.getAttribute("idx"));
    if (!(place >= 0)) continue;
    countPoints(place + 1 - texts.length);
    texts[place] = readText(point).trim();
  }
  return Array.from(texts, (text) => text ?? "");
}

export const readNumbers = (source: Element | undefined) =>
  readPoints(source).map((text) => (text ? Number(text) : Number.NaN));

export const findFormat = (source: Element | undefined) =>
  (source && find(source, "formatCode")?.textContent) || undefined;

/** Nothing where numbers look as their cells do. */
export function findOwnFormat(holder: Element | undefined): string | undefined {
  const format = descend(holder, "numFmt");
  const isLinked = /^(?:1|true)$/.test(format?.getAttribute("sourceLinked") ?? "");
  return isLinked ? undefined : (format?.getAttribute("formatCode") ?? undefined);
}

export const findFill = (looks: Element | undefined) =>
  [...(looks?.children ?? [])].find(({ localName }) => localName.endsWith("Fill"));

/** Of a text size of 0.01 points. */
const SIZE_IN_PIXEL = 75;

/** @param holder What the file gives a text's looks in. What it doesn't tell is as in the usual look. */
export function readTextLook(holder: Element | undefined, usual: TextLook, readColor: ReadColor): TextLook {
  const looks = holder ? [...findAll(holder, "rPr"), ...findAll(holder, "defRPr")] : [];
  const read = (name: string) => looks.map((each) => each.getAttribute(name)).find(Boolean);
  const fill = looks.map(findFill).find(Boolean);
  const weight = read("b");
  return {
    color: fill ? readColor(fill, "tx1") : usual.color,
    size: Number(read("sz")) / SIZE_IN_PIXEL || usual.size,
    weight: weight ? (/^(?:1|true)$/.test(weight) ? "bold" : "normal") : usual.weight,
  };
}

/** A title is written there, or comes from a cell. */
export function readWords(title: Element | undefined, usual: TextLook, readColor: ReadColor): Words | undefined {
  const source = descend(title, "tx");
  if (!source) return undefined;
  const written = findAll(source, "p").map((line) => findAll(line, "t").map(readText).join(""));
  const lines = written.length > 0 ? written : readPoints(source);
  return lines.some(Boolean) ? { lines, look: readTextLook(title, usual, readColor) } : undefined;
}
