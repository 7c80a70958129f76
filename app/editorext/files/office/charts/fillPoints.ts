import { type CellObject, utils, type WorkBook } from "@e965/xlsx";
import { range } from "es-toolkit";
import { find } from "../packageParts.ts";
import { countPoints } from "./chartParts.ts";

/** A sheet's name, in quotes if need be, and the cells. */
const PLACE = /^(?:'((?:[^']|'')+)'|([^'!]+))!(\$?[A-Z]+\$?\d+(?::\$?[A-Z]+\$?\d+)?)$/;

/** Programs that make workbooks without drawing them store only where the values are, and not what was last shown. */
export function fillPoints(chart: Document, sheets: WorkBook["Sheets"]): void {
  for (const source of chart.querySelectorAll("numRef, strRef, multiLvlStrRef")) {
    const [, quoted, plain, cells] = PLACE.exec(find(source, "f")?.textContent ?? "") ?? [];
    const sheet = sheets[quoted?.replaceAll("''", "'") ?? plain ?? ""];
    if (!sheet || !cells || find(source, "pt")) continue;
    const { s, e } = utils.decode_range(cells);
    countPoints((e.r - s.r + 1) * (e.c - s.c + 1));
    // Of long sheets only the first rows were read.
    if (sheet["!fullref"] && e.r > utils.decode_range(sheet["!ref"] ?? "A1").e.r) throw new Error("values are missing");

    const make = (name: string, ...content: (Element | string)[]) => {
      const made = chart.createElementNS(source.namespaceURI, name);
      made.append(...content);
      return made;
    };
    const rows = range(s.r, e.r + 1).filter((row) => !sheet["!rows"]?.[row]?.hidden);
    const columns = range(s.c, e.c + 1).filter((column) => !sheet["!cols"]?.[column]?.hidden);
    const data = sheet["!data"] as (CellObject | undefined)[][];
    const lines =
      rows.length >= columns.length
        ? columns.map((column) => rows.map((row) => data[row]?.[column]))
        : rows.map((row) => columns.map((column) => data[row]?.[column]));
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
