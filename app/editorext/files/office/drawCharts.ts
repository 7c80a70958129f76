// Draws a talk's charts as pictures. The package that draws slides leaves out what is below zero, stacks nothing, and
// passes over most charts with two kinds of series.
import { Chart, registerables } from "chart.js";
import { attempt } from "es-toolkit";
import { strFromU8, strToU8, type Unzipped } from "fflate";
import { base64ToBytes } from "../../../../base/index.ts";
import { openColors, type ReadColor } from "./openColors.ts";
import { child, DRAWING, find, findAll, parsePart, readLink, readRelationships, relate } from "./packageParts.ts";
import { readChart } from "./readChart.ts";
import { countUnpacked } from "./unpack.ts";

const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const CONTENT_TYPES = "[Content_Types].xml";
const UNITS_IN_PIXEL = 9525;
/** Of text, in 0.01 points. */
const USUAL_SIZE = 1800;
/** Of a chart's longer side. No slide is larger. */
const MOST_PIXELS = 6000;
const MOST_DRAWN_PIXELS = 2500;

Chart.register(...registerables);

function drawChart(
  part: Document,
  width: number,
  height: number,
  readColor: ReadColor,
): Uint8Array<ArrayBuffer> | undefined {
  const config = readChart(part, readColor);
  const side = Math.max(width, height);
  if (!config || !(width > 0 && height > 0) || side > MOST_PIXELS) return undefined;
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  const texts = findAll(part, "defRPr").filter((each) => Number(each.getAttribute("sz")) > 0);
  // The smallest leaves room for the chart itself.
  const size = Math.min(...texts.map((each) => Number(each.getAttribute("sz"))), USUAL_SIZE);
  Chart.defaults.font = { family: "Calibri, Arial, sans-serif", size: size / 75 };
  const color = texts.at(-1);
  Chart.defaults.color = readColor(color && find(color, "solidFill"), "tx1");
  const devicePixelRatio = Math.min(2, MOST_DRAWN_PIXELS / side);
  Object.assign(config.options ?? {}, { animation: false, responsive: false, devicePixelRatio });
  const chart = new Chart(canvas, config);
  const picture = canvas.toDataURL();
  chart.destroy();
  const bytes = base64ToBytes(picture.slice(picture.indexOf(",") + 1));
  countUnpacked(bytes.length);
  return bytes;
}

/** A chart that is left as it is gets drawn by the package. */
export function drawCharts(files: Unzipped): void {
  for (const name of Object.keys(files).filter((each) => /^ppt\/slides\/[^/]+\.xml$/.test(each))) {
    const slide = parsePart(files, name);
    const charts = findAll(slide, "chart");
    if (charts.length === 0) continue;
    const parts = readRelationships(files, name);
    const readColor = openColors(files, name);
    for (const chart of charts) {
      const frame = chart.closest("graphicFrame");
      const place = frame && child(frame, "xfrm");
      const size = place && child(place, "ext");
      const [width = 0, height = 0] = ["cx", "cy"].map((side) =>
        Math.round(Number(size?.getAttribute(side)) / UNITS_IN_PIXEL),
      );
      const id = readLink(chart, "id");
      // One chart that can't be drawn, or is one too many, is no reason to show no slides.
      const [, picture] = attempt(() => drawChart(parsePart(files, parts.get(id)), width, height, readColor));
      if (!frame || !place || !picture) continue;
      const target = `ppt/media/${id}-of-${name.replace(/.*\//, "")}.png`;
      files[target] = picture;
      relate(files, name, `${id}-drawn`, `${OFFICE}/image`, target);
      const make = (space: string | null, tag: string, ...content: Node[]) => {
        const made = slide.createElementNS(space, tag);
        made.append(...content);
        return made;
      };
      const source = make(DRAWING, "a:blip");
      source.setAttributeNS(OFFICE, "r:embed", `${id}-drawn`);
      const looks = make(frame.namespaceURI, "p:spPr", make(DRAWING, "a:xfrm", ...place.childNodes));
      frame.replaceWith(make(frame.namespaceURI, "p:pic", make(frame.namespaceURI, "p:blipFill", source), looks));
    }
    files[name] = strToU8(new XMLSerializer().serializeToString(slide));
  }
  const types = files[CONTENT_TYPES];
  const png = `<Default Extension="png" ContentType="image/png"/>`;
  if (types) files[CONTENT_TYPES] = strToU8(strFromU8(types).replace(/<\/[^>]+>\s*$/, `${png}$&`));
}
