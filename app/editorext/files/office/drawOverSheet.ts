import { escape, sum } from "es-toolkit";
import type { Unzipped } from "fflate";
import { bytesToBase64 } from "../../../../base/index.ts";
import { type ChartHost, drawChart } from "./charts/drawChart.ts";
import { find, findAll, parsePart, readLink, readRelationships } from "./packageParts.ts";
import { countUnpacked } from "./unpack.ts";

/** In pixels, unless a sheet says otherwise. */
export const ROW_HEIGHT = 20;

const UNITS_IN_PIXEL = 9525;
const PICTURE = /\.(?:png|jpe?g|gif|bmp|webp)$/i;
/** More than a sheet that people look at has. */
export const MOST_OBJECTS = 100;
/** Of a chart's text, in pixels. */
const TEXT_SIZE = 13;
/** Of a text box, in 0.01 points. */
const USUAL_TEXT_SIZE = 1100;

/** By name. The package that reads the cells passes over what lies on them. */
export function findSheetParts(files: Unzipped): Map<string | null, string | undefined> {
  const parts = readRelationships(files, "xl/workbook.xml");
  return new Map(
    findAll(parsePart(files, "xl/workbook.xml"), "sheet").map((sheet) => {
      const id = [...sheet.attributes].find(({ localName, prefix }) => localName === "id" && prefix)?.value;
      return [sheet.getAttribute("name"), parts.get(id ?? null)];
    }),
  );
}

/** In pixels, and as large as usual after the last that is drawn. */
function measure(sizes: number[], count: number, usualSize: number): number {
  return sum(sizes.slice(0, count)) + Math.max(0, count - sizes.length) * usualSize;
}

const readNumber = (corner: Element, name: string) => Number(find(corner, name)?.textContent) || 0;

/** How far a corner lies from that of the first cell. */
const readCorner = (
  corner: Element,
  columns: number[],
  usualWidth: number,
  rows: number[],
): [left: number, top: number] => [
  measure(columns, readNumber(corner, "col"), usualWidth) + readNumber(corner, "colOff") / UNITS_IN_PIXEL,
  measure(rows, readNumber(corner, "row"), ROW_HEIGHT) + readNumber(corner, "rowOff") / UNITS_IN_PIXEL,
];

const readPair = (element: Element | undefined, names: string[]) =>
  names.map((name) => (Number(element?.getAttribute(name)) || 0) / UNITS_IN_PIXEL);

/**
 * The pictures, charts and words over a sheet's cells, and a field in the place of what isn't known. Each is a cell at the
 * end of the last row that lies above it: text makes some rows higher than the file says.
 * @param complete Gives a chart the values that only the cells tell.
 * @param columns The sizes of the columns and rows by the file, which give a picture its own.
 * @param drawnColumns Some are wider, and move what lies further right.
 * @returns By the number of the row, which is 0 for that of the columns' names.
 */
export function drawOverSheet(
  files: Unzipped,
  complete: ChartHost["complete"],
  sheetPart: string,
  columns: number[],
  usualWidth: number,
  rows: number[],
  drawnColumns: number[],
): [row: number, cell: string][] {
  const host = {
    theme: Object.keys(files).find((name) => /^xl\/theme\/[^/]*\.xml$/.test(name)),
    textSize: TEXT_SIZE,
    scale: 1,
    ground: "white",
    frame: "#ccc",
    complete,
  };
  const drawings = [...readRelationships(files, sheetPart).values()].filter((part) =>
    /\/drawings\/.*\.xml$/.test(part),
  );
  return drawings.flatMap((drawing) => {
    const parts = readRelationships(files, drawing);
    const anchors = [...parsePart(files, drawing).documentElement.children];
    return anchors.slice(0, MOST_OBJECTS).map((anchor, index) => {
      const from = find(anchor, "from");
      const to = find(anchor, "to");
      const [ownLeft = 0, ownTop = 0] = readPair(find(anchor, "pos"), ["x", "y"]);
      const [left, top] = from ? readCorner(from, columns, usualWidth, rows) : [ownLeft, ownTop];
      const [ownWidth = 0, ownHeight = 0] = readPair(find(anchor, "ext"), ["cx", "cy"]);
      const [right, bottom] = to ? readCorner(to, columns, usualWidth, rows) : [left + ownWidth, top + ownHeight];
      const [drawnLeft] = from ? readCorner(from, drawnColumns, usualWidth, rows) : [left];
      const [width, height] = [Math.round(right - left), Math.round(bottom - top)];
      const row = 1 + rows.slice(0, from ? readNumber(from, "row") : 0).findLastIndex((each) => each > 0);
      const place = `style="left: ${drawnLeft - sum(drawnColumns)}px; top: calc(100% + ${top - measure(rows, row, ROW_HEIGHT)}px); z-index: ${index}; width: ${width}px; height: ${height}px"`;
      const write = (content: string): [number, string] => [row, `<td class="over">${content}</td>`];

      const embedded = parts.get(readLink(find(anchor, "blip") ?? anchor, "embed")) ?? "";
      const chart = find(anchor, "chart");
      const picture =
        (PICTURE.test(embedded) && files[embedded]) ||
        (chart && drawChart(files, parts.get(readLink(chart, "id")), width, height, host));
      // Browsers look into a picture for its type.
      if (picture) {
        countUnpacked(picture.length);
        return write(`<img ${place} src="data:image/png;base64,${bytesToBase64(picture)}">`);
      }
      if (find(anchor, "graphicFrame")) return write(`<div class="left-out" ${place}></div>`);
      if (find(anchor, "cNvPr")?.getAttribute("hidden") === "1") return write("");
      // What older programs don't know is stored twice, the second time as they read it: a formula in one line.
      const lines = findAll(anchor, "p").filter((line) => {
        const other = line.closest("Choice")?.nextElementSibling;
        // They can also get a picture, and a blank beside it.
        return !other || findAll(other, "t").every((words) => !words.textContent.trim());
      });
      const words = lines.map((line) => escape(line.textContent));
      // The cells below some are to be seen, and those between the shapes of a group.
      const isClear = anchor.querySelector("grpSp, spPr > noFill, spPr > solidFill alpha");
      const ground = isClear ? "" : " filled";
      const size = Number(find(anchor, "rPr")?.getAttribute("sz") ?? USUAL_TEXT_SIZE) / 100;
      const text = `<div style="font-size: ${size}pt">${words.join("<br>")}</div>`;
      return write(words.some(Boolean) ? `<div class="words${ground}" ${place}>${text}</div>` : "");
    });
  });
}
