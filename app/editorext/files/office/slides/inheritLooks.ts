// Writes into the texts of a slide what they take from its templates, where the package that draws it looks only at the
// slide itself.
import { sumBy } from "es-toolkit";
import { alignLine } from "./alignLines.ts";
import { countLines } from "./measureText.ts";
import type { Templates } from "./openTemplates.ts";
import { child, DRAWING, find, findAll } from "../packageParts.ts";

/** Of a font size of 0.01 points, in the units of the file. */
const UNITS_IN_SIZE = 127;
const LINE_HEIGHT = 1.2;
/** Beside the text, or above and below it. */
const PADDING = 182_880;
const USUAL_SIZE = 1800;
/** More can't be read on a slide. */
const MOST_LINES = 2000;

const isTitle = (place: Element | null | undefined) => /^(?:ctrT|t)itle$/.test(place?.getAttribute("type") ?? "");
const readType = (place: Element) => (isTitle(place) ? "title" : (place.getAttribute("type") ?? "body"));
const findLooks = (place: Element | undefined) => place?.closest("sp")?.querySelector(":scope > spPr");

/** A placeholder without a ground or border of its own has that of its layout's, or else of its master's. */
function inheritGround(place: Element, above: (Element | undefined)[]): void {
  const looks = findLooks(place);
  const [inLayout, inMaster] = above;
  const frame = inLayout ? undefined : findLooks(inMaster)?.querySelector(":scope > xfrm");
  // The package knows no place for it then.
  if (looks && frame && !find(looks, "xfrm")) looks.prepend(frame.cloneNode(true));
  if (!looks || find(looks.parentElement as Element, "fillRef")) return;
  for (const kind of ["Fill", "ln"]) {
    const findOwn = (each: Element | null | undefined) =>
      [...(each?.children ?? [])].find(({ localName }) => localName.endsWith(kind));
    const inherited = above.map((each) => findOwn(findLooks(each))).find(Boolean);
    // A picture's name holds only for its own part.
    if (!findOwn(looks) && inherited && inherited.localName !== "blipFill") looks.append(inherited.cloneNode(true));
  }
}

const readLevel = (line: Element) => Number(child(line, "pPr")?.getAttribute("lvl") ?? 0) + 1;

/** What the lists tell of the letters of a line, nearest first. */
const findLetters = (levels: Element[]) => levels.flatMap((level) => child(level, "defRPr") ?? []);

/** @param lists What the line takes its looks from, nearest first. */
function inheritLine(line: Element, lists: Element[]): void {
  const levels = lists.flatMap((list) => child(list, `lvl${readLevel(line)}pPr`) ?? []);
  if (!line.textContent) return;
  const looks = child(line, "pPr") ?? document.createElementNS(DRAWING, "pPr");
  line.prepend(looks);
  const findLook = (names: RegExp) =>
    [looks, ...levels].flatMap((each) => [...each.children].find(({ localName }) => names.test(localName)) ?? [])[0];
  for (const names of [/^lnSpc$/, /^spcBef$/, /^spcAft$/]) {
    const spacing = findLook(names);
    if (spacing && spacing.parentElement !== looks) looks.append(spacing.cloneNode(true));
  }
  const letters = findLetters(levels);
  const inherited = ["b", "i", "u", "cap"].flatMap((name) => {
    const value = letters.map((each) => each.getAttribute(name)).find((each) => each !== null);
    return value ? [[name, value] as const] : [];
  });
  for (const text of findAll(line, "t")) {
    const run = text.parentElement as Element;
    let own = child(run, "rPr");
    if (!own && inherited.length > 0) {
      own = document.createElementNS(DRAWING, "rPr");
      run.prepend(own);
    }
    for (const [name, value] of inherited) if (!own?.hasAttribute(name)) own?.setAttribute(name, value);
    if (own?.getAttribute("cap") === "all") text.textContent = text.textContent.toUpperCase();
  }
  alignLine(line, [looks, ...levels]);
}

/**
 * Text that is to fit its box begins at about the size that does, from where the package would make it far smaller.
 * @param shapes The text's own, and those that it takes its looks from.
 */
function fitText(shapes: Element[], lists: Element[], font: string): void {
  const [looks, ...others] = shapes.flatMap((shape) => find(shape, "bodyPr") ?? []);
  const ways = [looks, ...others].flatMap((each) => [...(each?.children ?? [])]);
  const way = ways.find(({ localName }) => /autofit$/i.test(localName));
  const box = shapes.map((shape) => find(shape, "xfrm")).find(Boolean);
  if (!looks || !box || way?.localName !== "normAutofit" || way.hasAttribute("fontScale")) return;

  const readSide = (side: string) => Number(find(box, "ext")?.getAttribute(side)) - PADDING;
  const height = sumBy(findAll(looks.parentElement as Element, "p"), (line) => {
    const levels = lists.flatMap((list) => child(list, `lvl${readLevel(line)}pPr`) ?? []);
    const sources = [find(line, "rPr"), ...findLetters(levels)];
    const size = sources.map((each) => Number(each?.getAttribute("sz"))).find(Boolean) ?? USUAL_SIZE;
    const margin = levels.map((each) => Number(each.getAttribute("marL"))).find(Boolean) ?? 0;
    const readSpacing = (name: string, kind: string) => {
      const spacing = find(line, name);
      return Number(spacing && find(spacing, kind)?.getAttribute("val"));
    };
    const spread = readSpacing("lnSpc", "spcPct") / 100_000 || 1;
    const lines = countLines(line.textContent, size, readSide("cx") - margin, font);
    return (lines * size * LINE_HEIGHT * spread + (readSpacing("spcBef", "spcPts") || 0)) * UNITS_IN_SIZE;
  });
  const share = Math.sqrt(readSide("cy") / height);
  if (!(share < 1)) return;
  if (way.parentElement === looks) way.remove();
  const scaled = looks.appendChild(document.createElementNS(DRAWING, "a:normAutofit"));
  scaled.setAttribute("fontScale", String(Math.round(share * 100_000)));
}

export function inheritLooks(slide: Document, { layout, master, font }: Templates): void {
  if (slide.querySelectorAll("sp p").length > MOST_LINES) return;
  const inLayout = findAll(layout, "ph");
  const inMaster = findAll(master, "ph");
  const readIndex = (place: Element) => place.getAttribute("idx") ?? "0";
  for (const shape of findAll(slide, "sp"))
    if (!find(shape, "ph")) for (const line of findAll(shape, "p")) inheritLine(line, findAll(shape, "lstStyle"));
  for (const place of findAll(slide, "ph")) {
    const type = readType(place);
    const above = [
      inLayout.find((each) => readIndex(each) === readIndex(place)),
      inMaster.find((each) => readType(each) === type),
    ];
    const shapes = [place, ...above].flatMap((each) => each?.closest("sp") ?? []);
    const usual = /^(?:body|obj|subTitle)$/.test(type) ? "bodyStyle" : `${type === "title" ? type : "other"}Style`;
    const lists = [...shapes.flatMap((shape) => find(shape, "lstStyle") ?? []), find(master, usual)].filter(
      (list) => list !== undefined,
    );
    for (const line of shapes[0] ? findAll(shapes[0], "p") : []) inheritLine(line, lists);
    if (type !== "title") fitText(shapes, lists, font);
    inheritGround(place, above);
  }
}
