import type { TextLook } from "./Chart.ts";

export const FONTS = "Calibri, Carlito, Arial, sans-serif";

const brush = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

export function measureText(text: string, { size, weight }: TextLook): number {
  brush.font = `${weight} ${size}px ${FONTS}`;
  return brush.measureText(text).width;
}

/** In lines that are no wider than this, if its words aren't. */
export function wrapText(text: string, look: TextLook, room: number): string[] {
  const lines = [""];
  // Chinese and Japanese lines end anywhere.
  for (const word of text.split(/(?<=[\s\u3000-\u9fff])/)) {
    const line = (lines.at(-1) ?? "") + word;
    if (line !== word && measureText(line.trimEnd(), look) > room) lines.push(word);
    else lines[lines.length - 1] = line;
  }
  return lines.map((line) => line.trim());
}
