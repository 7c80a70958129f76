// Draws a talk's charts as pictures. The package that draws slides leaves out what is below zero, stacks nothing, and
// passes over most charts with two kinds of series.
import { strFromU8, strToU8, type Unzipped } from "fflate";
import { child, DRAWING, find, findAll, findTemplates, parsePart, readRelationships } from "../packageParts.ts";
import { isTimeUp } from "./chartParts.ts";
import { embedChart } from "./embedChart.ts";

const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
/** In pixels. */
const TEXT_SIZE = 24;
const UNITS_IN_PIXEL = 9525;

/**
 * A chart that is left as it is gets drawn by the package.
 * @param shownWidth Of a slide, in pixels of the page.
 */
export function drawSlideCharts(files: Unzipped, shownWidth: number): void {
  const size = find(parsePart(files, "ppt/presentation.xml"), "sldSz");
  const width = Number(size?.getAttribute("cx")) / UNITS_IN_PIXEL;
  const scale = width > 0 ? shownWidth / width : 1;
  for (const name of Object.keys(files).filter((each) => /^ppt\/slides\/[^/]+\.xml$/.test(each))) {
    // Reading all slides of a long talk takes as long as drawing them.
    if (!strFromU8(files[name] ?? new Uint8Array(), true).includes("chart")) continue;
    const slide = parsePart(files, name);
    if (!find(slide, "chart")) continue;
    // Of the newest kinds there is a picture for programs that don't know them.
    for (const choice of findAll(slide, "AlternateContent")) {
      const picture = child(choice, "Fallback");
      if (picture && find(choice, "chart") && find(picture, "blip")) choice.replaceWith(...picture.childNodes);
    }
    const places = readRelationships(files, name);
    const { master, theme } = findTemplates(files, name);
    const host = {
      theme,
      colorNames: find(parsePart(files, master), "clrMap"),
      textSize: TEXT_SIZE,
      scale,
      ground: "transparent",
      frame: "transparent",
    };
    for (const chart of findAll(slide, "chart")) {
      const frame = chart.closest("graphicFrame");
      const place = frame && child(frame, "xfrm");
      const picture = place && embedChart(files, name, places, chart, child(place, "ext"), host);
      if (!place || !(picture || isTimeUp())) continue;
      const make = (space: string | null, tag: string, ...content: (Node | string)[]) => {
        const made = slide.createElementNS(space, tag);
        made.append(...content);
        return made;
      };
      const looks = make(frame.namespaceURI, "p:spPr", make(DRAWING, "a:xfrm", ...place.childNodes));
      if (!picture) {
        const name = make(DRAWING, "a:t", find(frame, "cNvPr")?.getAttribute("name") || "…");
        const text = make(DRAWING, "a:p", make(DRAWING, "a:r", name));
        frame.replaceWith(make(frame.namespaceURI, "p:sp", looks, make(frame.namespaceURI, "p:txBody", text)));
        continue;
      }
      const source = make(DRAWING, "a:blip");
      source.setAttributeNS(OFFICE, "r:embed", picture);
      frame.replaceWith(make(frame.namespaceURI, "p:pic", make(frame.namespaceURI, "p:blipFill", source), looks));
    }
    files[name] = strToU8(new XMLSerializer().serializeToString(slide));
  }
}
