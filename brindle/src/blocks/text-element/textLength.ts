import { FILL_CHAR } from "../../constant/characters.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { FAKE_BOX_ATTRIBUTE, isBox } from "../box/boxElement.ts";

export function isCompositionRun(node: Node | null | undefined): boolean {
  return node instanceof Element && node.classList.contains(EDITOR_CLASS.COMPOSITION);
}

/** Other people's carets and the text that an input method is still composing: on the page, but not in the text. */
export function isVirtualNode(node: Node | null | undefined): boolean {
  return isCompositionRun(node) || (node instanceof Element && node.classList.contains(EDITOR_CLASS.IGNORE));
}

/** What one child of a text element adds to the text, a box being the fill character. */
export function getNodeText(node: Node): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof Element) || isVirtualNode(node) || node.hasAttribute(FAKE_BOX_ATTRIBUTE)) return "";
  return isBox(node) ? FILL_CHAR : (node.textContent ?? "");
}

export function getNodeTextLength(node: Node): number {
  return getNodeText(node).length;
}

export function getTextElementLength(textElement: Element): number {
  let length = 0;
  for (let child = textElement.firstChild; child; child = child.nextSibling) length += getNodeTextLength(child);
  return length;
}

/** The shown text, in which positions are text offsets. */
export function convertToTextWithFillChar(textElement: Element): string {
  return Array.from(textElement.childNodes, getNodeText).join("");
}
