/** Between offsets in a text and positions in the element that shows it. */
import { assert } from "../../../../commons/index.ts";
import type { TextSpan } from "../../text/RichTextDocument.ts";
import { getTextElement } from "../blockKinds.ts";
import { isBox } from "../box/boxElement.ts";
import { getNodeTextLength, getTextElementLength, isCompositionRun, isVirtualNode } from "./textLength.ts";

/** A position as the page knows it. */
export type PagePoint = [node: Node, offset: number];

/** The child of the text element that is the node or holds it. */
export function getDirectChild(textElement: Node, node: Node): Node {
  let child: Node | null = node;
  while (child && child.parentNode !== textElement) child = child.parentNode;
  if (!child) throw new Error("invalid text element");
  return child;
}

/**
 * Any position in a box or a virtual node means its start. A position around the text element, as in the markup of a
 * list item, means the start of the text at offset 0 and its end otherwise.
 */
export function getNodeOffsetInTextElement(textElement: HTMLElement, node: Node, offset: number): number {
  assert(offset >= 0, "negative offset");
  if (node === textElement) return lengthBefore(textElement, textElement.childNodes[offset]);
  if (node.contains(textElement)) return offset === 0 ? 0 : getTextElementLength(textElement);
  assert(textElement.contains(node), "position outside the text");
  const child = getDirectChild(textElement, node);
  const start = lengthBefore(textElement, child);
  if (isBox(child) || isVirtualNode(child)) return start;
  if (node instanceof Text && (node === child || node === child.firstChild)) return start + offset;
  const inside = document.createRange();
  inside.setStart(child, 0);
  inside.setEnd(node, offset);
  return start + inside.toString().length;
}

export const getTextCaretPos = getNodeOffsetInTextElement;

export function isRangeAtTextBegin(textElement: HTMLElement, range: Range): boolean {
  return getTextCaretPos(textElement, range.startContainer, range.startOffset) === 0;
}

export function isRangeAtTextEnd(textElement: HTMLElement, range: Range): boolean {
  return getTextCaretPos(textElement, range.startContainer, range.startOffset) === getTextElementLength(textElement);
}

export function getChildRange(textElement: HTMLElement, child: Node): TextSpan {
  const start = lengthBefore(textElement, child);
  return { start, end: start + getNodeTextLength(child) };
}

export function getBoxOffsetInBlock(block: HTMLElement, box: HTMLElement): number {
  return getTextCaretPos(getTextElement(block), box, 0);
}

/** The child that shows the unit at `index`, and where it begins. */
export function findChildAt(textElement: HTMLElement, index: number): { child: ChildNode; start: number } | null {
  let start = 0;
  for (let child = textElement.firstChild; child && index >= 0; child = child.nextSibling) {
    const end = start + getNodeTextLength(child);
    if (index < end) return { child, start };
    start = end;
  }
  return null;
}

/**
 * The position of an offset, -1 being the end. Between two runs it lies in the first, whose look typing continues;
 * `selectNext` gives a position in the second, for reading its attributes.
 */
export function getPagePoint(textElement: HTMLElement, offset: number, selectNext = false): PagePoint {
  const target = offset === -1 ? getTextElementLength(textElement) : offset;
  const before = findChildAt(textElement, target - 1);
  const after = findChildAt(textElement, target);
  assert(before || target === 0, `offset outside the text: ${offset}`);
  const textBefore = before && !isBox(before.child) ? before : null;
  const textAfter = after && !isBox(after.child) ? after : null;
  if (selectNext && textBefore && textAfter && textBefore.child !== textAfter.child) {
    return getPointInRun(textAfter.child, getNodeTextLength(textAfter.child));
  }
  const run = textBefore ?? textAfter;
  if (run) return getPointInRun(run.child, target - run.start);
  return [textElement, before ? [...textElement.childNodes].indexOf(before.child) + 1 : 0];
}

/** A collapsed range at the offset. */
export function createRange(textElement: HTMLElement, offset: number, options: { selectNext?: boolean } = {}): Range {
  const range = document.createRange();
  range.setStart(...getPagePoint(textElement, offset, options.selectNext));
  return range;
}

/** The browser may have cut the text of a run into several nodes. */
export function getPointInRun(run: Node, offset: number): PagePoint {
  if (run instanceof Text) return [run, offset];
  let rest = offset;
  for (let part = run.firstChild; part; part = part.nextSibling) {
    const length = part.textContent?.length ?? 0;
    if (length > 0 && rest <= length) return getPointInRun(part, rest);
    rest -= length;
  }
  return [run, 0];
}

export function isEndWithRemoteCaret(textElement: HTMLElement): boolean {
  const children = [...textElement.childNodes];
  if (children.some(isCompositionRun)) return false;
  return isVirtualNode(children.findLast((child) => !(child instanceof HTMLBRElement)));
}

function lengthBefore(textElement: HTMLElement, limit: Node | undefined): number {
  let length = 0;
  for (let child = textElement.firstChild; child && child !== limit; child = child.nextSibling) {
    length += getNodeTextLength(child);
  }
  return length;
}
