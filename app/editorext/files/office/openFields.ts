// A field of a Word file holds its instructions, often with fields of their own, and then what they have led to.
import { child, find, findAll, make, readValue, writeValue } from "./packageParts.ts";
import { readSigns } from "./readSigns.ts";

/** The styles of the numbers that each page has of its own. */
export const PAGE_STYLE = "orv-page";
export const PAGES_STYLE = "orv-pages";

interface Field {
  start: Element;
  code: string;
  /** What stands before its result. */
  hidden: Element[];
  isRead: boolean;
  result: Element[];
}

const isOn = (element: Element) => !/^(?:0|false|off)$/.test(readValue(element, "val"));

/** What some fields show has no other place in the file. */
function readForm(start: Element): string | undefined {
  const box = find(start, "checkBox");
  const state = box && (child(box, "checked") ?? child(box, "default"));
  if (box) return state && isOn(state) ? "☒" : "☐";
  const list = find(start, "ddList");
  const chosen = list && (child(list, "result") ?? child(list, "default"));
  const entry = list && findAll(list, "listEntry")[chosen ? Number(readValue(chosen, "val")) : 0];
  return entry && readValue(entry, "val");
}

function readCode(code: string): string {
  const [, name = "", first = "", rest = ""] = /^\s*(\w+)\s*(\S*)\s*([^]*)$/.exec(code) ?? [];
  if (/^(?:GOTO|MACRO)BUTTON$/i.test(name)) return rest;
  if (/^EQ$/i.test(name)) return `${first} ${rest}`.replaceAll(/\\[a-z]+\d* ?/gi, "").trim();
  if (!/^SYMBOL$/i.test(name)) return "";
  const [, font = ""] = /\\f\s*"?([^"\\]+)/i.exec(rest) ?? [];
  const sign = Number(first) || 0x20;
  return readSigns(String.fromCharCode(font && sign < 0x100 ? 0xf000 + sign : sign), font.trim());
}

/** The number of the page, or of all, which a header or footer has to show anew on each. */
function makePageNumber(code: string, run: Element): Element | undefined {
  const [name = ""] = code.trim().split(/\s/);
  const style = { NUMPAGES: PAGES_STYLE, PAGE: PAGE_STYLE, SECTIONPAGES: PAGES_STYLE }[name.toUpperCase()];
  if (!style) return undefined;
  const mark = make(run, "rStyle");
  writeValue(mark, "val", style);
  const looks = child(run, "rPr")?.cloneNode(true).childNodes ?? [];
  return make(run, "r", make(run, "rPr", ...looks, mark), make(run, "t", "1"));
}

/** Leaves what the fields show, as text. */
export function openFields(part: Document): void {
  const isMargin = /^(?:hdr|ftr)$/.test(part.documentElement.localName);
  if (isMargin)
    for (const field of findAll(part, "fldSimple")) {
      const number = makePageNumber(readValue(field, "instr"), child(field, "r") ?? field);
      if (number) field.replaceChildren(number);
    }

  const open: Field[] = [];
  /** The outermost field whose instructions are being read. Nothing of them shows, not even the fields in them. */
  let reading: Field | undefined;
  for (const element of part.querySelectorAll("r > :not(rPr)")) {
    const kind = element.localName === "fldChar" ? readValue(element, "fldCharType") : "";
    if (kind === "begin") {
      const field = { start: element, code: "", hidden: [], isRead: false, result: [] };
      open.push(field);
      reading ??= field;
      continue;
    }
    const field = open.at(-1);
    if (!field) continue;
    if (kind === "separate") field.isRead = true;
    else if (kind === "end") open.pop();
    else if (field.isRead) field.result.push(element);
    else if (element.localName === "instrText") field.code += element.textContent;
    if (!kind) reading?.hidden.push(element);
    if (kind && reading === field) reading = undefined;
    if (kind !== "end") continue;

    for (const each of field.hidden) each.remove();
    open.at(-1)?.result.push(field.start);
    if (reading) continue;
    const run = element.parentElement as Element;
    const number = isMargin && makePageNumber(field.code, run);
    if (number) {
      for (const each of field.result) each.remove();
      run.before(number);
    } else if (field.result.length === 0)
      element.before(make(element, "t", readForm(field.start) ?? readCode(field.code)));
  }
  for (const element of part.querySelectorAll("fldChar, instrText")) element.remove();
}
