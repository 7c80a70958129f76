// What the package that draws documents passes over, put as it reads it.
import { strToU8, type Unzipped } from "fflate";
import { emptyLevels, ListNumbers } from "./numberParagraphs.ts";
import { numberNotes } from "./numberNotes.ts";
import { openChunks } from "./openChunks.ts";
import { chooseAlternatives, openCharts, openDrawings } from "./openDrawings.ts";
import { openFields } from "./openFields.ts";
import {
  child,
  find,
  findAll,
  isNew,
  make,
  parsePart,
  readLink,
  readRelationships,
  readValue,
  TEXT_PART,
  writeValue,
} from "./packageParts.ts";
import { readSigns } from "./readSigns.ts";
import { writeFormulas } from "./writeFormulas.ts";

/** What stands in them is read without them. */
const WRAPPERS = [
  "bdo",
  "customXml",
  "dir",
  "fldSimple",
  "hyperlink",
  "ins",
  "moveTo",
  "sdt",
  "sdtContent",
  "smartTag",
];
/** A break, a tab and a line through text have others, too. */
const KNOWN_NAMES = { cr: "br", dstrike: "strike", ptab: "tab" };
/** They hold no text. */
const SETTINGS = /^word\/(?:fontTable|settings|styles|webSettings)\.xml$/;

/** The style of what is written above a character to tell how it sounds. */
export const SOUND_STYLE = "orv-sound";
/** Stands where a section begins on the page on which the one before ends, and shows nothing. */
export const SECTION_STYLE = "orv-section";

/** Shows the text as it is when all changes are taken. */
function takeChanges(part: Document): void {
  for (const removed of part.querySelectorAll("del, moveFrom")) {
    const holder = removed.parentElement;
    if (holder?.localName === "trPr") holder.parentElement?.remove();
    if (!holder?.localName.endsWith("Pr")) removed.remove();
    if (holder?.localName !== "rPr" || holder.parentElement?.localName !== "pPr") continue;
    // Without its end a paragraph goes on with the next.
    const paragraph = holder.closest("p") as Element;
    const next = paragraph.nextElementSibling;
    if (next?.localName !== "p") continue;
    const text = [...paragraph.children].filter(({ localName }) => localName !== "pPr");
    const looks = child(next, "pPr");
    if (looks) looks.after(...text);
    else next.prepend(...text);
    paragraph.remove();
  }
}

function writeSigns(part: Document): void {
  for (const hyphen of findAll(part, "noBreakHyphen")) hyphen.replaceWith(make(hyphen, "t", "\u2011"));
  for (const sign of part.querySelectorAll("r > sym")) {
    const text = String.fromCharCode(Number.parseInt(readValue(sign, "char"), 16) || 0x20);
    sign.replaceWith(make(sign, "t", readSigns(text, readValue(sign, "font"))));
  }
  for (const fonts of findAll(part, "rFonts"))
    for (const text of fonts.parentElement?.parentElement?.children ?? [])
      if (text.localName === "t") text.textContent = readSigns(text.textContent, readValue(fonts, "ascii"));
}

/** Leaves a character and its sound side by side, alone in an element. */
function openSounds(part: Document): void {
  for (const ruby of findAll(part, "ruby")) {
    const sounds = findAll(ruby, "r").filter((run) => run.parentElement?.localName === "rt");
    for (const run of sounds) {
      const looks = find(run, "rPr") ?? run.appendChild(make(run, "rPr"));
      writeValue(looks.appendChild(make(run, "rStyle")), "val", SOUND_STYLE);
    }
    const characters = find(ruby, "rubyBase")?.childNodes ?? [];
    ruby.parentElement?.after(make(ruby, "smartTag", ...characters, ...sounds));
    ruby.remove();
  }
}

/** The package knows one new page in a paragraph. At all others words would run into each other. */
function keepBreaks(part: Document): void {
  const broken = new Set<Element | null>();
  for (const place of findAll(part, "br")) {
    const paragraph = place.closest("p");
    const isPage = readValue(place, "type") === "page" && paragraph?.parentElement?.localName === "body";
    if (!isPage || broken.has(paragraph)) place.removeAttributeNS(place.namespaceURI, "type");
    else broken.add(paragraph);
  }
}

/** A section without a header or footer of its own has that of the one before. */
function inheritMargins(part: Document): void {
  const known = new Map<string, Element>();
  for (const section of findAll(part, "sectPr")) {
    const own = [...section.children].filter(({ localName }) => /^(?:header|footer)Reference$/.test(localName));
    const keyOf = (each: Element) => each.localName + readValue(each, "type");
    const keys = new Set(own.map(keyOf));
    for (const [key, margin] of known) if (!keys.has(key)) section.prepend(margin.cloneNode());
    for (const each of own) known.set(keyOf(each), each);
  }
}

/** Marks those that go on below the one before. The package begins a page with each. */
function markSections(part: Document): void {
  const sections = [...part.querySelectorAll("p > pPr > sectPr, body > sectPr")];
  for (const [index, section] of sections.entries()) {
    const type = child(section, "type");
    const end = sections[index - 1]?.closest("p");
    const isContinuous = type && readValue(type, "val") === "continuous";
    if (!end || !isContinuous || findAll(end, "br").some((each) => readValue(each, "type") === "page")) continue;
    // A page shows one header and one footer.
    if (find(section, "headerReference") ?? find(section, "footerReference")) continue;
    let first = end.nextElementSibling;
    // Bookmarks can lie between them.
    while (first && !/^(?:p|tbl)$/.test(first.localName)) first = first.nextElementSibling;
    if (first?.localName === "tbl") first = find(first, "p") ?? null;
    if (!first) continue;
    const style = make(first, "rStyle");
    writeValue(style, "val", SECTION_STYLE);
    const mark = make(first, "r", make(first, "rPr", style), make(first, "t"));
    const looks = child(first, "pPr");
    if (looks) looks.after(mark);
    else first.prepend(mark);
  }
}

/** A page has no room for more. */
const MOST_COLUMNS = 63;

/** One cell could stand for millions. */
function limitCells(part: Document): void {
  for (const span of part.querySelectorAll("gridSpan, gridBefore, gridAfter"))
    writeValue(span, "val", String(Math.min(Number(readValue(span, "val")) || 1, MOST_COLUMNS)));
}

/** Changes the package's parts in place. */
export function prepareDocument(files: Unzipped): void {
  const names = Object.keys(files).filter((name) => /^word\/[^/]+\.xml$/.test(name));
  const parts = new Map(names.map((name) => [name, parsePart(files, name)]));
  for (const [name, part] of parts) {
    const places = readRelationships(files, name);
    for (const font of part.querySelectorAll("font > [*|id]"))
      if (!isNew(places.get(readLink(font, "id")) ?? "")) font.remove();
    if (SETTINGS.test(name)) continue;
    openChunks(part, files, places);
    takeChanges(part);
    chooseAlternatives(part);
    openCharts(part, files, name, places);
    openDrawings(part, files, places);
    openFields(part);
    for (const wrapper of WRAPPERS.flatMap((each) => findAll(part, each))) wrapper.replaceWith(...wrapper.childNodes);
    for (const [other, known] of Object.entries(KNOWN_NAMES))
      for (const element of findAll(part, other)) element.replaceWith(make(element, known));
    openSounds(part);
    keepBreaks(part);
    markSections(part);
    inheritMargins(part);
    writeFormulas(part);
    limitCells(part);
    // None of them is a picture.
    for (const source of findAll(part, "blip"))
      if (TEXT_PART.test(places.get(readLink(source, "embed")) ?? "")) source.replaceWith(make(source, "blip"));
  }
  const numbering = parts.get("word/numbering.xml");
  const document = [...parts.values()].find(({ documentElement }) => documentElement.localName === "document");
  if (numbering) {
    const numbers = new ListNumbers(files, numbering);
    for (const part of parts.values()) numbers.write(part);
    emptyLevels(numbering);
  }
  if (document)
    for (const name of ["footnotes", "endnotes"])
      numberNotes(document, parts.get(`word/${name}.xml`), parts.get("word/settings.xml"));
  for (const [name, part] of parts) {
    writeSigns(part);
    files[name] = strToU8(new XMLSerializer().serializeToString(part));
  }
}
