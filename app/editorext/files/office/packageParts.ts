// An office file is a package of XML parts, which name each other by relationships.
import { strFromU8, type Unzipped } from "fflate";

export const parseXml = (text: string): Document => new DOMParser().parseFromString(text, "application/xml");
export const parsePart = (files: Unzipped, name = ""): Document => parseXml(strFromU8(files[name] ?? new Uint8Array()));

// Whatever prefix the file gives the name.
export const findAll = (parent: Document | Element, name: string) => [...parent.getElementsByTagNameNS("*", name)];
export const find = (parent: Document | Element, name: string): Element | undefined =>
  parent.getElementsByTagNameNS("*", name)[0];
export const child = (parent: Element, name: string): Element | undefined =>
  [...parent.children].find(({ localName }) => localName === name);
/** Of an attribute that has the element's own prefix, as in Word files. */
export const readValue = (element: Element, name: string) => element.getAttributeNS(element.namespaceURI, name) ?? "";

/** Names what a relationship leads to, whatever prefix the attribute has. */
export const readLink = (element: Element, name: string) =>
  [...element.attributes].find(({ localName }) => localName === name)?.value ?? "";
export const writeValue = (element: Element, name: string, value: string) =>
  element.setAttributeNS(element.namespaceURI, `w:${name}`, value);

/** In the namespace of another. */
export function make(near: Element, name: string, ...content: (Node | string)[]): Element {
  const element = near.ownerDocument.createElementNS(near.namespaceURI, `w:${name}`);
  element.append(...content);
  return element;
}

/** The places of the parts that a part names, by id. What lies outside the package isn't among them. */
export function readRelationships(files: Unzipped, part: string): Map<string | null, string> {
  const named = findAll(parsePart(files, part.replace(/[^/]+$/, "_rels/$&.rels")), "Relationship");
  const inside = named.filter((each) => each.getAttribute("TargetMode") !== "External");
  return new Map(
    inside.map((each) => {
      const { pathname } = new URL(each.getAttribute("Target") ?? "", `file:///${part}`);
      return [each.getAttribute("Id"), pathname.slice(1)];
    }),
  );
}
