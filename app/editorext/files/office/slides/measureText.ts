// Measures text in the fonts in which a slide's page shows it.
import { DEFAULT_FONT_MAPPING, getMappedFont } from "pptx-glimpse";

/**
 * Office programs write in these unless told otherwise, and many systems lack them. In this size, in percent, a usual font
 * takes as much room.
 */
const OFFICE_FONTS = { Calibri: 90, "Calibri Light": 90, Aptos: 97, "Aptos Display": 97 };

/** Of the text that is measured, in pixels. */
const SIZE = 100;
const PIXELS_IN_POINT = 96 / 72;
/** In the units of the file. */
const UNITS_IN_PIXEL = 9525;
/** Office programs leave at least so much room for a line. */
const LEAST_LINE_HEIGHT = 1.15;

const brush = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

/** Setting them takes longer than measuring a word, and the brush names them in another way. */
let brushFonts = "";

function measure(text: string, fonts: string): TextMetrics {
  if (brushFonts !== fonts) brush.font = fonts;
  brushFonts = fonts;
  return brush.measureText(text);
}

const isMissing = (font: string) =>
  measure("office", `${SIZE}px "${font}", monospace`).width === measure("office", `${SIZE}px monospace`).width;

/** One font by the names that systems have for it. */
export const REPLACEMENTS = ["Arial", "Liberation Sans", "Helvetica"];

/** The fonts of the office programs that this system lacks, unless it has nothing to replace them either. */
export const missingFonts = new Map(
  REPLACEMENTS.every(isMissing) ? [] : Object.entries(OFFICE_FONTS).filter(([font]) => isMissing(font)),
);

type Font = string | null | undefined;

/** Those that the page names, by the text's own. */
const shownFonts = new Map<string, string>();

function nameFonts(fonts: Font[], isBold: boolean): string {
  const own = fonts.join();
  const shown =
    shownFonts.get(own) ??
    fonts
      .flatMap((font) => [missingFonts.has(font ?? "") ? "Arial" : font, getMappedFont(font, DEFAULT_FONT_MAPPING)])
      .map((font) => (font ? `${JSON.stringify(font)}, ` : ""))
      .join("");
  shownFonts.set(own, shown);
  return `${isBold ? "bold " : ""}${SIZE}px ${shown}sans-serif`;
}

/** Of words, which come again and again, by font. */
const widths = new Map<string, number>();
const MOST_WIDTHS = 50_000;

/** In pixels; the size is in points. */
function measureWidth(text: string, size: number, isBold: boolean, font: Font, asianFont?: Font): number {
  const fonts = nameFonts([font, asianFont], isBold);
  const key = `${fonts}${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    width = measure(text, fonts).width / SIZE;
    if (widths.size >= MOST_WIDTHS) widths.clear();
    widths.set(key, width);
  }
  const share = (missingFonts.get(font ?? "") ?? 100) / 100;
  return width * share * size * PIXELS_IN_POINT;
}

/** The package would otherwise reckon with widths of a few fonts of its own. It asks for no more than this. */
export const openFonts = () =>
  Promise.resolve({
    measurer: {
      measureTextWidth: measureWidth,
      getLineHeightRatio(font: Font) {
        const { fontBoundingBoxAscent, fontBoundingBoxDescent } = measure("", nameFonts([font], false));
        return Math.max(LEAST_LINE_HEIGHT, (fontBoundingBoxAscent + fontBoundingBoxDescent) / SIZE);
      },
      getAscenderRatio: (font: Font) => measure("", nameFonts([font], false)).fontBoundingBoxAscent / SIZE,
    },
    fontResolver: { resolveFont: () => null },
  });

/** @param size In 0.01 points. @param room In the units of the file. */
export function countLines(text: string, size: number, room: number, font: Font): number {
  const widthOf = (part: string) => measureWidth(part, size / 100, false, font) * UNITS_IN_PIXEL;
  const gap = widthOf(" ");
  let lines = 1;
  let used = 0;
  // Chinese and Japanese lines end anywhere.
  for (const word of text.trim().split(/(?<=[\s\u3000-\u9fff])/)) {
    const letters = word.trimEnd();
    const width = widthOf(letters);
    if (used + width > room && used > 0) {
      lines++;
      used = 0;
    }
    used += width + (word.length - letters.length) * gap;
  }
  return lines;
}
