// An office file is a package of XML parts, which name each other by relationships.
import { strFromU8, strToU8, type Unzipped } from "fflate";

export const TEXT_PART = /\.(?:rels|xml)$/;

/** The parts that this frame has already shown. */
const shown = new Set<string>();

/** Whether a part is named for the first time, of those that are shown in one place. In thousands it would fill the memory. */
export const isNew = (part: string) => shown.size < shown.add(part).size;

export const parseXml = (text: string): Document => new DOMParser().parseFromString(text, "application/xml");

/** A document of a thousand pages has a few hundred thousand. Each takes far more memory than room in the file. */
const MOST_TAGS = 3_000_000;

export function readXml(bytes: Uint8Array = new Uint8Array()): string {
  let tags = 0;
  for (let at = bytes.indexOf(0x3c); at >= 0; at = bytes.indexOf(0x3c, at + 1)) tags++;
  if (tags > MOST_TAGS) throw new Error("the file is too large");
  return strFromU8(bytes);
}

export const parsePart = (files: Unzipped, name = "") => parseXml(readXml(files[name]));

// Whatever prefix the file gives the name.
export const findAll = (parent: Document | Element, name: string) => [...parent.getElementsByTagNameNS("*", name)];
export const find = (parent: Document | Element, name: string): Element | undefined =>
  parent.getElementsByTagNameNS("*", name)[0];
export function child(parent: Element, name: string): Element | undefined {
  // Called so often that a list of the children for each call would show in the time that a long talk takes.
  let each = parent.firstElementChild;
  while (each && each.localName !== name) each = each.nextElementSibling;
  return each ?? undefined;
}
/** Of an attribute that has the element's own prefix, as in Word files. */
export const readValue = (element: Element, name: string) => element.getAttributeNS(element.namespaceURI, name) ?? "";

/** Of an attribute with whatever prefix, as those that name a relationship. */
export const readLink = (element: Element, name: string) =>
  [...element.attributes].find(({ localName, prefix }) => localName === name && prefix)?.value ?? "";
export const writeValue = (element: Element, name: string, value: string) =>
  element.setAttributeNS(element.namespaceURI, `w:${name}`, value);

/** In the namespace of another. */
export function make(near: Element, name: string, ...content: (Node | string)[]): Element {
  const element = near.ownerDocument.createElementNS(near.namespaceURI, `w:${name}`);
  element.append(...content);
  return element;
}

/** By the bytes that they were read from. Several steps ask for those of each slide. */
const knownRelationships = new WeakMap<Uint8Array, Map<string | null, string>>();

/** The places of the parts that a part names, by id. What lies outside the package isn't among them. */
export function readRelationships(files: Unzipped, part: string): Map<string | null, string> {
  const bytes = files[part.replace(/[^/]+$/, "_rels/$&.rels")];
  if (!bytes) return new Map();
  const known = knownRelationships.get(bytes);
  if (known) return known;
  const named = findAll(parseXml(readXml(bytes)), "Relationship");
  const inside = named.filter((each) => each.getAttribute("TargetMode") !== "External");
  const places = new Map(
    inside.map((each) => {
      const { pathname } = new URL(each.getAttribute("Target") ?? "", `file:///${part}`);
      return [each.getAttribute("Id"), pathname.slice(1)];
    }),
  );
  knownRelationships.set(bytes, places);
  return places;
}

export const DRAWING = "http://schemas.openxmlformats.org/drawingml/2006/main";
const RELATIONSHIPS = "http://schemas.openxmlformats.org/package/2006/relationships";

/** Lets a part name another, whose place begins at the package's root. */
export function relate(files: Unzipped, part: string, id: string, type: string, target: string): void {
  const own = `<Relationship Id="${id}" Type="${type}" Target="/${target}"/>`;
  const place = part.replace(/[^/]+$/, "_rels/$&.rels");
  const before = files[place] ? strFromU8(files[place]) : `<Relationships xmlns="${RELATIONSHIPS}"></Relationships>`;
  files[place] = strToU8(before.replace(/<\/[^>]+>\s*$/, `${own}$&`));
}

const findBelow = (files: Unzipped, part: string | undefined, folder: string) =>
  [...readRelationships(files, part ?? "").values()].find((each) => each.startsWith(folder));

export const findLayout = (files: Unzipped, slide: string) => findBelow(files, slide, "ppt/slideLayouts/");

/** What a slide takes its looks from. */
export function findTemplates(files: Unzipped, slide: string) {
  const layout = findLayout(files, slide);
  const master = findBelow(files, layout, "ppt/slideMasters/");
  return { layout, master, theme: findBelow(files, master, "ppt/theme/") };
}
