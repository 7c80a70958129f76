import { memoize } from "es-toolkit";

/** In pixels, unless a look has an indent. */
const PADDING = 3;
const BORDER = 1;

const context = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

const measureIn = memoize((look: string) => {
  const { style } = document.createElement("td");
  style.cssText = look;
  // Turned text makes its row higher.
  if (style.writingMode) return () => 0;
  const indent = Number.parseFloat(style.paddingLeft || style.paddingRight) || PADDING;
  return memoize((text: string) => {
    context.font = style.font;
    return Math.ceil(context.measureText(text).width) + indent + PADDING + BORDER;
  });
});

/**
 * How wide a cell has to be for a line of text, in pixels.
 * @param look Declarations that name a font.
 */
export function measureInCell(text: string, look: string): number {
  // Digits are as wide as each other in the fonts of sheets, so that few different texts are left to measure.
  return measureIn(look)(text.replace(/\d/g, "0"));
}

/** How wide a digit is, in pixels. */
export function measureDigit(look: string): number {
  const { style } = document.createElement("td");
  style.cssText = look;
  context.font = style.font;
  return context.measureText("0").width;
}
