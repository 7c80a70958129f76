// Gives the shapes of a slide the place and form that they have in the office program.
import { markPicture } from "./finishSlides.ts";
import { child, find, findAll } from "../packageParts.ts";

/** Of a whole turn. */
const HALF_TURN = 10_800_000;

const readNumber = (element: Element | undefined, name: string) => Number(element?.getAttribute(name)) || 0;
const isSet = (element: Element, name: string) => /^(?:1|true)$/.test(element.getAttribute(name) ?? "");

/** The frame of a shape, picture, table or group. */
function findFrame(shape: Element): Element | undefined {
  const looks = [...shape.children].find(({ localName }) => /^(?:grpS|s)pPr$/.test(localName));
  return child(looks ?? shape, "xfrm");
}

const AXES = [
  { at: "x", side: "cx", flip: "flipH" },
  { at: "y", side: "cy", flip: "flipV" },
] as const;

/** A group that was made larger or smaller, or mirrored, does the same to its shapes, but not to the text on them. */
function openGroup(group: Element): void {
  const frame = findFrame(group);
  const [place, size, innerPlace, innerSize] = ["off", "ext", "chOff", "chExt"].map(
    (name) => frame && child(frame, name),
  );
  if (!frame || !place || !size || !innerPlace || !innerSize) return;
  const axes = AXES.map((axis) => ({
    ...axis,
    scale: readNumber(size, axis.side) / readNumber(innerSize, axis.side),
    isFlipped: isSet(frame, axis.flip),
  }));
  if (axes.some(({ scale }) => !(scale > 0 && scale < Infinity))) return;
  if (axes.every(({ scale, isFlipped }) => scale === 1 && !isFlipped)) return;
  const isMirrored = axes.filter(({ isFlipped }) => isFlipped).length === 1;
  for (const shape of group.children) {
    const own = shape.localName === "grpSpPr" ? undefined : findFrame(shape);
    const [ownPlace, ownSize] = [own && child(own, "off"), own && child(own, "ext")];
    if (!own || !ownPlace || !ownSize) continue;
    const turn = readNumber(own, "rot");
    // What lies on its side is wider where the group is higher.
    const isOnSide = Math.round(turn / (HALF_TURN / 2)) % 2 !== 0;
    for (const [index, { at, side, flip, scale, isFlipped }] of axes.entries()) {
      const length = readNumber(ownSize, side);
      const middle = readNumber(ownPlace, at) + length / 2 - readNumber(innerPlace, at);
      const shown = (isFlipped ? readNumber(innerSize, side) - middle : middle) * scale;
      const shownLength = length * (axes[isOnSide ? 1 - index : index]?.scale ?? 1);
      ownPlace.setAttribute(at, String(Math.round(readNumber(place, at) + shown - shownLength / 2)));
      ownSize.setAttribute(side, String(Math.round(shownLength)));
      if (isFlipped) own.setAttribute(flip, isSet(own, flip) ? "0" : "1");
    }
    if (isMirrored && turn) own.setAttribute("rot", String(-turn));
  }
  for (const { at, side, flip } of axes) {
    innerPlace.setAttribute(at, place.getAttribute(at) ?? "0");
    innerSize.setAttribute(side, size.getAttribute(side) ?? "0");
    frame.removeAttribute(flip);
  }
}

/** The text of a shape can have a place of its own, and stays readable when its shape is mirrored. */
function placeText(shape: Element): void {
  const frame = findFrame(shape);
  const place = child(shape, "txXfrm");
  if (!frame || !find(shape, "t") || !(place || isSet(frame, "flipH") || isSet(frame, "flipV"))) return;
  const text = shape.cloneNode(true) as Element;
  const textFrame = findFrame(text) as Element;
  child(shape, "txBody")?.remove();
  child(text, "style")?.remove();
  if (place) textFrame.replaceChildren(...place.childNodes);
  const turn = place ? readNumber(place, "rot") : readNumber(frame, "rot") + (isSet(frame, "flipV") ? HALF_TURN : 0);
  textFrame.setAttribute("rot", String(turn));
  for (const name of ["flipH", "flipV"]) textFrame.removeAttribute(name);
  child(text, "spPr")?.replaceChildren(textFrame);
  shape.after(text);
}

/** Parts of these are as long as a share of the shape's shorter side, which the package takes of another side. */
const SHARES: [shapes: RegExp, name: string, usual: number, side: "cx" | "cy"][] = [
  [/^chevron$/, "adj", 50_000, "cx"],
  [/^(?:hexagon|parallelogram|trapezoid)$/, "adj", 25_000, "cx"],
  [/^(?:left|leftRight|notchedRight|right|stripedRight)Arrow$/, "adj2", 50_000, "cx"],
  [/^(?:down|up|upDown)Arrow$/, "adj2", 50_000, "cy"],
];

function writeShares(shape: Element): void {
  const form = find(shape, "prstGeom");
  const share = SHARES.find(([shapes]) => shapes.test(form?.getAttribute("prst") ?? ""));
  const frame = findFrame(shape);
  const size = frame && child(frame, "ext");
  if (!form || !share || !size) return;
  const [, name, usual, side] = share;
  const list = child(form, "avLst") ?? form.appendChild(form.ownerDocument.createElementNS(form.namespaceURI, "avLst"));
  const own = [...list.children].find((each) => each.getAttribute("name") === name);
  const value = Number(/^val (\d+)$/.exec(own?.getAttribute("fmla") ?? "")?.[1] ?? usual);
  const scale = Math.min(readNumber(size, "cx"), readNumber(size, "cy")) / readNumber(size, side);
  if (!(scale < 1)) return;
  const written = own ?? list.appendChild(form.ownerDocument.createElementNS(form.namespaceURI, "gd"));
  written.setAttribute("name", name);
  written.setAttribute("fmla", `val ${Math.round(value * scale)}`);
}

/** A photo can be faint, for text to be written on it, and round. */
function markLooks(picture: Element): void {
  const form = find(picture, "prstGeom");
  const roundness = { ellipse: 0.5, roundRect: 0.167 }[form?.getAttribute("prst") ?? ""] ?? 0;
  const faint = find(picture, "alphaModFix");
  const name = find(picture, "cNvPr");
  const source = find(picture, "blip");
  if (!name || !source || (!faint && !roundness)) return;
  name.setAttribute("name", markPicture(faint ? readNumber(faint, "amt") / 100_000 : 1, roundness));
  // Only a picture that is cut gets a frame.
  const cut = find(picture, "srcRect") ?? picture.ownerDocument.createElementNS(source.namespaceURI, "srcRect");
  source.after(cut);
  if (!cut.hasAttributes()) cut.setAttribute("l", "1");
}

export function placeShapes(slide: Document): void {
  // The groups in a group come after it.
  for (const group of findAll(slide, "grpSp")) openGroup(group);
  for (const shape of findAll(slide, "sp")) {
    writeShares(shape);
    placeText(shape);
  }
  for (const picture of findAll(slide, "pic")) markLooks(picture);
}
