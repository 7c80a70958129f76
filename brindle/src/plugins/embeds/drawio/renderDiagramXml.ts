// A plain view of a diagram that has no picture yet: boxes, ellipses and diamonds, the lines between them, and labels.
import { assert, fromBase64ToUint8Array } from "../../../../../commons/index.ts";

const MOST_BYTES = 20_000_000;
const MARGIN = 8;
const FONT_SIZE = 12;
const ARROW_LENGTH = 8;

interface Point {
  x: number;
  y: number;
}

type Box = Point & { width: number; height: number };
type Style = Record<string, string | undefined>;

function parseXml(xml: string): Document {
  return new DOMParser().parseFromString(xml, "text/xml");
}

/** A few bytes can hold gigabytes of blanks. */
async function readText(stream: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<string> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  const reader = stream.getReader();
  for (let part; !(part = await reader.read()).done; chunks.push(part.value)) {
    size += part.value.length;
    if (size <= MOST_BYTES) continue;
    await reader.cancel();
    assert(false, "the diagram is too large");
  }
  return new Blob(chunks).text();
}

/** Of the first diagram in the file, which may be compressed. */
async function readModel(xml: string): Promise<Element> {
  const diagram = parseXml(xml).querySelector("mxfile:root > diagram");
  assert(diagram, "no diagram file");
  if (diagram.firstElementChild) return diagram.firstElementChild;
  const packed = new Blob([new Uint8Array(fromBase64ToUint8Array(diagram.textContent.trim()))]);
  const encoded = await readText(packed.stream().pipeThrough(new DecompressionStream("deflate-raw")));
  return parseXml(decodeURIComponent(encoded)).documentElement;
}

function readBox(geometry: Element | null): Box {
  const read = (name: string) => Number(geometry?.getAttribute(name)) || 0;
  return { x: read("x"), y: read("y"), width: read("width"), height: read("height") };
}

/** "ellipse;fillColor=#fff": a word alone names the shape. */
function readStyle(cell: Element): Style {
  const entries = (cell.getAttribute("style") ?? "").split(";").filter(Boolean);
  return Object.fromEntries(
    entries.map((entry) => (entry.includes("=") ? entry : `shape=${entry}`).split("=")),
  ) as Style;
}

/** A cell with fields of the user's own stands inside an element that has its id and label. */
function ownerOf(cell: Element): Element {
  return cell.hasAttribute("id") ? cell : (cell.parentElement ?? cell);
}

function readLabelLines(cell: Element, style: Style): string[] {
  const label = cell.getAttribute("value") ?? ownerOf(cell).getAttribute("label") ?? "";
  if (style.html !== "1") return label.split("\n");
  const { body } = new DOMParser().parseFromString(label.replace(/<(br|div|p|li)\b/gi, "\n$&"), "text/html");
  return body.textContent.trim().split("\n");
}

function centerOf({ x, y, width, height }: Box): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

/** Where the line from the box's middle to the point leaves the box. */
function exitOf(box: Box, toward: Point): Point {
  const { x, y } = centerOf(box);
  const [dx, dy] = [toward.x - x, toward.y - y];
  const share = Math.min(1, Math.abs(box.width / 2 / dx) || 0, Math.abs(box.height / 2 / dy) || 0);
  return { x: x + dx * share, y: y + dy * share };
}

class DiagramPicture {
  private readonly svg = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  private readonly cells: Map<string | null, Element>;
  private readonly extent: Point[] = [];

  constructor(model: Element) {
    this.cells = new Map([...model.querySelectorAll("mxCell")].map((cell) => [ownerOf(cell).id, cell]));
  }

  toMarkup(): string {
    for (const cell of this.cells.values()) {
      if (cell.getAttribute("vertex") === "1") this.drawVertex(cell, readStyle(cell));
      else if (cell.getAttribute("edge") === "1") this.drawEdge(cell, readStyle(cell));
    }
    if (this.extent.length === 0) return "";
    const [xs, ys] = [this.extent.map(({ x }) => x), this.extent.map(({ y }) => y)];
    const [x, y] = [Math.min(...xs) - MARGIN, Math.min(...ys) - MARGIN];
    const [width, height] = [Math.max(...xs) + MARGIN - x, Math.max(...ys) + MARGIN - y];
    for (const [name, value] of Object.entries({ width, height, viewBox: `${x} ${y} ${width} ${height}` }))
      this.svg.setAttribute(name, String(value));
    return new XMLSerializer().serializeToString(this.svg);
  }

  /** A cell's own place counts from its parent's. */
  private locate(cell: Element, part = cell.querySelector("mxGeometry")): Box {
    const box = readBox(part);
    const seen = new Set([cell]);
    for (const child of seen) {
      const parent = this.cells.get(child.getAttribute("parent"));
      if (!parent || seen.has(parent)) break;
      const { x, y } = readBox(parent.querySelector("mxGeometry"));
      Object.assign(box, { x: box.x + x, y: box.y + y });
      seen.add(parent);
    }
    return box;
  }

  private add(name: string, attributes: Record<string, string | number>): Element {
    const element = this.svg.appendChild(document.createElementNS(this.svg.namespaceURI, name));
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
    return element;
  }

  private drawVertex(cell: Element, style: Style): void {
    const box = this.locate(cell);
    const { x, y, width, height } = box;
    const middle = centerOf(box);
    const paint = { fill: style.fillColor ?? "#fff", stroke: style.strokeColor ?? "#000" };
    this.extent.push(box, { x: x + width, y: y + height });
    if (style.shape === "ellipse") {
      this.add("ellipse", { cx: middle.x, cy: middle.y, rx: width / 2, ry: height / 2, ...paint });
    } else if (style.shape === "rhombus") {
      this.add("path", {
        d: `M${middle.x} ${y}L${x + width} ${middle.y} ${middle.x} ${y + height} ${x} ${middle.y}z`,
        ...paint,
      });
    } else if (style.shape !== "text" && style.shape !== "group") {
      this.add("rect", { ...box, rx: style.rounded === "1" ? Math.min(width, height) * 0.15 : 0, ...paint });
    }
    this.drawLabel(cell, style, middle);
  }

  private drawEdge(cell: Element, style: Style): void {
    const end = (role: string) => {
      const vertex = this.cells.get(cell.getAttribute(role));
      return vertex ? this.locate(vertex) : this.locate(cell, cell.querySelector(`[as="${role}Point"]`));
    };
    const [source, target] = [end("source"), end("target")];
    const bends = [...cell.querySelectorAll('[as="points"] > *')].map((point) => this.locate(cell, point));
    const first = exitOf(source, bends[0] ?? centerOf(target));
    const last = exitOf(target, bends.at(-1) ?? centerOf(source));
    const points = [first, ...bends, last];
    const stroke = style.strokeColor ?? "#000";
    this.extent.push(...points);
    this.add("polyline", { points: points.map(({ x, y }) => `${x},${y}`).join(" "), fill: "none", stroke });

    const before = bends.at(-1) ?? first;
    if (style.endArrow !== "none") {
      const degrees = (Math.atan2(last.y - before.y, last.x - before.x) * 180) / Math.PI;
      const transform = `translate(${last.x} ${last.y}) rotate(${degrees})`;
      this.add("path", { d: `M0 0l${-ARROW_LENGTH} -4v8z`, transform, fill: stroke });
    }
    this.drawLabel(cell, style, { x: (before.x + last.x) / 2, y: (before.y + last.y) / 2 - FONT_SIZE / 2 });
  }

  private drawLabel(cell: Element, style: Style, { x, y }: Point): void {
    const size = Number(style.fontSize) || FONT_SIZE;
    const looks = {
      "font-size": size,
      "font-family": "sans-serif",
      "text-anchor": "middle",
      fill: style.fontColor ?? "#000",
    };
    readLabelLines(cell, style).forEach((line, index, { length }) => {
      if (line) this.add("text", { x, y: y + (index - length / 2 + 0.8) * size * 1.2, ...looks }).textContent = line;
    });
  }
}

/** SVG markup, to be shown as a picture only; "" for a diagram without cells. Fails on what is no diagram file. */
export async function renderDiagramXml(xml: string): Promise<string> {
  return new DiagramPicture(await readModel(xml)).toMarkup();
}
