import { type DocBlock, type DocData, isEmbedDocBlock, isListDocBlock, isTableDocBlock } from "../../commons/index.ts";
import { html, type Markup } from "../pages/Markup.ts";

const WIDTH = 136;
const HEIGHT = 172;
const LEFT = 10;
const LINE = WIDTH - 2 * LEFT;
const ROW_HEIGHT = 9;
const MOST_ROWS = 4;
const MOST_COLUMNS = 8;
const MOST_LETTERS = 60;

type Sketch = [shapes: Markup, height: number];

function sketchTable(rows: number, cols: number, y: number): Sketch {
  const height = rows * ROW_HEIGHT;
  const across = Array.from({ length: rows + 1 }, (_, row) => `M${LEFT} ${y + row * ROW_HEIGHT}h${LINE}`);
  const down = Array.from({ length: cols + 1 }, (_, col) => `M${LEFT + (col * LINE) / cols} ${y}v${height}`);
  return [html`<path d="${[...across, ...down].join("")}" stroke="#b2bccd" stroke-width="0.5" />`, height + 4];
}

function sketchText(block: DocBlock, y: number): Sketch {
  const text = (block.text ?? []).map(({ insert, attributes }) => (attributes?.box ? " " : insert)).join("");
  const marker = isListDocBlock(block) ? (block.checkbox ? "□ " : "• ") : "";
  // Control characters and halves of pairs would make the picture malformed.
  const words = (marker + text).slice(0, MOST_LETTERS).replaceAll(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, " ");
  const size = block.heading === 1 ? 11 : block.heading ? 7.5 : 6;
  const top = block.heading ? 3 : 0;
  const [weight, color] = block.heading ? [700, "#07142a"] : [400, "#505f79"];
  return [
    html`<text x="${LEFT}" y="${y + top + size}" font-size="${size}" font-weight="${weight}" fill="${color}"
      >${words}</text
    >`,
    top + size + 4,
  ];
}

function sketch(block: DocBlock, y: number): Sketch {
  if (block.text) return sketchText(block, y);
  if (isTableDocBlock(block))
    return sketchTable(Math.min(block.rows, MOST_ROWS), Math.min(block.cols, MOST_COLUMNS), y);
  const color = isEmbedDocBlock(block) ? "#d6e5ff" : "#eef3f8";
  return [html`<rect x="${LEFT}" y="${y}" width="${LINE}" height="28" rx="2" fill="${color}" />`, 32];
}

/** The top of a document in miniature, as SVG: its words, a grid for a table, a patch for anything else. */
export function drawPreview({ blocks }: DocData): string {
  const shapes: Markup[] = [];
  let y = 6;
  for (const block of blocks) {
    if (y >= HEIGHT) break;
    const [shape, height] = sketch(block, y);
    shapes.push(shape);
    y += height;
  }
  return html`<svg
    xmlns="http://www.w3.org/2000/svg"
    width="${WIDTH}"
    height="${HEIGHT}"
    viewBox="0 0 ${WIDTH} ${HEIGHT}"
    font-family="sans-serif"
  >
    <rect width="100%" height="100%" fill="#fff" />
    <svg width="${WIDTH - LEFT + 1}">${shapes}</svg>
  </svg>`.text;
}
