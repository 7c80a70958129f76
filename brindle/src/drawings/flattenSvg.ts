import { genId } from "../../../commons/index.ts";

const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

const SHAPES =
  "g path rect line polygon polyline ellipse circle text tspan defs marker symbol use linearGradient stop".split(" ");
/** They only hold others, which are kept. */
const WRAPPERS = ["a", "switch", "svg"];
const GEOMETRY =
  /^(d|points|[cd]?[xy][12]?|r[xy]?|width|height|transform|viewBox|ref[XY]|orient|marker(Width|Height|Units)|gradientUnits|offset|xml:space)$/;

const INHERITED_STYLES = [
  ..."fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-dasharray stroke-linecap".split(" "),
  ..."stroke-linejoin font-family font-size font-style font-weight text-anchor dominant-baseline".split(" "),
  ..."letter-spacing marker-start marker-mid marker-end visibility".split(" "),
];
/** With the values that need not be written. */
const OWN_STYLES = {
  opacity: "1",
  "text-decoration": "none",
  "alignment-baseline": "auto",
  "stop-color": "rgb(0, 0, 0)",
  "stop-opacity": "1",
};

/** Anything else in a "url(…)" names a resource. */
const LOCAL_REFERENCE = /^url\("?#([\w-]+)"?\)$/;

/** Mixed colours, and those of newer notations: other programs take them for black. */
const NEW_COLOR = /^(?:color|(?:ok)?(?:lab|lch))\(/;
let pixel: OffscreenCanvasRenderingContext2D | null;

function toKnownNotation(color: string): string {
  pixel ??= new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!pixel) return color;
  pixel.clearRect(0, 0, 1, 1);
  pixel.fillStyle = color;
  pixel.fillRect(0, 0, 1, 1);
  const [red, green, blue, alpha = 0] = pixel.getImageData(0, 0, 1, 1).data;
  return alpha === 255 ? `rgb(${red}, ${green}, ${blue})` : `rgba(${red}, ${green}, ${blue}, ${alpha / 255})`;
}

function copyStyles(style: CSSStyleDeclaration, around: CSSStyleDeclaration | null, copy: Element, idPrefix: string) {
  const set = (name: string, value: string) =>
    copy.setAttribute(name, NEW_COLOR.test(value) ? toKnownNotation(value) : value);
  for (const name of INHERITED_STYLES) {
    const value = style.getPropertyValue(name);
    if (value === around?.getPropertyValue(name)) continue;
    const [, id] = LOCAL_REFERENCE.exec(value) ?? [];
    if (id) copy.setAttribute(name, `url(#${idPrefix}${id})`);
    else if (!/url\(|\\/i.test(value)) set(name, value);
  }
  for (const [name, initial] of Object.entries(OWN_STYLES)) {
    const value = style.getPropertyValue(name);
    if (value && value !== initial) set(name, value);
  }
}

function copyChildren(source: Element, around: CSSStyleDeclaration | null, target: Element, idPrefix: string): void {
  for (const node of source.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) target.append(node.textContent ?? "");
    if (node.nodeType !== Node.ELEMENT_NODE) continue;
    const element = node as Element;
    const style = getComputedStyle(element);
    if (style.display === "none" && element.localName !== "defs") continue;
    const isWrapper = WRAPPERS.includes(element.localName);
    if (!isWrapper && !SHAPES.includes(element.localName)) continue;

    const wrapperName = target.closest("text") ? "tspan" : "g";
    const copy = target.appendChild(
      document.createElementNS(SVG_NAMESPACE, isWrapper ? wrapperName : element.localName),
    );
    for (const { name, localName, value } of element.attributes) {
      if (GEOMETRY.test(name)) copy.setAttribute(name, value);
      else if (name === "id" && element.closest("defs, marker")) copy.id = idPrefix + value;
      else if (localName === "href" && copy.localName === "use" && /^#[\w-]+$/.test(value))
        copy.setAttribute("href", `#${idPrefix}${value.slice(1)}`);
    }
    copyStyles(style, around, copy, idPrefix);
    copyChildren(element, style, copy, idPrefix);
  }
}

/**
 * The markup of a drawing that is laid out in some page, reduced to shapes and texts with their looks as attributes. It
 * has no sheet, class, link or handler, and its ids are its own, so it does the same in a note as in a file.
 */
export function flattenSvg(source: SVGSVGElement): string {
  const declared = source.viewBox.baseVal;
  const { x, y, width, height } = declared?.width && declared.height ? declared : source.getBBox();
  const svg = document.createElementNS(SVG_NAMESPACE, "svg");
  svg.setAttribute("viewBox", `${x} ${y} ${width} ${height}`);
  svg.setAttribute("width", String(Math.ceil(width)));
  svg.setAttribute("height", String(Math.ceil(height)));
  copyChildren(source, null, svg, `drawing${genId()}-`);
  return new XMLSerializer().serializeToString(svg);
}

const STYLES = new Set([...INHERITED_STYLES, ...Object.keys(OWN_STYLES)]);
const OWN_ID = /^drawing[\w-]+$/;

function isKept(element: Element, name: string, value: string): boolean {
  if (name === "id") return OWN_ID.test(value);
  if (name === "href") {
    // One that shows others that show others could fill the page from a few lines.
    const shown = element.localName === "use" && element.ownerDocument.getElementById(value.slice(1));
    return !!shown && OWN_ID.test(shown.id) && shown.childElementCount === 0;
  }
  if (STYLES.has(name)) return !/url\(|\\/i.test(value) || /^url\(#drawing[\w-]+\)$/.test(value);
  return GEOMETRY.test(name);
}

function copyKept(source: Element): Element {
  const copy = document.createElementNS(SVG_NAMESPACE, source.localName);
  for (const { name, value } of source.attributes) if (isKept(source, name, value)) copy.setAttribute(name, value);
  for (const node of source.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) copy.append(node.textContent ?? "");
    else if (node instanceof Element && SHAPES.includes(node.localName)) copy.append(copyKept(node));
  }
  return copy;
}

/** What `flattenSvg` may have written, of a markup that comes from where foreign sources have run. */
export function keepShapes(markup: string): string {
  const { documentElement } = new DOMParser().parseFromString(markup, "image/svg+xml");
  if (documentElement.localName !== "svg") throw new Error("not a drawing");
  return new XMLSerializer().serializeToString(copyKept(documentElement));
}
