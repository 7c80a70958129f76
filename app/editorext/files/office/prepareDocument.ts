// What the package that draws documents passes over, put as it reads it.
import { strToU8, type Unzipped } from "fflate";
import { find, findAll, parsePart, readValue } from "./packageParts.ts";
import { readSigns } from "./readSigns.ts";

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
/** A break and a tab have others, too. */
const KNOWN_NAMES = { cr: "br", ptab: "tab" };

/** The style of what is written above a character to tell how it sounds. */
export const SOUND_STYLE = "orv-sound";
/** Stands before each number of a footnote. */
export const FOOTNOTE_MARK = "orv-footnote";

const writeValue = (element: Element, name: string, value: string) =>
  element.setAttributeNS(element.namespaceURI, `w:${name}`, value);

function make(near: Element, name: string, ...content: (Node | string)[]): Element {
  const element = near.ownerDocument.createElementNS(near.namespaceURI, `w:${name}`);
  element.append(...content);
  return element;
}

/** What older programs don't know is stored twice, the second time as they read it. */
function chooseAlternatives(part: Document): void {
  for (const choice of findAll(part, "AlternateContent"))
    choice.replaceWith(...([...choice.children].findLast((way) => way.hasChildNodes())?.childNodes ?? []));
}

/** The text of a box would be cut off, lie over other text or be missing. So it follows the paragraph that holds the box. */
function openBoxes(part: Document): void {
  for (const holder of [...part.querySelectorAll("drawing, pict")].reverse()) {
    const boxes = findAll(holder, "txbxContent");
    if (boxes.length === 0) continue;
    holder.closest("p")?.after(...boxes.flatMap((box) => [...box.childNodes]));
    holder.remove();
  }
}

/** Text beside a part of a field would be missing, as would boxes to tick. */
function openFields(part: Document): void {
  for (const box of findAll(part, "checkBox")) {
    const state = find(box, "checked") ?? find(box, "default");
    const isTicked = state && !/^(?:0|false|off)$/.test(readValue(state, "val"));
    box.closest("fldChar")?.after(make(box, "t", isTicked ? "☒" : "☐"));
  }
  for (const element of part.querySelectorAll("fldChar, instrText")) element.remove();
}

function writeSigns(part: Document): void {
  for (const hyphen of findAll(part, "noBreakHyphen")) hyphen.replaceWith(make(hyphen, "t", "\u2011"));
  for (const sign of part.querySelectorAll("r > sym")) {
    const text = String.fromCharCode(Number.parseInt(readValue(sign, "char"), 16) || 0x20);
    sign.replaceWith(make(sign, "t", readSigns(text, readValue(sign, "font"))));
  }
  for (const fonts of findAll(part, "rFonts"))
    for (const text of fonts.parentElement?.parentElement?.children ?? []) {
      const font = readValue(fonts, "ascii");
      if (text.localName === "t") text.textContent = readSigns(text.textContent, font);
      if (text.localName === "lvlText") writeValue(text, "val", readSigns(readValue(text, "val"), font));
    }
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

function markNotes(part: Document): void {
  for (const reference of part.querySelectorAll("footnoteReference, endnoteReference")) {
    const run = reference.parentElement as Element;
    // With it the note would be drawn twice.
    find(run, "vertAlign")?.remove();
    if (reference.localName === "endnoteReference") continue;
    const mark = make(run, "bookmarkStart");
    writeValue(mark, "name", FOOTNOTE_MARK);
    run.before(mark);
  }
}

/** Changes the package's parts in place. */
export function prepareDocument(files: Unzipped): void {
  for (const name of Object.keys(files).filter((part) => /^word\/[^/]+\.xml$/.test(part))) {
    const part = parsePart(files, name);
    chooseAlternatives(part);
    openBoxes(part);
    openFields(part);
    for (const wrapper of WRAPPERS.flatMap((each) => findAll(part, each))) wrapper.replaceWith(...wrapper.childNodes);
    for (const [other, known] of Object.entries(KNOWN_NAMES))
      for (const element of findAll(part, other)) element.replaceWith(make(element, known));
    writeSigns(part);
    openSounds(part);
    markNotes(part);
    files[name] = strToU8(new XMLSerializer().serializeToString(part));
  }
}
