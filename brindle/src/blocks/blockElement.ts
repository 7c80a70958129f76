// A block element has its content as first child and, made on demand, a tools area as second. Nothing in the tools
// area belongs to the block's data.
import { assert } from "../../../commons/index.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../interface/enums.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { createElement, hasClass, removeClass } from "../utils/dom.ts";

const EXCLUSIVE_CLASS = "block-exclusive";

const richTexts = new WeakMap<HTMLElement, RichTextDocument>();

function hasNodeType(node: Node | null | undefined, type: NODE_TYPE): boolean {
  return node instanceof HTMLElement && node.getAttribute(BLOCK_ATTR.NODE_TYPE) === type;
}

export function isBlock(node: Node | null | undefined): boolean {
  return hasNodeType(node, NODE_TYPE.BLOCK);
}

export function isContainer(node: Node | null | undefined): boolean {
  return hasNodeType(node, NODE_TYPE.CONTAINER);
}

export function isBlockContent(node: Node | null | undefined): boolean {
  return hasClass(node, EDITOR_CLASS.BLOCK_CONTENT);
}

export function getBlockId(block: HTMLElement): string {
  assert(block.id, "the block has no id");
  return block.id;
}

export function getBlockType(block: HTMLElement): string {
  const type = block.getAttribute(BLOCK_ATTR.BLOCK_TYPE);
  assert(type, "the element has no block type");
  return type;
}

/** False for a block that the browser's own editing has taken apart. */
export function hasBlockContent(block: HTMLElement): boolean {
  return isBlockContent(block.firstElementChild);
}

export function getBlockContent(block: HTMLElement): HTMLElement {
  const content = block.firstElementChild;
  assert(content instanceof HTMLElement && isBlockContent(content), "the block has no content");
  return content;
}

export function getBlockToolsContainer(block: HTMLElement, create: true): HTMLElement;
export function getBlockToolsContainer(block: HTMLElement, create?: boolean): HTMLElement | null;
export function getBlockToolsContainer(block: HTMLElement, create = false): HTMLElement | null {
  const last = block.lastElementChild;
  if (last instanceof HTMLElement && hasClass(last, EDITOR_CLASS.BLOCK_TOOLS)) return last;
  if (!create) return null;
  const tools = createElement("div", [EDITOR_CLASS.BLOCK_TOOLS], block);
  // Else a colleague's name beside an empty line would tell that line's direction.
  tools.dir = "ltr";
  tools.contentEditable = "false";
  // The stylesheet positions only the blocks that have something to place.
  block.classList.add("has-block-tools");
  return tools;
}

/** The first element with the class in the block's tools area, which is not made for the search. */
export function findBlockTool(block: HTMLElement, className: string): HTMLElement | null {
  return getBlockToolsContainer(block)?.querySelector(`.${className}`) ?? null;
}

/** The text as last drawn or read back. Not a copy: clone it before changing it. */
export function getBlockRichText(block: HTMLElement): RichTextDocument {
  const text = richTexts.get(block);
  assert(text, "the block has no text property");
  return text;
}

export function replaceBlockRichText(block: HTMLElement, text: RichTextDocument): void {
  richTexts.set(block, text.clone());
}

export function isVisible(block: HTMLElement): boolean {
  return !hasClass(block, EDITOR_CLASS.HIDDEN) && getComputedStyle(block).display !== "none";
}

export function isBlockHover(block: HTMLElement): boolean {
  return hasClass(block, EDITOR_CLASS.HOVER);
}

export function isBlockFocused(block: HTMLElement): boolean {
  return hasClass(block, EDITOR_CLASS.FOCUSED);
}

export function isEntireSelected(block: HTMLElement): boolean {
  return hasClass(block, EDITOR_CLASS.ENTIRE_SELECTED);
}

export function cancelEntireSelected(block: HTMLElement): void {
  removeClass(block, EDITOR_CLASS.ENTIRE_SELECTED);
}

/** Marks the block as held by another user, or frees it. */
export function setBlockExclusive(block: HTMLElement, exclusive: boolean, userId: string, displayName: string): void {
  console.log(`block ${block.id} ${exclusive ? "exclusive" : "unexclusive"}, ${userId}, ${displayName}`);
  block.classList.toggle(EXCLUSIVE_CLASS, exclusive);
  block.style.pointerEvents = exclusive ? "none" : "";
  if (exclusive) {
    block.dataset.userName = displayName;
    block.dataset.userId = userId;
  } else {
    delete block.dataset.userName;
    delete block.dataset.userId;
  }
}

export function isBlockExclusive(block: HTMLElement): boolean {
  return hasClass(block, EXCLUSIVE_CLASS);
}
