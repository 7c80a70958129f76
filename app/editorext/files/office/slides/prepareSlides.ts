// What the package that draws slides doesn't find where other programs write it, put where it looks.
import { strFromU8, strToU8, type Unzipped } from "fflate";
import { GROUND, LEFT_OUT } from "./finishSlides.ts";
import { inheritLooks } from "./inheritLooks.ts";
import { markSlideNumbers, numberLines } from "./numberSlides.ts";
import { openDiagrams } from "./openDiagrams.ts";
import { openTemplates } from "./openTemplates.ts";
import { child, DRAWING, find, findAll, parseXml, readXml } from "../packageParts.ts";
import { placeShapes } from "./placeShapes.ts";
import { moveSigns, readSigns, SIGN_FONT } from "../readSigns.ts";
import { writeColors } from "./slideColors.ts";
import { styleTables } from "./styleTables.ts";
import { styleText } from "./styleText.ts";
import { USUAL_TABLE_STYLES } from "./usualTableStyles.ts";

/** Slides, and the diagrams on them as they were drawn. */
const SHOWN = /^ppt\/(?:slides\/[^/]+|diagrams\/drawing\d*)\.xml$/;
const TEMPLATE = /^ppt\/slide(?:Layout|Master)s\/[^/]+\.xml$/;

/** Bullets are letters of a font of symbols, which other fonts show as letters. */
function writeBullets(part: Document): void {
  for (const bullet of findAll(part, "buChar")) {
    const font = bullet.previousElementSibling?.getAttribute("typeface") ?? "";
    const letter = bullet.getAttribute("char") ?? "";
    if (SIGN_FONT.test(font)) bullet.setAttribute("char", moveSigns(letter));
  }
}

/** Letters can have several colours, or only an outline. The package gives them one. */
function colorLetters(part: Document): void {
  for (const looks of findAll(part, "rPr")) {
    const fill = child(looks, "gradFill") ?? child(looks, "noFill");
    const line = child(looks, "ln");
    const color = fill && (find(fill, "gs") ?? (line && child(line, "solidFill")))?.firstElementChild;
    if (!color) continue;
    const own = part.createElementNS(fill.namespaceURI, "solidFill");
    own.append(color.cloneNode(true));
    fill.replaceWith(own);
  }
}

/** The package knows no formulas. Beside them lies a picture for programs that don't. */
function showFormulas(slide: Document): void {
  for (const choice of findAll(slide, "AlternateContent")) {
    const picture = child(choice, "Fallback");
    if (picture && find(choice, "oMath") && find(picture, "blip")) choice.replaceWith(...picture.childNodes);
  }
}

/**
 * What another program has made, such as a table of a workbook, has a picture of it. The package doesn't find it beside what
 * only newer programs know, and shows nothing where there is none.
 */
function showObjects(slide: Document): void {
  for (const frame of findAll(slide, "graphicFrame")) {
    const objects = findAll(frame, "oleObj");
    const place = child(frame, "xfrm");
    if (objects.length === 0 || !place || find(frame, "cNvPr")?.getAttribute("hidden") === "1") continue;
    const drawn = objects.find((object) => find(object, "blip"));
    if (drawn) drawn.closest("AlternateContent")?.replaceWith(drawn);
    else
      frame.outerHTML = `<p:sp xmlns:p="${frame.namespaceURI}" xmlns:a="${DRAWING}"><p:spPr><a:xfrm>${place.innerHTML}</a:xfrm>
        <a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="${LEFT_OUT}"/></a:solidFill></p:spPr></p:sp>`;
  }
}

/** A shape can be filled as the ground behind all. The package takes the colour of its style, which hides the text on it. */
function markGround(part: Document): void {
  for (const style of part.querySelectorAll(`sp[useBgFill="1"] fillRef`)) {
    const fill = part.createElementNS(DRAWING, "a:solidFill");
    fill.appendChild(part.createElementNS(DRAWING, "a:srgbClr")).setAttribute("val", GROUND);
    style.closest("sp")?.querySelector(":scope > spPr")?.prepend(fill);
  }
}

function prepareSlide(files: Unzipped, name: string, slide: Document, tableStyles: Element[]): void {
  const templates = openTemplates(files, name);
  openDiagrams(files, name, slide);
  for (const body of findAll(slide, "txBody")) numberLines(body);
  inheritLooks(slide, templates);
  showFormulas(slide);
  showObjects(slide);
  styleTables(slide, tableStyles, templates.font);
  // A shape's style also tells the colour of its text.
  for (const shape of findAll(slide, "sp"))
    if (!find(shape, "ph")) styleText(shape, find(shape, "fontRef")?.firstElementChild);
  placeShapes(slide);
  for (const looks of findAll(slide, "bodyPr")) {
    // Text that isn't wrapped would lose its breaks.
    if (find(looks.parentElement as Element, "br")) looks.removeAttribute("wrap");
    // All of it would stand in the first column, and go on below the slide.
    looks.removeAttribute("numCol");
  }
  for (const font of findAll(slide, "sym")) {
    const text = find(font.parentElement?.parentElement as Element, "t");
    if (text) text.textContent = readSigns(text.textContent, font.getAttribute("typeface") ?? "");
  }
}

export function prepareSlides(files: Unzipped): Unzipped {
  const { "ppt/tableStyles.xml": tableStyles } = files;
  const styles = [tableStyles ? strFromU8(tableStyles) : "", USUAL_TABLE_STYLES].flatMap((list) =>
    findAll(parseXml(writeColors(list)), "tblStyle"),
  );
  // What slides take from their templates is ready then.
  for (const kind of [TEMPLATE, SHOWN])
    for (const [name, bytes] of Object.entries(files)) {
      if (!kind.test(name)) continue;
      const part = parseXml(writeColors(readXml(bytes)));
      writeBullets(part);
      colorLetters(part);
      markSlideNumbers(part);
      markGround(part);
      if (kind === SHOWN) prepareSlide(files, name, part, styles);
      files[name] = strToU8(new XMLSerializer().serializeToString(part));
    }
  return files;
}
