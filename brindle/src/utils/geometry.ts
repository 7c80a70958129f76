import { assert } from "../../../commons/index.ts";
import { isTag } from "./nodes.ts";

const FARTHEST_SQUARED_DISTANCE = 1_000_000_000;

export function moveCaretToLineEnd(): void {
  document.getSelection()?.modify("move", "forward", "lineboundary");
}

/** Both fields are absent when the point has no caret position. */
export function caretPositionFromPoint(x: number, y: number): { node?: Node; offset?: number } {
  if (typeof document.caretRangeFromPoint === "function") {
    const range = document.caretRangeFromPoint(x, y);
    return range ? { node: range.startContainer, offset: range.startOffset } : {};
  }
  const position = document.caretPositionFromPoint(x, y);
  return position ? { node: position.offsetNode, offset: position.offset } : {};
}

/** The rectangle of a range, also for a caret between elements, for which browsers report only zeros. */
export function getRangeRect(range: Range, options: { onlyCollapsed?: boolean } = {}): DOMRect | null {
  if (options.onlyCollapsed && !range.collapsed) return null;
  let rect = range.getBoundingClientRect();
  if (rect.width || rect.height || rect.top || rect.left) return rect;

  let node = range.startContainer;
  if (node instanceof Element && node.firstElementChild) {
    rect = node.firstElementChild.getBoundingClientRect();
    node = node.firstElementChild;
  }
  if (rect.width || rect.height || range.startOffset !== 0 || !isTag(node, "span")) return rect;
  const line = node.getClientRects()[0];
  return line ? new DOMRect(line.x, line.y, 1, line.height) : rect;
}

/** The bounding rectangle; for the document element and the body, the viewport. */
export function getDomRect(element: Element): DOMRect {
  const page = document.documentElement;
  if (element !== page && element !== document.body) return element.getBoundingClientRect();
  return new DOMRect(0, 0, page.clientWidth, page.clientHeight);
}

/** The visible area of a scroll container, without its scroll bars. */
export function getScrollContainerRect(element: Element): DOMRect {
  const { left, top } = getDomRect(element);
  return new DOMRect(left, top, element.clientWidth, element.clientHeight);
}

export function getNearestElement<Found extends Element>(elements: readonly Found[], x: number, y: number): Found {
  let nearest: Found | undefined;
  let best = FARTHEST_SQUARED_DISTANCE;
  for (const element of elements) {
    const { left, top, width, height } = element.getBoundingClientRect();
    const distance = (left + width / 2 - x) ** 2 + (top + height / 2 - y) ** 2;
    if (distance < best) [nearest, best] = [element, distance];
  }
  assert(nearest, "no element near the point");
  return nearest;
}

export function isPointNearbyElementLeft(element: Element, x: number, y: number): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return (left - x) ** 2 + (top - y) ** 2 < (right - x) ** 2 + (bottom - y) ** 2;
}

/** Whether the pointer is on the target or within the tolerances around it. */
export function isMouseInPopoverTarget(
  event: MouseEvent,
  target: Element | null | undefined,
  dx: number,
  dy: number,
): boolean {
  if (!target?.parentElement) return false;
  if (event.target instanceof Node && target.contains(event.target)) return true;
  const { left, top, right, bottom } = target.getBoundingClientRect();
  const { clientX: x, clientY: y } = event;
  return x >= left - dx && x <= right + dx && y >= top - dy && y <= bottom + dy;
}

/** @throws Error when the ancestor is not one of the element's offset parents. */
export function getElementTop(element: HTMLElement, ancestor: Element = document.body): number {
  assert(element && ancestor, "no element or no ancestor");
  let top = 0;
  for (let current: Element | null = element; current !== ancestor;) {
    if (!(current instanceof HTMLElement)) throw new Error("target isn't the ancestor of el");
    top += current.offsetTop;
    current = current.offsetParent;
  }
  return top;
}
