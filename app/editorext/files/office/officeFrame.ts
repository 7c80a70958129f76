// Runs in the frame of drawOfficeFile.ts. What a file does here reaches nothing, and ends with the frame.
import "../../../../scripts/polyfills.mjs";
import { sumBy } from "es-toolkit";
import { strFromU8, type Unzipped, zipSync } from "fflate";
import { convertPptxToSvg } from "pptx-glimpse";
import { isDrawable } from "../../../../base/index.ts";
import { countUses } from "./slides/countUses.ts";
import { drawSlideCharts } from "./charts/drawSlideCharts.ts";
import { drawDocument } from "./drawDocument.ts";
import { drawSheets } from "./drawSheets.ts";
import { finishSlides } from "./slides/finishSlides.ts";
import { forgetTurns } from "./forgetTurns.ts";
import { missingFonts, openFonts, REPLACEMENTS } from "./slides/measureText.ts";
import { writeSlideNumber } from "./slides/numberSlides.ts";
import { find, findAll, parsePart, readLink, readRelationships } from "./packageParts.ts";
import { prepareSlides } from "./slides/prepareSlides.ts";
import { readSigns } from "./readSigns.ts";
import { shrinkPictures } from "./shrinkPictures.ts";
import { unpack } from "./unpack.ts";
import type { OfficeAnswer, OfficeKind, OfficeRequest } from "./officeRequests.ts";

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

/** In pixels, where there is room. */
const SLIDE_WIDTH = 1200;
const SLIDE_LOOKS = `
  body { margin: 0; padding: 16px; background: #d4d4d4; }
  svg { display: block; width: 100%; max-width: ${SLIDE_WIDTH}px; height: auto; margin: 0 auto 16px; background: #fff; font-size: 24px; font-family: Calibri, Arial, sans-serif; }
  svg svg { display: inline; width: auto; max-width: none; margin: 0; background: none; }
  svg .left-out { box-sizing: border-box; height: 100%; font-size: 24px; }`;

const replaceMissingFonts = () =>
  [...missingFonts]
    .flatMap(([name, size]) =>
      ["", " Bold"].map((weight) => {
        const sources = REPLACEMENTS.map((font) => `local("${font}${weight}")`);
        const font = `font-family: "${name}"; font-weight: ${weight || "normal"}; size-adjust: ${size}%`;
        return `@font-face { ${font}; src: ${sources.join(", ")} }`;
      }),
    )
    .join("\n");

const unpackShown = (bytes: Uint8Array) => unpack(bytes, (name) => !SOUND_OR_FILM.test(name));

async function shrink(files: Unzipped): Promise<Unzipped> {
  await shrinkPictures(files);
  return files;
}

const HIDDEN = /<(?:\w+:)?sld\s[^>]*\sshow="(?:0|false)"/;
/** In letters: its first tag. */
const SLIDE_HEAD = 3000;

/** The numbers of the slides that aren't hidden in the talk itself, or of all if each is. */
function findShown(files: Unzipped): number[] | undefined {
  const parts = readRelationships(files, SHOW);
  const shown = findAll(parsePart(files, SHOW), "sldId").flatMap((each, index) => {
    const slide = files[parts.get(readLink(each, "id")) ?? ""];
    return slide && HIDDEN.test(strFromU8(slide.subarray(0, SLIDE_HEAD), true)) ? [] : [index + 1];
  });
  return shown.length > 0 ? shown : undefined;
}

/** The package's types are those for Node.js, where it finds the fonts itself. */
const convertSlides = convertPptxToSvg as (
  ...request: [...Required<Parameters<typeof convertPptxToSvg>>, fonts: typeof openFonts]
) => ReturnType<typeof convertPptxToSvg>;

async function drawSlides(files: Unzipped): Promise<string> {
  drawSlideCharts(files, SLIDE_WIDTH);
  const uses = countUses(files);
  await shrinkPictures(files, uses);
  // Each slide gets a copy of all that it shows.
  if (sumBy([...uses], ([name, times]) => times * (files[name]?.length ?? 0)) > MOST_SLIDE_BYTES)
    throw new Error("the file is too large");
  const show = find(parsePart(files, SHOW), "presentation");
  const first = Number(show?.getAttribute("firstSlideNum") ?? 1);
  const bytes = zipSync(prepareSlides(files), { level: 0 });
  const { slides } = await convertSlides(bytes, { textOutput: "text", slides: findShown(files) }, openFonts);
  if (slides.length === 0) throw new Error("no slides");
  return `<style>${SLIDE_LOOKS}</style>${slides.map(({ svg, slideNumber }) => writeSlideNumber(svg, first + slideNumber - 1)).join("")}`;
}

/**
 * Programs name old workbooks, pages and texts as new ones, and the other way round. Browsers turn the photos,
 * since nothing here reads how the markup does.
 */
async function drawWorkbook(bytes: Uint8Array): Promise<string> {
  const isPackage = strFromU8(bytes.subarray(0, 4)) === "PK\u0003\u0004";
  return isPackage ? drawSheets(await shrink(unpackShown(bytes))) : drawSheets({}, bytes);
}

const DRAW: Record<OfficeKind, (bytes: Uint8Array) => Promise<string>> = {
  docx: async (bytes) => drawDocument(await shrink(forgetTurns(unpackShown(bytes)))),
  xls: drawWorkbook,
  xlsx: drawWorkbook,
  pptx: (bytes) => drawSlides(forgetTurns(unpackShown(bytes))),
};

async function draw({ kind, bytes }: OfficeRequest): Promise<string> {
  const fontLooks = `<style>${replaceMissingFonts()}</style>`;
  // Texts are measured here as they will show. Canvases know new fonts only after somebody has asked for these.
  document.head.insertAdjacentHTML("beforeend", fontLooks);
  document.fonts.check("1em Calibri");
  const page = document.createElement("template");
  page.innerHTML = await DRAW[kind](new Uint8Array(await bytes.arrayBuffer()));
  for (const element of page.content.querySelectorAll(LEADING_ELSEWHERE)) {
    if (element.localName !== "a") element.remove();
    else
      for (const name of element.getAttributeNames()) if (/href|target|ping/.test(name)) element.removeAttribute(name);
  }
  // Thousands of them would keep the window from being drawn.
  for (const moving of page.content.querySelectorAll("marquee")) moving.replaceWith(...moving.childNodes);
  finishSlides(page.content);
  const markup = page.innerHTML;
  if (!isDrawable(markup, true)) throw new Error("its drawings would hold up whoever shows them");
  return fontLooks + readSigns(markup);
}

addEventListener("message", ({ source, data }: MessageEvent<OfficeRequest>) => {
  // One of the packages sends messages to itself.
  if (source !== parent.parent) return;
  const send = (answer: OfficeAnswer) => parent.parent.postMessage(answer, "*");
  void draw(data).then(
    (markup) => send({ markup }),
    (error: unknown) => send({ failure: String(error) }),
  );
});
// A page that is older than its server's build waits for this word.
parent.postMessage("officeFrameReady", "*");
