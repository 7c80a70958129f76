import { groupBy } from "es-toolkit";
import { defaultOptions, type Options, renderAsync } from "docx-preview";
import { strToU8, type Unzipped, zipSync } from "fflate";
import { bytesToBase64 } from "../../../../base/index.ts";
import { NOTE_STYLE } from "./numberNotes.ts";
import { isNew, TEXT_PART } from "./packageParts.ts";
import { PAGE_STYLE, PAGES_STYLE } from "./openFields.ts";
import { prepareDocument, SECTION_STYLE, SOUND_STYLE } from "./prepareDocument.ts";

/** No browser shows them. */
const UNKNOWN_PICTURE = /\.(?:em[fz]|tiff?|wm[fz])$/i;

/** The memory of the window that shows it is for all notes. */
const MOST_ELEMENTS = 1_000_000;
const MOST_PICTURE_BYTES = 60_000_000;
/** Of 255. */
const DARKEST_GROUND = 70;

const DOCUMENT_LOOKS = `
  /* Safari mistakes the angle of a length that isn't in pixels, so this one is turned into them. */
  @property --room { syntax: "<length>"; inherits: true; initial-value: 0px; }
  body { --room: 100vw; margin: 0; background: #d4d4d4; }
  /* A page is as wide as on paper, and shrinks where there is less room. Firefox divides no lengths, but gives their angle. */
  .docx-wrapper {
    zoom: min(1, tan(atan2(var(--room), 850px)));
    padding: 20px 0 0 !important;
    background: none !important;
  }
  /* One that is wider still begins at the edge, from where one can scroll. */
  .docx-wrapper > section.docx { margin: 0 auto 20px !important; box-shadow: 0 1px 4px #0004 !important; }
  /* Notes have their numbers as text. */
  section.docx > ol { margin: 12px 0; padding: 4px 0 0; border-top: 1px solid #888; list-style: none; }
  section.docx > article:has(+ article) { margin-bottom: 0; }
  span:has(> .docx_${SOUND_STYLE}) { display: ruby; }
  .docx_${SOUND_STYLE} { display: ruby-text; font-size: 50%; }`;

/** A header or a note can be drawn again and again. */
function countElements(): Options["h"] {
  let count = 0;
  return (part) => {
    if (++count > MOST_ELEMENTS) throw new Error("the file is too large");
    // A picture stands in a line of text, which would end at a division.
    const isDivision = typeof part === "object" && "tagName" in part && part.tagName === "div";
    return defaultOptions.h(isDivision ? { ...part, tagName: "span" } : part);
  };
}

/** Puts names in the place of pictures, which the package would write out wherever they are drawn. */
function takePictures(files: Unzipped): Map<string, Uint8Array> {
  const pictures = new Map<string, Uint8Array>();
  for (const [name, bytes] of Object.entries(files)) {
    // Enclosed pages and fonts have been shown before.
    if (TEXT_PART.test(name) || !isNew(name)) continue;
    files[name] = strToU8(`picture ${pictures.size}`);
    pictures.set(bytesToBase64(files[name]), bytes);
  }
  return pictures;
}

/** @returns The looks of those that are drawn several times, as a logo on each page. */
function putPictures(body: HTMLElement, pictures: Map<string, Uint8Array>): string {
  const places = groupBy([...body.querySelectorAll("img")], (image) => image.src.split(",")[1] ?? "");
  const looks: string[] = [];
  let length = 0;
  for (const [name, bytes] of pictures) {
    const images = places[name];
    if (!images?.[0]) continue;
    const type = images[0].src.split(",")[0] ?? "";
    const isDrawing = type.includes("svg");
    length += bytes.length * (isDrawing ? images.length : 1);
    if (length > MOST_PICTURE_BYTES) throw new Error("the file is too large");
    const address = `${type},${bytesToBase64(bytes)}`;
    if (isDrawing || images.length === 1) {
      for (const image of images) image.src = address;
      continue;
    }
    const rule = `picture-${looks.length}`;
    looks.push(`.${rule} { content: url(${address}) }`);
    for (const image of images) image.className = rule;
  }
  return looks.join("\n");
}

/** The package leaves what is shown of a cropped picture beside its place, over the lines there. */
function placeCropped(body: HTMLElement): void {
  for (const { style } of body.querySelectorAll<HTMLElement>('img[style*="clip-path"]')) {
    const [top = 0, right = 0, bottom = 0, left = 0] = style.clipPath.match(/-?[\d.]+/g)?.map(Number) ?? [];
    style.transform += ` translate(${50 - (left + right) / 2}%, ${50 - (top + bottom) / 2}%)`;
  }
}

/** A turned picture takes the room in which it shows, or it would cover the lines around it. */
function makeRoomForTurned(body: HTMLElement): void {
  for (const { parentElement, style } of body.querySelectorAll<HTMLElement>('img[style*="rotate"]')) {
    const place = parentElement?.style;
    if (!place) continue;
    const turn = (Number(/rotate\((.+?)deg/.exec(style.transform)?.[1]) * Math.PI) / 180;
    const [along, across] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
    const [width, height] = [Number.parseFloat(style.width), Number.parseFloat(style.height)];
    const [roomWidth, roomHeight] = [width * along + height * across, width * across + height * along];
    // One in front of the text or behind it takes only height.
    const isOverText = place.width === "0px";
    style.margin = `${(roomHeight - height) / 2}pt ${isOverText ? 0 : (roomWidth - width) / 2}pt`;
    if (isOverText) continue;
    if (place.width !== "100%") place.width = `${roomWidth}pt`;
    place.height = `${roomHeight}pt`;
  }
}

/** Puts what goes on below the section before on its page, unless the two pages are of different sizes. */
function joinSections(body: HTMLElement): void {
  for (const mark of body.querySelectorAll(`.docx_${SECTION_STYLE}`)) {
    const page = mark.closest("section");
    const text = page?.querySelector("article");
    const before = page?.previousElementSibling;
    mark.remove();
    if (!page || !text || !(before instanceof HTMLElement)) continue;
    const [own, other] = [page.style, before.style];
    if (own.width !== other.width || own.minHeight !== other.minHeight) continue;
    text.style.marginLeft = `calc(${own.paddingLeft} - ${other.paddingLeft})`;
    text.style.marginRight = `calc(${own.paddingRight} - ${other.paddingRight})`;
    before.querySelector(":scope > article:last-of-type")?.after(text);
    // Footnotes are one list below all text. Behind the last section there can be one of endnotes, too.
    const notes = before.querySelector(":scope > ol");
    const lists = [...page.querySelectorAll(":scope > ol")];
    notes?.append(...(lists.shift()?.children ?? []));
    (notes ?? text).after(...lists);
    page.remove();
  }
}

/** Headers and footers are the same on each page but for its number. */
function numberPages(body: HTMLElement): void {
  const pages = body.querySelectorAll("section");
  for (const [index, page] of pages.entries()) {
    for (const number of page.querySelectorAll(`.docx_${PAGE_STYLE}`)) number.textContent = String(index + 1);
    for (const number of page.querySelectorAll(`.docx_${PAGES_STYLE}`)) number.textContent = String(pages.length);
  }
}

/** On a dark ground text without a colour of its own is white. */
function lightenText(body: HTMLElement): void {
  for (const ground of body.querySelectorAll<HTMLElement>('[style*="background-color"]')) {
    const [red = 255, green = 255, blue = 255] = ground.style.backgroundColor.match(/\d+/g)?.map(Number) ?? [];
    if (red * 0.3 + green * 0.6 + blue * 0.1 > DARKEST_GROUND) continue;
    for (const text of [ground, ...ground.querySelectorAll<HTMLElement>('[style*="color: black"]')])
      if (["", "black"].includes(text.style.color)) text.style.color = "white";
  }
}

/** Neither charts nor pictures without a source are drawn. */
function nameLeftOut(body: HTMLElement): void {
  for (const picture of body.querySelectorAll('img[src="null"]')) picture.remove();
  for (const place of body.querySelectorAll<HTMLElement>('span[style*="inline-block"]:empty')) {
    place.className = "left-out";
    place.style.display = "inline-grid";
  }
}

export async function drawDocument(files: Unzipped): Promise<string> {
  for (const name of Object.keys(files)) if (UNKNOWN_PICTURE.test(name)) delete files[name];
  prepareDocument(files);
  const pictures = takePictures(files);
  const body = document.createElement("div");
  const styles = document.createElement("div");
  await renderAsync(zipSync(files, { level: 0 }), body, styles, { useBase64URL: true, h: countElements() });
  for (const place of body.querySelectorAll(`.docx_${NOTE_STYLE}`)) place.remove();
  placeCropped(body);
  makeRoomForTurned(body);
  joinSections(body);
  numberPages(body);
  lightenText(body);
  const pictureLooks = putPictures(body, pictures);
  nameLeftOut(body);
  // Some programs store a whole page as it is.
  for (const frame of body.querySelectorAll("iframe"))
    frame.replaceWith(...new DOMParser().parseFromString(frame.srcdoc, "text/html").body.childNodes);
  return `${styles.innerHTML}<style>${DOCUMENT_LOOKS}\n${pictureLooks}</style>${body.innerHTML}`;
}
