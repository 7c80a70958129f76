import { defaultOptions, type Options, renderAsync } from "docx-preview";
import { type Unzipped, zipSync } from "fflate";
import { NOTE_STYLE } from "./numberNotes.ts";
import { PAGE_STYLE, PAGES_STYLE } from "./openFields.ts";
import { prepareDocument, SOUND_STYLE } from "./prepareDocument.ts";

/** No browser shows them. */
const UNKNOWN_PICTURE = /\.(?:em[fz]|tiff?|wm[fz])$/i;

/** Of 255. */
const DARKEST_GROUND = 70;

const DOCUMENT_LOOKS = `
  body { margin: 0; background: #d4d4d4; }
  /* A page is as wide as on paper, and shrinks where there is less room. */
  .docx-wrapper { zoom: min(1, calc(100vw / 850px)); padding: 20px 0 0 !important; background: none !important; }
  .docx-wrapper > section.docx { margin-bottom: 20px !important; box-shadow: 0 1px 4px #0004 !important; }
  /* Notes have their numbers as text. */
  section.docx > ol { margin: 12px 0; padding: 4px 0 0; border-top: 1px solid #888; list-style: none; }
  span:has(> .docx_${SOUND_STYLE}) { display: ruby; }
  .docx_${SOUND_STYLE} { display: ruby-text; font-size: 50%; }`;

/** A picture stands in a line of text, which would end at a division. */
const make: Options["h"] = (part) =>
  defaultOptions.h(
    typeof part === "object" && "tagName" in part && part.tagName === "div" ? { ...part, tagName: "span" } : part,
  );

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
  const body = document.createElement("div");
  const styles = document.createElement("div");
  await renderAsync(zipSync(files, { level: 0 }), body, styles, { useBase64URL: true, h: make });
  for (const place of body.querySelectorAll(`.docx_${NOTE_STYLE}`)) place.remove();
  numberPages(body);
  lightenText(body);
  nameLeftOut(body);
  // Some programs store a whole page as it is.
  for (const frame of body.querySelectorAll("iframe"))
    frame.replaceWith(...new DOMParser().parseFromString(frame.srcdoc, "text/html").body.childNodes);
  return `${styles.innerHTML}<style>${DOCUMENT_LOOKS}</style>${body.innerHTML}`;
}
