import { strFromU8, strToU8, type Unzipped } from "fflate";
import { readLink, relate } from "../packageParts.ts";
import { drawChart, type ChartHost } from "./drawChart.ts";

const IMAGE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/image";
const CONTENT_TYPES = "[Content_Types].xml";
const PNG = `<Default Extension="png" ContentType="image/png"/>`;
const UNITS_IN_PIXEL = 9525;

/**
 * Adds the picture of a chart to a package.
 * @param holder The part that names the chart, and what it names, by id.
 * @param size The element that tells its size.
 * @returns By which id the part names the picture. Nothing if there is none.
 */
export function embedChart(
  files: Unzipped,
  holder: string,
  places: Map<string | null, string>,
  chart: Element,
  size: Element | undefined,
  host: ChartHost,
): string | undefined {
  const id = readLink(chart, "id");
  const part = places.get(id);
  const [width = 0, height = 0] = ["cx", "cy"].map((side) =>
    Math.round(Number(size?.getAttribute(side)) / UNITS_IN_PIXEL),
  );
  const picture = drawChart(files, part, width, height, host);
  if (!part || !picture) return undefined;
  const ownId = `${id}-drawn`;
  if (places.has(ownId)) return ownId;
  const target = `${part}.png`;
  const types = strFromU8(files[CONTENT_TYPES] ?? new Uint8Array());
  if (!types.includes(PNG)) files[CONTENT_TYPES] = strToU8(types.replace(/<\/[^>]+>\s*$/, `${PNG}$&`));
  files[target] = picture;
  relate(files, holder, ownId, IMAGE, target);
  places.set(ownId, target);
  return ownId;
}
