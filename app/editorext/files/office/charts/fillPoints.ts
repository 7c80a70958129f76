import { type CellObject, utils, type WorkBook } from "@e965/xlsx";
import { range } from "es-toolkit";
import { find } from "../packageParts.ts";
import { countPoints } from "./chartParts.ts";

/** A sheet's name, in quotes if need be, and the cells. */
const PLACE = /^(?:'((?:[^']|'')+)'|([^'!]+))!(\$?[A-Z]+\$?\d+(?::\$?[A-Z]+\$?\d+)?)$/;

/**
 * Programs that make workbooks without drawing them store only where the values are, and not what was last shown.
 * @param isComputed Else a 0 can stand for each formula, in the chart as well.
 */
export function fillPoints(chart: Document, sheets: WorkBook["Sheets"], isComputed: boolean): void {
  for (const source of chart.querySelectorAll("numRef, strRef, multiLvlStrRef")) {
    const [, quoted, plain, cells] = PLACE.exec(find(source, "f")?.textContent ?? "") ?? [];
    const sheet = sheets[quoted?.replaceAll("''", "'") ?? plain ?? ""];
    const isFilled = !!find(source, "pt");
    if (!sheet || !cells || (isFilled && isComputed)) continue;
    const { s, e } = utils.decode_range(cells);
    const { e: end } = utils.decode_range(sheet["!ref"] ?? "A1");
    // Of long sheets only the first rows were read.
    if (!isFilled && sheet["!fullref"] && e.r > end.r) throw new Error("values are missing");
    const rowCount = Math.max(0, Math.min(e.r, end.r) + 1 - s.r);
    countPoints(rowCount * (e.c - s.c + 1));

    const make = (name: string, ...content: (Element | string)[]) => {
      const made = chart.createElementNS(source.namespaceURI, name);
      made.append(...content);
      return made;
    };
    const rows = range(s.r, s.r + rowCount).filter((row) => !sheet["!rows"]?.[row]?.hidden);
    const columns = range(s.c, e.c + 1).filter((column) => !sheet["!cols"]?.[column]?.hidden);
    const data = sheet["!data"] as (CellObject | undefined)[][];
    const lines =
      rows.length >= columns.length
        ? columns.map((column) => rows.map((row) => data[row]?.[column]))
        : rows.map((row) => columns.map((column) => data[row]?.[column]));
    const isUncomputed = (cell: CellObject | undefined) => cell?.f && (cell.t === "z" || (!isComputed && !cell.v));
    if (lines.flat().some(isUncomputed)) throw new Error("values are missing");
    if (isFilled) continue;
    // The names next to the values come first.
    for (const line of lines.toReversed()) {
      const points = line.flatMap((cell, at) => {
        if (cell?.v === undefined) return [];
        const point = make("pt", String(cell.v));
        point.setAttribute("idx", String(at));
        return [point];
      });
      source.append(make("formatCode", String(line[0]?.z ?? "General")), make("lvl", ...points));
    }
  }
}
