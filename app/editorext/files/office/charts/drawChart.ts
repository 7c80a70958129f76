import { Chart, registerables } from "chart.js";
import { attempt } from "es-toolkit";
import type { Unzipped } from "fflate";
import { base64ToBytes } from "../../../../../base/index.ts";
import { openColors } from "../openColors.ts";
import { find, parsePart, readRelationships } from "../packageParts.ts";
import { countUnpacked } from "../unpack.ts";
import { countPoints, isTimeShort } from "./chartParts.ts";
import { composeChart } from "./composeChart.ts";
import { readChart, type UsualLooks } from "./readChart.ts";

/** Of a chart's longer side. No page or slide is larger. */
const MOST_PIXELS = 6000;
const MOST_DRAWN_PIXELS = 1600;
/** Where there are many. */
const FEWER_DRAWN_PIXELS = 800;
/** Each chart takes as long as so many points, and so do a thousand of its dots or bytes. */
const POINTS_OF_CHART = 300;

/** What a file gives the charts in it. */
export interface ChartHost extends UsualLooks {
  /** The part that tells the colours, and what else stands for their names. */
  theme: string | undefined;
  colorNames?: Element;
  /** How many pixels of the page show one of the file's. */
  scale: number;
  /** Puts in what the file leaves to the program. */
  complete?(part: Document): void;
}

Chart.register(...registerables);

function draw(files: Unzipped, name: string, width: number, height: number, host: ChartHost) {
  const side = Math.max(width, height);
  if (!(width > 0 && height > 0) || side > MOST_PIXELS) return undefined;
  // As sharp as the screen: each dot takes time.
  const mostPixels = isTimeShort() ? FEWER_DRAWN_PIXELS : MOST_DRAWN_PIXELS;
  const pixelRatio = Math.min(Math.max(1, devicePixelRatio) * host.scale, 2, mostPixels / side);
  const dots = width * height * pixelRatio ** 2;
  countPoints(POINTS_OF_CHART + (dots + (files[name]?.length ?? 0)) / 1000);
  const part = parsePart(files, name);
  host.complete?.(part);
  // A chart can have brought its colours along.
  const ownTheme = [...readRelationships(files, name).values()].find((each) => /themeOverride/.test(each));
  const colorNames = find(part, "clrMapOvr") ?? host.colorNames;
  const readColor = openColors(files, ownTheme ?? host.theme, colorNames);
  const chart = readChart(part, readColor, host);
  if (!chart) return undefined;
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  const config = composeChart(chart, width, height);
  Object.assign(config.options ?? {}, { animation: false, responsive: false, devicePixelRatio: pixelRatio });
  const drawing = new Chart(canvas, config);
  const picture = canvas.toDataURL();
  drawing.destroy();
  const bytes = base64ToBytes(picture.slice(picture.indexOf(",") + 1));
  countUnpacked(bytes.length);
  return bytes;
}

const drawn = new Map<string, Uint8Array<ArrayBuffer> | undefined>();

/**
 * A picture of a chart, in the size in pixels that it has in the file.
 * @returns Nothing if the chart is of an unknown kind, damaged, or one too many: no reason to show nothing of its file.
 */
export function drawChart(
  files: Unzipped,
  part = "",
  width: number,
  height: number,
  host: ChartHost,
): Uint8Array<ArrayBuffer> | undefined {
  // Thousands of places can name the same one.
  if (!drawn.has(part)) {
    const [, picture] = attempt(() => draw(files, part, width, height, host));
    drawn.set(part, picture ?? undefined);
  }
  return drawn.get(part);
}
