// Takes the words and pictures out of a Word file's drawings that the package which draws it passes over.
import type { Unzipped } from "fflate";
import { descend } from "./charts/chartParts.ts";
import { embedChart } from "./charts/embedChart.ts";
import { child, find, findAll, isNew, make, parsePart, readLink } from "./packageParts.ts";

/** In the units of the file, of which an inch has 914,400. */
const UNITS: Record<string, number> = { cm: 360_000, in: 914_400, mm: 36_000, pt: 12_700, px: 9525 };
/** Of turns, in the units of the file, of which a degree has 60,000. */
const TURNS: Record<string, number> = { "": 60_000, fd: 60_000 / 65_536 };
/** Of red, green and blue together. */
const LIGHTEST_TEXT = 600;

/** What older programs don't know is stored twice, the second time as they read it. */
export function chooseAlternatives(part: Document): void {
  for (const choice of findAll(part, "AlternateContent")) {
    const ways = [...choice.children];
    const way =
      ways.find((each) => find(each, "txbxContent") ?? find(each, "pic")) ??
      ways.find((each) => find(each, "chart")) ??
      ways.findLast((each) => each.childElementCount > 0);
    choice.replaceWith(...(way?.childNodes ?? []));
  }
}

const readAttribute = (element: Element | undefined, name: string) => Number(element?.getAttribute(name)) || 0;

function makePicture(near: Element, id: string, width: number, height: number, turn = 0): Element {
  const size = make(near, "ext");
  size.setAttribute("cx", String(Math.round(width)));
  size.setAttribute("cy", String(Math.round(height)));
  const source = make(near, "blip");
  source.setAttribute("embed", id);
  const frame = make(near, "xfrm", size);
  frame.setAttribute("rot", String(turn));
  const looks = make(near, "spPr", frame);
  const picture = make(near, "pic", make(near, "blipFill", source), looks);
  return make(near, "drawing", make(near, "inline", make(near, "graphic", make(near, "graphicData", picture))));
}

const CHART_HOST = { theme: "word/theme/theme1.xml", textSize: 13, scale: 1, ground: "white", frame: "#ccc" };

/** A chart becomes a picture in its place, unless nobody here can draw it. */
export function openCharts(part: Document, files: Unzipped, name: string, places: Map<string | null, string>): void {
  for (const chart of findAll(part, "chart")) {
    const frame = chart.closest("graphicFrame");
    const whole = chart.closest("inline, anchor");
    const size = frame ? descend(frame, "xfrm", "ext") : whole && child(whole, "extent");
    const id = size && embedChart(files, name, places, chart, size, CHART_HOST);
    const picture = id && makePicture(chart, id, readAttribute(size, "cx"), readAttribute(size, "cy"));
    if (picture) chart.replaceWith(find(picture, "pic") as Element);
  }
}

/** The pictures of a group have a scale of their own, and turn with it. */
function readGroup(drawing: Element): Element[] {
  const group = find(drawing, "grpSpPr");
  const inner = readAttribute(group && find(group, "chExt"), "cx");
  const outer = readAttribute(find(drawing, "extent"), "cx");
  const scale = inner && outer ? outer / inner : 1;
  const turns = new Map<Element | null | undefined, number>();
  for (const frame of drawing.querySelectorAll("grpSpPr > xfrm, spPr > xfrm"))
    turns.set(frame.parentElement?.parentElement, readAttribute(frame, "rot"));
  return findAll(drawing, "pic").map((picture) => {
    const size = descend(picture, "spPr", "xfrm", "ext");
    const id = readLink(find(picture, "blip") ?? picture, "embed");
    const [width, height] = [readAttribute(size, "cx") * scale, readAttribute(size, "cy") * scale];
    let turn = 0;
    for (let each: Element | null = picture; each; each = each.parentElement) turn += turns.get(each) ?? 0;
    return makePicture(drawing, id, width, height, turn);
  });
}

function readMeasure(style: string, name: string, units: Record<string, number>): number {
  const [, count = 0, unit = ""] = new RegExp(`(?:^|;)\\s*${name}:\\s*(-?[\\d.]+)(\\w*)`).exec(style) ?? [];
  return Number(count) * (units[unit] ?? 0);
}

/** A drawing as older programs wrote it, and the face of what another program has made. */
function readOldPictures(drawing: Element): Element[] {
  const [first] = drawing.querySelectorAll("[style]");
  return findAll(drawing, "imagedata").map((picture) => {
    const styles = [picture.parentElement, first].map((each) => each?.getAttribute("style") ?? "");
    const [width = 0, height = 0] = ["width", "height"].map((name) => {
      const lengths = styles.map((style) => readMeasure(style, name, UNITS));
      return lengths.find(Boolean);
    });
    const turn = readMeasure(styles[0] ?? "", "rotation", TURNS);
    return makePicture(drawing, readLink(picture, "id"), width, height, turn);
  });
}

/** Without its box, whose colour isn't shown, light text would be white on white. */
function darkenText(box: Element): void {
  for (const color of findAll(box, "color")) {
    const parts = readLink(color, "val").match(/[\da-f]{2}/gi) ?? [];
    if (parts.reduce((sum, part) => sum + Number.parseInt(part, 16), 0) > LIGHTEST_TEXT) color.remove();
  }
}

/** A diagram's words lie in a part of their own. */
function readDiagram(drawing: Element, files: Unzipped, places: Map<string | null, string>): Element[] {
  const named = find(drawing, "relIds");
  const data = named && places.get(readLink(named, "dm"));
  const points = data && isNew(data) ? findAll(parsePart(files, data), "pt") : [];
  const lines = points.flatMap((point) => findAll(point, "p").map((line) => line.textContent));
  return lines.filter(Boolean).map((line) => make(drawing, "p", make(drawing, "r", make(drawing, "t", line))));
}

/** Text of a box would be cut off, lie over other text or be missing. So it follows the paragraph that holds the box. */
export function openDrawings(part: Document, files: Unzipped, places: Map<string | null, string>): void {
  // Those within a box come before it.
  for (const drawing of [...part.querySelectorAll("drawing, pict, object")].toReversed()) {
    const boxes = findAll(drawing, "txbxContent");
    for (const box of boxes) darkenText(box);
    const lines = [...boxes.flatMap((box) => [...box.childNodes]), ...readDiagram(drawing, files, places)];
    drawing.closest("p")?.after(...lines);
    const isPicture = find(drawing, "graphicData")?.firstElementChild?.localName === "pic";
    const letters = findAll(drawing, "textpath").map((each) => make(drawing, "t", each.getAttribute("string") ?? ""));
    const content = [...(isPicture ? [] : readGroup(drawing)), ...readOldPictures(drawing), ...letters];
    if (boxes.length > 0 || content.length > 0) drawing.replaceWith(...content);
  }
}
