import type { Unzipped } from "fflate";
import { bytesToBase64 } from "../../../../base/index.ts";
import { find, findAll, parsePart, readRelationships } from "./packageParts.ts";

/** In pixels, unless a sheet says otherwise. */
export const COLUMN_WIDTH = 64;
export const ROW_HEIGHT = 20;

const UNITS_IN_PIXEL = 9525;
const PICTURE = /\.(?:png|jpe?g|gif|bmp|webp)$/i;
/** More than a sheet that people look at has. */
const MOST_OBJECTS = 100;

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
  const drawn = sizes.slice(0, count).reduce((sum, size) => sum + size, 0);
  return drawn + Math.max(0, count - sizes.length) * usualSize;
}

/** How far a corner lies from that of the first cell. */
function readCorner(corner: Element, columns: number[], rows: number[]): [left: number, top: number] {
  const read = (name: string) => Number(find(corner, name)?.textContent) || 0;
  return [
    measure(columns, read("col"), COLUMN_WIDTH) + read("colOff") / UNITS_IN_PIXEL,
    measure(rows, read("row"), ROW_HEIGHT) + read("rowOff") / UNITS_IN_PIXEL,
  ];
}

/**
 * The pictures over a sheet's cells, and a field in the place of each chart.
 * @param columns The sizes of the columns and rows by the file, which give a picture its own.
 * @param drawnColumns Some are wider, and move what lies further right.
 */
export function drawOverSheet(
  files: Unzipped,
  sheetPart: string,
  columns: number[],
  rows: number[],
  drawnColumns: number[],
): string {
  const drawings = [...readRelationships(files, sheetPart).values()].filter((part) =>
    /\/drawings\/.*\.xml$/.test(part),
  );
  return drawings
    .flatMap((drawing) => {
      const parts = readRelationships(files, drawing);
      return findAll(parsePart(files, drawing), "from")
        .slice(0, MOST_OBJECTS)
        .map((from) => {
          const anchor = from.parentElement as Element;
          const [left, top] = readCorner(from, columns, rows);
          const to = find(anchor, "to");
          const size = find(anchor, "ext");
          const [right, bottom] = to
            ? readCorner(to, columns, rows)
            : [
                left + Number(size?.getAttribute("cx")) / UNITS_IN_PIXEL,
                top + Number(size?.getAttribute("cy")) / UNITS_IN_PIXEL,
              ];
          const [drawnLeft] = readCorner(from, drawnColumns, rows);
          const place = `style="left: ${drawnLeft}px; top: ${top}px; width: ${right - left}px; height: ${bottom - top}px"`;
          const embedded = [...(find(anchor, "blip")?.attributes ?? [])].find(({ localName }) => localName === "embed");
          const picture = parts.get(embedded?.value ?? null) ?? "";
          // Browsers look into a picture for its type.
          if (files[picture] && PICTURE.test(picture))
            return `<img ${place} src="data:image/png;base64,${bytesToBase64(files[picture])}">`;
          return find(anchor, "graphicFrame") ? `<div class="left-out" ${place}></div>` : "";
        });
    })
    .join("");
}
