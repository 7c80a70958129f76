// Runs in the frame of drawOfficeFile.ts. What a file does here reaches nothing, and ends with the frame.
import { sumBy } from "es-toolkit";
import { strFromU8, type Unzipped, zipSync } from "fflate";
import { convertPptxToSvg } from "pptx-glimpse";
import { isDrawable } from "../../../../base/index.ts";
import { countUses } from "./countUses.ts";
import { drawSlideCharts } from "./charts/drawSlideCharts.ts";
import { drawDocument } from "./drawDocument.ts";
import { drawSheets } from "./drawSheets.ts";
import { writeSlideNumber } from "./numberSlides.ts";
import { find, findAll, parsePart, readLink, readRelationships } from "./packageParts.ts";
import { prepareSlides } from "./prepareSlides.ts";
import { readSigns } from "./readSigns.ts";
import { shrinkPictures } from "./shrinkPictures.ts";
import { unpack } from "./unpack.ts";
import { OFFICE_READY_MESSAGE, type OfficeAnswer, type OfficeKind, type OfficeRequest } from "./officeRequests.ts";

const SHOW = "ppt/presentation.xml";
const MOST_SLIDE_BYTES = 100_000_000;
/** Most of some slide shows, and not shown. */
const SOUND_OR_FILM = /\.(?:avi|m4[av]|mov|mp[34g]|mpeg|wav|wm[av])$/i;
/**
 * Nothing of a file leads elsewhere: not a link, which a click would follow, nor what makes one later or hides one here,
 * and not a page within the page.
 */
const LEADING_ELSEWHERE =
  "a, animate, area, base, embed, form, frame, iframe, link, meta, object, script, set, template";

/**
 * Office programs write in these unless told otherwise, and many systems lack them. In this size, in percent, a usual font
 * takes as much room.
 */
const OFFICE_FONTS = { Calibri: 90, "Calibri Light": 90, Aptos: 97, "Aptos Display": 97 };

const SLIDE_LOOKS = `
  body { margin: 0; padding: 16px; background: #d4d4d4; }
  svg { display: block; width: 100%; max-width: 1200px; height: auto; margin: 0 auto 16px; background: #fff; font-size: 24px; font-family: Calibri, Arial, sans-serif; }
  svg svg { display: inline; width: auto; max-width: none; margin: 0; background: none; }`;

function replaceMissingFonts(): string {
  const context = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
  const measure = (font: string) => {
    context.font = `99px ${font}`;
    return context.measureText("office").width;
  };
  return Object.entries(OFFICE_FONTS)
    .filter(([name]) => measure(`"${name}", monospace`) === measure("monospace"))
    .flatMap(([name, size]) =>
      ["", " Bold"].map((weight) => {
        const sources = ["Arial", "Liberation Sans", "Helvetica"].map((font) => `local("${font}${weight}")`);
        const font = `font-family: "${name}"; font-weight: ${weight || "normal"}; size-adjust: ${size}%`;
        return `@font-face { ${font}; src: ${sources.join(", ")} }`;
      }),
    )
    .join("\n");
}

const unpackShown = (bytes: Uint8Array) => unpack(bytes, (name) => !SOUND_OR_FILM.test(name));

async function open(bytes: Uint8Array): Promise<Unzipped> {
  const files = unpackShown(bytes);
  await shrinkPictures(files);
  return files;
}

/** The numbers of the slides that aren't hidden in the talk itself. */
function findShown(files: Unzipped): number[] {
  const parts = readRelationships(files, SHOW);
  return findAll(parsePart(files, SHOW), "sldId").flatMap((each, index) => {
    const slide = find(parsePart(files, parts.get(readLink(each, "id"))), "sld");
    return /^(?:0|false)$/.test(slide?.getAttribute("show") ?? "") ? [] : [index + 1];
  });
}

async function drawSlides(files: Unzipped): Promise<string> {
  drawSlideCharts(files);
  const uses = countUses(files);
  await shrinkPictures(files, uses);
  // Each slide gets a copy of all that it shows.
  if (sumBy([...uses], ([name, times]) => times * (files[name]?.length ?? 0)) > MOST_SLIDE_BYTES)
    throw new Error("the file is too large");
  const show = find(parsePart(files, SHOW), "presentation");
  const first = Number(show?.getAttribute("firstSlideNum") ?? 1);
  const bytes = zipSync(prepareSlides(files), { level: 0 });
  const { slides } = await convertPptxToSvg(bytes, { textOutput: "text", slides: findShown(files) });
  if (slides.length === 0) throw new Error("no slides");
  return `<style>${SLIDE_LOOKS}</style>${slides.map(({ svg, slideNumber }) => writeSlideNumber(svg, first + slideNumber - 1)).join("")}`;
}

/** Programs name old workbooks, pages and texts as new ones, and the other way round. */
async function drawWorkbook(bytes: Uint8Array): Promise<string> {
  const isPackage = strFromU8(bytes.subarray(0, 4)) === "PK\u0003\u0004";
  return isPackage ? drawSheets(await open(bytes)) : drawSheets({}, bytes);
}

const DRAW: Record<OfficeKind, (bytes: Uint8Array) => Promise<string>> = {
  docx: async (bytes) => drawDocument(await open(bytes)),
  xls: drawWorkbook,
  xlsx: drawWorkbook,
  pptx: (bytes) => drawSlides(unpackShown(bytes)),
};

async function draw({ kind, bytes }: OfficeRequest): Promise<string> {
  const page = document.createElement("template");
  page.innerHTML = await DRAW[kind](new Uint8Array(await bytes.arrayBuffer()));
  for (const element of page.content.querySelectorAll(LEADING_ELSEWHERE)) {
    if (element.localName !== "a") element.remove();
    else
      for (const name of element.getAttributeNames()) if (/href|target|ping/.test(name)) element.removeAttribute(name);
  }
  // Thousands of them would keep the window from being drawn.
  for (const moving of page.content.querySelectorAll("marquee")) moving.replaceWith(...moving.childNodes);
  // A slide's bullet is as large as its line, and of its colour.
  for (const bullet of page.content.querySelectorAll("svg tspan:not([font-size])"))
    for (const name of ["font-size", "fill"])
      if (!bullet.hasAttribute(name)) bullet.setAttribute(name, bullet.nextElementSibling?.getAttribute(name) ?? "");
  if (!isDrawable(page.innerHTML, true)) throw new Error("its drawings would hold up whoever shows them");
  return `<style>${replaceMissingFonts()}</style>${readSigns(page.innerHTML)}`;
}

addEventListener("message", ({ source, data }: MessageEvent<OfficeRequest>) => {
  // One of the packages sends messages to itself.
  if (source !== parent) return;
  const send = (answer: OfficeAnswer) => parent.postMessage(answer, "*");
  void draw(data).then(
    (markup) => send({ markup }),
    (error: unknown) => send({ failure: String(error) }),
  );
});
parent.postMessage(OFFICE_READY_MESSAGE, "*");
