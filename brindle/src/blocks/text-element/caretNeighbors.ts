/** What stands next to a caret among the children of its text element. Every range here is collapsed. */
import { isBox } from "../box/boxElement.ts";
import { getNodeTextLength, isVirtualNode } from "./textLength.ts";
import { getDirectChild } from "./TextRange.ts";

interface Neighbors {
  prev: Node | null;
  next: Node | null;
}

export function isAfterVirtualNode(range: Range): boolean {
  return isVirtualNode(getAdjacentChildren(range).prev);
}

export function isBeforeVirtualNode(range: Range): boolean {
  return isVirtualNode(getAdjacentChildren(range).next);
}

export function isAfterBox(range: Range): boolean {
  return isBox(getAdjacentChildren(range).prev);
}

/** The nearest children that aren't virtual; inside a run both are that run. */
export function getNodeNeighbors(range: Range): Neighbors {
  let { prev, next } = getAdjacentChildren(range);
  while (prev && isVirtualNode(prev)) prev = prev.previousSibling;
  while (next && isVirtualNode(next)) next = next.nextSibling;
  return { prev, next };
}

/** Whether deleting `units` units in that direction leaves nothing of a run. */
export function isChildSpanWillBeRemoved(range: Range, direction: "backward" | "forward", units = 1): boolean {
  const { prev, next } = getNodeNeighbors(range);
  const run = direction === "backward" ? prev : next;
  return run !== null && getNodeTextLength(run) <= units;
}

/** The run element around a node; nothing for bare text and inside a virtual node. */
export function getParentSpan(textElement: HTMLElement, node: Node): HTMLElement | null {
  if (node === textElement) return null;
  const child = getDirectChild(textElement, node);
  return child instanceof HTMLElement && !isVirtualNode(child) ? child : null;
}

export function getFocusedInlineCode(range: Range): HTMLElement | null {
  const textElement = findTextElement(range.startContainer);
  const run = textElement && getParentSpan(textElement, range.startContainer);
  return run?.classList.contains("style-code") ? run : null;
}

function findTextElement(node: Node): HTMLElement | null {
  return (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>(".text-element") ?? null;
}

function getAdjacentChildren({ startContainer: node, startOffset: offset }: Range): Neighbors {
  const textElement = findTextElement(node);
  if (!textElement) return { prev: null, next: null };
  if (node === textElement) return { prev: node.childNodes[offset - 1] ?? null, next: node.childNodes[offset] ?? null };
  const child = getDirectChild(textElement, node);
  if (isVirtualNode(child)) return { prev: child, next: child };
  if (isBox(child)) return { prev: child.previousSibling, next: child };
  const end = node instanceof Text ? node.length : node.childNodes.length;
  return { prev: offset === 0 ? child.previousSibling : child, next: offset === end ? child.nextSibling : child };
}
