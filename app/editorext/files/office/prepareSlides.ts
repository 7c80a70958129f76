// What the package that draws slides doesn't find where other programs write it, put where it looks.
import { sum, sumBy } from "es-toolkit";
import { strFromU8, strToU8, type Unzipped } from "fflate";
import { markSlideNumbers, numberLines } from "./numberSlides.ts";
import {
  child,
  DRAWING,
  find,
  findAll,
  findTemplates,
  parsePart,
  parseXml,
  readRelationships,
  relate,
} from "./packageParts.ts";
import { moveSigns, readSigns, SIGN_FONT } from "./readSigns.ts";

/** Slides, and the diagrams on them as they were drawn. */
const SHOWN = /^ppt\/(?:slides\/[^/]+|diagrams\/drawing\d*)\.xml$/;
const TEMPLATE = /^ppt\/slide(?:Layout|Master)s\/[^/]+\.xml$/;

/** Of a font size of 0.01 points. */
const UNITS_IN_SIZE = 127;
const LINE_HEIGHT = 1.2 * UNITS_IN_SIZE;
/** Above and below the text together. */
const CELL_PADDING = 91_440;

/** A diagram is also stored as drawn. Its data names that part by a relationship of the slide, and has none of its own. */
function relateDiagrams(files: Unzipped, slide: string): void {
  const parts = readRelationships(files, slide);
  for (const data of parts.values()) {
    if (!/^ppt\/diagrams\/data\d*\.xml$/.test(data)) continue;
    const drawn = parts.get(find(parsePart(files, data), "dataModelExt")?.getAttribute("relId") ?? null);
    if (!drawn) continue;
    relate(files, data, "drawn", "http://schemas.microsoft.com/office/2007/relationships/diagramDrawing", drawn);
  }
}

/** The text of a diagram's shape can have a place of its own. */
function placeText(shape: Element): void {
  const place = child(shape, "txXfrm");
  const text = shape.cloneNode(true) as Element;
  const frame = find(text, "xfrm");
  if (!place || !frame || !find(shape, "t")) return;
  child(shape, "txBody")?.remove();
  child(text, "style")?.remove();
  frame.replaceChildren(...place.childNodes);
  frame.setAttribute("rot", place.getAttribute("rot") ?? "0");
  child(text, "spPr")?.replaceChildren(frame);
  shape.after(text);
}

const brush = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

/** In a font that is about as wide as those that the package reckons with. The room is in the units of the file. */
function countLines(text: string, size: number, room: number): number {
  brush.font = `${size * 1.1}px Arial`;
  let lines = 1;
  let used = 0;
  // Chinese and Japanese lines end anywhere.
  for (const word of text.trim().split(/(?<=[\s\u3000-\u9fff])/)) {
    const { width } = brush.measureText(word.trimEnd());
    if ((used + width) * UNITS_IN_SIZE > room && used > 0) {
      lines++;
      used = 0;
    }
    used += brush.measureText(word).width;
  }
  return lines;
}

/**
 * Text that is to fit its box begins at about the size that does, from where the package would make it far smaller.
 * @param shapes The text's own, and those that it takes its looks from.
 * @param style The usual sizes, by level.
 */
function fitText(shapes: Element[], style: Element | undefined): void {
  const [looks, ...others] = shapes.flatMap((shape) => find(shape, "bodyPr") ?? []);
  const ways = [looks, ...others].flatMap((each) => [...(each?.children ?? [])]);
  const way = ways.find(({ localName }) => /autofit$/i.test(localName));
  const box = shapes.map((shape) => find(shape, "xfrm")).find(Boolean);
  if (!looks || !box || way?.localName !== "normAutofit" || way.hasAttribute("fontScale")) return;

  const readSide = (side: string) => Number(find(box, "ext")?.getAttribute(side)) - 2 * CELL_PADDING;
  const height = sumBy(findAll(looks.parentElement as Element, "p"), (line) => {
    const level = Number(child(line, "pPr")?.getAttribute("lvl") ?? 0) + 1;
    const usual = style && find(style, `lvl${level}pPr`);
    const sources = [find(line, "rPr"), usual && find(usual, "defRPr")];
    const size = sources.map((each) => Number(each?.getAttribute("sz"))).find(Boolean) ?? 1800;
    return countLines(line.textContent, size, readSide("cx")) * size * LINE_HEIGHT;
  });
  const share = Math.sqrt(readSide("cy") / height);
  if (!(share < 1)) return;
  if (way.parentElement === looks) way.remove();
  const scaled = looks.appendChild(document.createElementNS(DRAWING, "a:normAutofit"));
  scaled.setAttribute("fontScale", String(Math.round(share * 100_000)));
}

const isTitle = (place: Element | null | undefined) => /^(?:ctrT|t)itle$/.test(place?.getAttribute("type") ?? "");
const findLooks = (place: Element | undefined) => place?.closest("sp")?.querySelector(":scope > spPr");

/** A placeholder without a ground, border or size of its own has that of its layout's, or else of its master's. */
function inheritLooks(files: Unzipped, name: string, slide: Document): void {
  const { layout, master } = findTemplates(files, name);
  const first = parsePart(files, master);
  const inLayout = findAll(parsePart(files, layout), "ph");
  const inMaster = findAll(first, "ph");
  const readIndex = (place: Element) => place.getAttribute("idx") ?? "0";
  const readType = (place: Element) => (isTitle(place) ? "title" : (place.getAttribute("type") ?? "body"));
  for (const place of findAll(slide, "ph")) {
    const above = [
      inLayout.find((each) => readIndex(each) === readIndex(place)),
      inMaster.find((each) => readType(each) === readType(place)),
    ];
    const shapes = [place, ...above].flatMap((each) => each?.closest("sp") ?? []);
    if (!isTitle(place)) fitText(shapes, find(first, "bodyStyle"));
    const looks = findLooks(place);
    if (!looks || find(looks.parentElement as Element, "fillRef")) continue;
    for (const kind of ["Fill", "ln"]) {
      const findOwn = (each: Element | null | undefined) =>
        [...(each?.children ?? [])].find(({ localName }) => localName.endsWith(kind));
      const inherited = above.map((each) => findOwn(findLooks(each))).find(Boolean);
      // A picture's name holds only for its own part.
      if (!findOwn(looks) && inherited && inherited.localName !== "blipFill") looks.append(inherited.cloneNode(true));
    }
  }
}

/** Gives the text of a shape or cell looks for where it has none of its own. */
function styleText(parent: Element, color: Element | null | undefined, isBold = false): void {
  const body = find(parent, "txBody");
  if (!color || !body) return;
  const list =
    find(body, "lstStyle") ?? body.insertBefore(document.createElementNS(DRAWING, "lstStyle"), find(body, "p") ?? null);
  if (list.childElementCount > 0) return;
  const looks = list
    .appendChild(document.createElementNS(DRAWING, "lvl1pPr"))
    .appendChild(document.createElementNS(DRAWING, "defRPr"));
  if (isBold) looks.setAttribute("b", "1");
  looks.appendChild(document.createElementNS(DRAWING, "solidFill")).append(color.cloneNode(true));
}

/** A table's style tells the colours of its first row, of every other row, and of the rest. */
function styleTable(table: Element, styles: Element[]): void {
  const id = find(table, "tableStyleId")?.textContent;
  const style = styles.find((each) => each.getAttribute("styleId") === id);
  if (!style) return;
  const isOn = (name: string) => /^(?:1|true)$/.test(find(table, "tblPr")?.getAttribute(name) ?? "");
  const firstBand = isOn("firstRow") ? 1 : 0;
  for (const [index, row] of findAll(table, "tr").entries()) {
    const isBand = isOn("bandRow") && (index - firstBand) % 2 === 0;
    const name = index < firstBand ? "firstRow" : isBand ? "band1H" : "wholeTbl";
    const parts = [find(style, name), find(style, "wholeTbl")].filter((part) => part !== undefined);
    const fill = parts.map((part) => find(part, "fill")?.firstElementChild).find(Boolean);
    const text = parts.map((part) => find(part, "tcTxStyle")).find(Boolean);
    for (const cell of findAll(row, "tc")) {
      styleText(cell, text?.lastElementChild, text?.getAttribute("b") === "on");
      const looks = find(cell, "tcPr") ?? cell.appendChild(document.createElementNS(DRAWING, "tcPr"));
      const hasFill = [...looks.children].some(({ localName }) => localName.endsWith("Fill"));
      if (fill && !hasFill) looks.append(fill.cloneNode(true));
    }
  }
}

/** A row is as high as its text, whatever the file says. In the units of the file, as are the font sizes. */
function fitRow(row: Element, columns: number[]): void {
  const heights = findAll(row, "tc").map((cell, index) => {
    const span = Number(cell.getAttribute("gridSpan")) || 1;
    if (Number(cell.getAttribute("rowSpan")) > 1) return 0;
    const room = sum(columns.slice(index, index + span)) - 2 * CELL_PADDING;
    return (
      sumBy(findAll(cell, "p"), (line) => {
        const size = Number(find(line, "rPr")?.getAttribute("sz")) || 1800;
        return countLines(line.textContent, size, room) * size * LINE_HEIGHT;
      }) + CELL_PADDING
    );
  });
  row.setAttribute("h", String(Math.round(Math.max(Number(row.getAttribute("h")) || 0, ...heights))));
}

/** Colours can have names, which are nearly those of style sheets. */
function nameToCode(name: string): string {
  brush.fillStyle = "#000";
  brush.fillStyle = name
    .replace(/^dk/, "dark")
    .replace(/^lt/, "light")
    .replace(/^med(?!ium)/, "medium");
  return brush.fillStyle.slice(1);
}

const replaceColorNames = (slide: string) =>
  slide.replace(/(<\/?a:)prstClr(?: val="(\w+)")?/g, (_, start: string, name?: string) =>
    name ? `${start}srgbClr val="${nameToCode(name)}"` : `${start}srgbClr`,
  );

/** Its tints come out too dark, so they are written in the other way that colours have. */
const replaceTints = (styles: string) =>
  styles.replace(
    /<a:tint val="(\d+)"\/>/g,
    (_, share: string) => `<a:lumMod val="${share}"/><a:lumOff val="${100_000 - Number(share)}"/>`,
  );

/** Bullets are letters of a font of symbols, which other fonts show as letters. */
function writeBullets(part: Document): void {
  for (const bullet of findAll(part, "buChar")) {
    const font = bullet.previousElementSibling?.getAttribute("typeface") ?? "";
    const letter = bullet.getAttribute("char") ?? "";
    if (SIGN_FONT.test(font)) bullet.setAttribute("char", moveSigns(letter));
  }
}

/** The package knows no formulas. Beside them lies a picture for programs that don't. */
function showFormulas(slide: Document): void {
  for (const choice of findAll(slide, "AlternateContent")) {
    const picture = child(choice, "Fallback");
    if (picture && find(choice, "oMath") && find(picture, "blip")) choice.replaceWith(...picture.childNodes);
  }
}

export function prepareSlides(files: Unzipped): Unzipped {
  const { "ppt/tableStyles.xml": tableStyles } = files;
  const styles = tableStyles ? findAll(parseXml(replaceTints(strFromU8(tableStyles))), "tblStyle") : [];
  for (const [name, bytes] of Object.entries(files)) {
    const isShown = SHOWN.test(name);
    if (!isShown && !TEMPLATE.test(name)) continue;
    const slide = parseXml(isShown ? replaceColorNames(strFromU8(bytes)) : strFromU8(bytes));
    writeBullets(slide);
    markSlideNumbers(slide);
    if (isShown) {
      relateDiagrams(files, name);
      inheritLooks(files, name, slide);
      showFormulas(slide);
      for (const table of findAll(slide, "tbl")) {
        styleTable(table, styles);
        const columns = findAll(table, "gridCol").map((column) => Number(column.getAttribute("w")));
        for (const row of findAll(table, "tr")) fitRow(row, columns);
      }
      for (const shape of findAll(slide, "sp")) {
        // A shape's style also tells the colour of its text.
        if (!find(shape, "ph")) styleText(shape, find(shape, "fontRef")?.firstElementChild);
        placeText(shape);
      }
      for (const body of findAll(slide, "txBody")) {
        numberLines(body);
        // Text that isn't wrapped would lose its breaks.
        if (find(body, "br")) find(body, "bodyPr")?.removeAttribute("wrap");
      }
      for (const font of findAll(slide, "sym")) {
        const text = find(font.parentElement?.parentElement as Element, "t");
        if (text) text.textContent = readSigns(text.textContent, font.getAttribute("typeface") ?? "");
      }
    }
    files[name] = strToU8(new XMLSerializer().serializeToString(slide));
  }
  return files;
}
