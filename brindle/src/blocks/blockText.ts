// Offsets within a block. A text block counts text units; any other block spans 0 to 1.
import { assert } from "../../../commons/index.ts";
import { filterForHtmlToText } from "../utils/dom.ts";
import { getBlockContent } from "./blockElement.ts";
import { getTextElement, isTextTypeBlock } from "./blockKinds.ts";
import { getBlockClass } from "./blockRegistry.ts";
import { getTextElementLength } from "./text-element/textLength.ts";

export function getBlockTextLength(block: HTMLElement): number {
  return isTextTypeBlock(block) ? getTextElementLength(getTextElement(block)) : 1;
}

/** The offset in the block of a page position inside it. */
export function getCaretPos(block: HTMLElement, node: Node, offset: number): number {
  assert(block.contains(node), "the node is not in the block");
  if (node === block) return offset === 0 ? 0 : getBlockTextLength(block);
  return getBlockContent(block).contains(node) ? getBlockClass(block).getCaretPos(block, node, offset) : 0;
}

/** A collapsed range at the offset; -1 is the end. */
export function createRange(block: HTMLElement, offset: number): Range {
  return getBlockClass(block).createRange(block, offset);
}

export function toText(block: HTMLElement, start?: number, end?: number): string {
  const hook = getBlockClass(block).toText;
  if (hook) return hook(block, start, end);
  const range = createRange(block, start ?? 0);
  const { startContainer, startOffset } = createRange(block, end ?? -1);
  range.setEnd(startContainer, startOffset);
  return filterForHtmlToText(range.toString());
}
