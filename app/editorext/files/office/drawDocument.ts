import { defaultOptions, type Options, renderAsync } from "docx-preview";
import { type Unzipped, zipSync } from "fflate";
import { find, findAll, parsePart, readValue } from "./packageParts.ts";
import { FOOTNOTE_MARK, prepareDocument, SOUND_STYLE } from "./prepareDocument.ts";

/** No browser shows them. */
const UNKNOWN_PICTURE = /\.(?:em[fz]|tiff?|wm[fz])$/i;

const DOCUMENT_LOOKS = `
  body { margin: 0; background: #d4d4d4; }
  /* A page is as wide as on paper, and shrinks where there is less room. */
  .docx-wrapper { zoom: min(1, calc(100vw / 850px)); padding: 20px 0 0 !important; background: none !important; }
  .docx-wrapper > section.docx { margin-bottom: 20px !important; box-shadow: 0 1px 4px #0004 !important; }
  span:has(> .docx_${SOUND_STYLE}) { display: ruby; }
  .docx_${SOUND_STYLE} { display: ruby-text; font-size: 50%; }`;

/** A picture stands in a line of text, which would end at a division. */
const make: Options["h"] = (part) =>
  defaultOptions.h(
    typeof part === "object" && "tagName" in part && part.tagName === "div" ? { ...part, tagName: "span" } : part,
  );

/** The package counts them anew on each page. */
function countFootnotes(body: HTMLElement): void {
  for (const [index, mark] of [...body.querySelectorAll(`#${FOOTNOTE_MARK}`)].entries()) {
    const number = mark.nextElementSibling?.querySelector("sup");
    const notes = mark.closest("section")?.querySelector<HTMLOListElement>(":scope > ol");
    if (!number || !notes) continue;
    if (number.textContent === "1") notes.start = index + 1;
    number.textContent = String(index + 1);
  }
}

/** Lists can share their looks, and each begin with a number of its own. */
function startLists(body: HTMLElement, numbering: Document): void {
  for (const change of findAll(numbering, "lvlOverride")) {
    const start = find(change, "startOverride") ?? find(change, "start");
    const first = start ? Number(readValue(start, "val")) : 1;
    if (first === 1) continue;
    const counter = `docx-num-${readValue(change.parentElement as Element, "numId")}-${readValue(change, "ilvl")}`;
    const item = body.querySelector<HTMLElement>(`.${CSS.escape(counter)}`);
    if (item) item.style.counterSet = `${counter} ${first - 1}`;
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
  const body = document.createElement("div");
  const styles = document.createElement("div");
  await renderAsync(zipSync(files, { level: 0 }), body, styles, { useBase64URL: true, h: make });
  countFootnotes(body);
  startLists(body, parsePart(files, "word/numbering.xml"));
  nameLeftOut(body);
  // Some programs store a whole page as it is.
  for (const frame of body.querySelectorAll("iframe"))
    frame.replaceWith(...new DOMParser().parseFromString(frame.srcdoc, "text/html").body.childNodes);
  // The number of a list's item has the looks of its text.
  const looks = styles.innerHTML.replace(/([^>\n]+) span \{$/gm, "$1 span, $1::before, $1 p::before {");
  return `${looks}<style>${DOCUMENT_LOOKS}</style>${body.innerHTML}`;
}
