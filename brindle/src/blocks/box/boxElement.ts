import { assert, type BoxData } from "../../../../commons/index.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../../interface/enums.ts";

export const BOX_SELECTOR = `span[${BLOCK_ATTR.NODE_TYPE}="${NODE_TYPE.BOX}"]`;

/** Marks a box that only the version view draws; it takes no room in offsets. */
export const FAKE_BOX_ATTRIBUTE = "data-fake-box";

export function isBox(node: Node | null | undefined): boolean {
  return node instanceof HTMLSpanElement && node.getAttribute(BLOCK_ATTR.NODE_TYPE) === NODE_TYPE.BOX;
}

/** The box at or around a node. */
export function findParentBox(node: Node): HTMLElement | null {
  return (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>(BOX_SELECTOR) ?? null;
}

export function isInBox(node: Node): boolean {
  return node.parentElement !== null && findParentBox(node) !== null;
}

export function getParentBox(node: Node): HTMLElement {
  const box = findParentBox(node);
  assert(box, "not in a box");
  return box;
}

export function getBoxId(box: Element | BoxData): string {
  assert(box.id, "box without id");
  return box.id;
}

export function getBoxType(box: Element): string {
  const type = box.getAttribute(BLOCK_ATTR.BOX_TYPE);
  assert(type, "box without type");
  return type;
}

/** Whether a page position is on a form field of a box. Keys and carets there belong to the field. */
export function isBoxInput(node: Node, offset: number): boolean {
  const field = node instanceof HTMLSpanElement ? node.childNodes[offset] : node;
  return (field instanceof HTMLInputElement || field instanceof HTMLSelectElement) && isInBox(node);
}
