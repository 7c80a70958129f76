import { memoize } from "es-toolkit";

/** In pixels, unless a look has others. */
const PADDING = 3;
const BORDER = 1;

const context = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

const readLook = memoize((look: string) => {
  const { style } = document.createElement("td");
  style.cssText = look;
  const readPadding = (side: string) => (side ? Number.parseFloat(side) : PADDING);
  const before = readPadding(style.paddingLeft);
  const behind = readPadding(style.paddingRight) + BORDER;
  const measure = memoize((text: string) => {
    context.font = style.font;
    return before + Math.ceil(context.measureText(text).width) + behind;
  });
  return { font: style.font, behind, measure, isTurned: !!style.writingMode };
});

/**
 * How wide a cell has to be for a line of text, in pixels.
 * @param look Declarations that name a font.
 */
export function measureInCell(text: string, look: string): number {
  const { measure, isTurned } = readLook(look);
  // Turned text makes its row higher. Digits are as wide as each other in the fonts of sheets, so that few different texts
  // are left to measure.
  return isTurned ? 0 : measure(text.replace(/\d/g, "0"));
}

/** How much of that lies behind the text. */
export const measureBehind = (look: string) => readLook(look).behind;

/** How wide a digit is, in pixels. */
export function measureDigit(look: string): number {
  context.font = readLook(look).font;
  return context.measureText("0").width;
}
