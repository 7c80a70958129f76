// Writes the numbers of a slide show as text: those of its slides, and of the lists on them.
import { formatNumber } from "../formatNumber.ts";
import { child, findAll } from "../packageParts.ts";

/** Stands for the number of the slide until that is drawn: what a layout holds is on many. */
const SLIDE_NUMBER = "\ue000";

export const writeSlideNumber = (slide: string, number: number) => slide.replaceAll(SLIDE_NUMBER, String(number));

export function markSlideNumbers(part: Document): void {
  for (const field of findAll(part, "fld"))
    if (field.getAttribute("type") === "slidenum")
      for (const text of findAll(field, "t")) text.textContent = SLIDE_NUMBER;
}

/** Their names end with what stands around the number. */
const FORMATS: [names: RegExp, format: string][] = [
  [/^alphaLc/, "lowerLetter"],
  [/^alphaUc/, "upperLetter"],
  [/^circleNum/, "decimalEnclosedCircle"],
  [/^ea1(?:Ch|Jpn)/, "chineseCounting"],
  [/^romanLc/, "lowerRoman"],
  [/^romanUc/, "upperRoman"],
  [/^thaiNum/, "thaiNumbers"],
];

function writeNumber(value: number, type: string): string {
  const number = formatNumber(value, FORMATS.find(([names]) => names.test(type))?.[1] ?? "decimal");
  if (type.endsWith("Period")) return `${number}.`;
  if (type.endsWith("ParenR")) return `${number})`;
  return type.endsWith("ParenBoth") ? `(${number})` : number;
}

/** A list goes on behind its deeper levels, and ends at any other line. */
export function numberLines(text: Element): void {
  const lists: { type: string; next: number }[] = [];
  for (const line of findAll(text, "p")) {
    const looks = child(line, "pPr");
    const numbers = looks && child(looks, "buAutoNum");
    const level = Number(/^\d$/.exec(looks?.getAttribute("lvl") ?? "")?.[0] ?? 0);
    if (numbers && !line.textContent.trim()) continue;
    lists.length = Math.min(lists.length, numbers ? level + 1 : level);
    if (!numbers) continue;
    const type = numbers.getAttribute("type") ?? "";
    const start = Number(numbers.getAttribute("startAt")) || 1;
    const key = `${type} ${start}`;
    const list = lists[level]?.type === key ? lists[level] : { type: key, next: start };
    lists[level] = list;
    const sign = text.ownerDocument.createElementNS(numbers.namespaceURI, "buChar");
    sign.setAttribute("char", writeNumber(list.next++, type));
    numbers.replaceWith(sign);
  }
}
