import { assert } from "../../../commons/index.ts";

type MaybeNode = Node | null | undefined;

export function isTag<Tag extends keyof HTMLElementTagNameMap>(
  node: MaybeNode,
  tag: Tag,
): node is HTMLElementTagNameMap[Tag] {
  return node instanceof Element && node.tagName.toLowerCase() === tag;
}

/** True for the ancestor itself too. */
export function isChildNode(ancestor: Node, node: MaybeNode): boolean {
  return ancestor.contains(node ?? null);
}

export function isEqual(a: MaybeNode, b: MaybeNode): boolean {
  if (a instanceof Text && b instanceof Text) return a.data === b.data;
  return a instanceof Element && b instanceof Element && a.outerHTML === b.outerHTML;
}

export function isNodeBefore(a: Node, b: Node): boolean {
  const first = new Range();
  const second = new Range();
  first.setStart(a, 0);
  second.setStart(b, 0);
  return first.compareBoundaryPoints(Range.START_TO_START, second) < 0;
}

export function nodeInRange(node: Node, range: Range): boolean {
  assert(node && range, "no node or no range");
  return range.intersectsNode(node);
}

/** Position among the parent's child nodes. Walks the siblings: for a block use `getBlockIndex`. */
export function getIndex(node: Node): number {
  let index = 0;
  for (let sibling = node.previousSibling; sibling; sibling = sibling.previousSibling) index++;
  return index;
}

/** The largest offset that a range can take inside the node. */
export function getEndOffset(node: Node): number {
  return node instanceof CharacterData ? node.length : node.childNodes.length;
}

function descend(node: MaybeNode, side: "firstChild" | "lastChild"): Node | null {
  if (!(node instanceof HTMLElement)) return node ?? null;
  let deepest: Node = node;
  for (let child = deepest[side]; child; child = child[side]) deepest = child;
  return deepest;
}

export function getFirstDeepChild(node: MaybeNode): Node | null {
  return descend(node, "firstChild");
}

export function getLastDeepChild(node: MaybeNode): Node | null {
  return descend(node, "lastChild");
}

/** The sibling of the node, or of its nearest ancestor below the root that has one. */
function siblingWithin(node: MaybeNode, root: MaybeNode, side: "nextSibling" | "previousSibling"): Node | null {
  for (let current = node; current && current !== root; current = current.parentNode) {
    const sibling = current[side];
    if (sibling) return sibling === root ? null : sibling;
  }
  return null;
}

/** The next leaf in document order that lies inside the root. */
export function nextDeepChild(node: MaybeNode, root?: MaybeNode): Node | null {
  return getFirstDeepChild(siblingWithin(node, root, "nextSibling"));
}

export function prevDeepChild(node: MaybeNode, root?: MaybeNode): Node | null {
  return getLastDeepChild(siblingWithin(node, root, "previousSibling"));
}

export function getClosestElement(node: Node): Element | null {
  return node instanceof Element ? node : node.parentElement;
}

/** False, with nothing changed, when one of the halves would be empty. */
export function splitTextNode(node: Text, offset: number): boolean {
  if (offset <= 0 || offset >= node.length) return false;
  node.splitText(offset);
  return true;
}
