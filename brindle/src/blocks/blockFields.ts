// The fields that all block types share, written onto the block's element and read back from it. Nothing here stores.
import { assert, type BlockAlign } from "../../../commons/index.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { addClass, hasClass } from "../utils/dom.ts";
import { readAllowedStyles } from "./allowedStyle.ts";
import { notify } from "./blockHooks.ts";
import { isEmbedBlock, isImageBlock, isTextTypeBlock } from "./blockKinds.ts";
import { getBlockByIndex, getBlockIndex, getParentContainer, inSameContainer } from "./container/navigation.ts";

export const HEADING_CLASS_PREFIX = "editor-heading-";
export const COMMENT_CLASS_PREFIX = "editor-comment-";
const QUOTE_CLASS = "editor-quote-block";
const PADDING_CLASS_PREFIX = "editor-block-padding-";
const ALIGN_CLASS_PREFIX = "block-align-";
const STYLE_CLASS_PREFIX = "style-";
const INLINE_STYLE_ATTRIBUTE = "data-inline-style";
const ALIGNMENTS: readonly BlockAlign[] = ["left", "center", "right", "justify"];

function getClasses(block: HTMLElement, prefix: string): string[] {
  return block.className.split(" ").filter((name) => name.startsWith(prefix));
}

function replaceClasses(block: HTMLElement, prefix: string, names: readonly string[]): void {
  block.classList.remove(...getClasses(block, prefix));
  block.classList.add(...names);
}

function getClassNumber(block: HTMLElement, prefix: string): number | undefined {
  return Number(getClasses(block, prefix)[0]?.slice(prefix.length)) || undefined;
}

export function getBlockHeadingSafe(block: HTMLElement): number | undefined {
  return getClassNumber(block, HEADING_CLASS_PREFIX);
}

export function isHeadingBlock(block: HTMLElement): boolean {
  return getBlockHeadingSafe(block) !== undefined;
}

export function getBlockHeading(block: HTMLElement): number {
  const level = getBlockHeadingSafe(block);
  assert(level, "not a valid heading block");
  return level;
}

/** The heading level that all text blocks of the list share, else 0. */
export function getAllBlocksHeading(blocks: readonly HTMLElement[]): number {
  const [first = 0, ...rest] = blocks.filter(isTextTypeBlock).map((block) => getBlockHeadingSafe(block) ?? 0);
  return rest.every((level) => level === first) ? first : 0;
}

export function isBlockQuoted(block: HTMLElement): boolean {
  return hasClass(block, QUOTE_CLASS);
}

export function setBlockQuoted(block: HTMLElement, quoted: boolean): void {
  block.classList.toggle(QUOTE_CLASS, quoted);
  block.role = quoted ? "blockquote" : null;
}

export function getBlockPadding(block: HTMLElement): number | undefined {
  return getClassNumber(block, PADDING_CLASS_PREFIX);
}

export function setBlockPadding(block: HTMLElement, padding: number): void {
  replaceClasses(block, PADDING_CLASS_PREFIX, padding ? [PADDING_CLASS_PREFIX + padding] : []);
}

export function getBlockStyleState(block: HTMLElement, style: string): boolean {
  return hasClass(block, style);
}

export function setBlockStyleState(block: HTMLElement, style: string, on: boolean): void {
  block.classList.toggle(style, on);
}

export function getBlockStyles(block: HTMLElement): string[] | undefined {
  const styles = getClasses(block, STYLE_CLASS_PREFIX);
  return styles.length > 0 ? styles : undefined;
}

export function setBlockStyles(block: HTMLElement, styles: readonly string[] = []): void {
  // A document must not be able to put the editor's own classes on a block.
  assert(
    styles.every((style) => style.startsWith(STYLE_CLASS_PREFIX)),
    "not a block style",
  );
  replaceClasses(block, STYLE_CLASS_PREFIX, styles);
}

export function clearBlockStyles(block: HTMLElement): void {
  setBlockStyles(block, []);
}

/** Adds the classes to the blocks from `first` to `last` of one container. */
export function applyStyles(
  first: HTMLElement,
  last: HTMLElement | null | undefined,
  classes: readonly string[],
): void {
  const [from, to] = [getBlockIndex(first), getBlockIndex(last ?? first)];
  assert(inSameContainer(first, last ?? first) && from <= to, "not a run of blocks");
  for (let index = from; index <= to; index++) addClass(getBlockByIndex(getParentContainer(first), index), ...classes);
}

export function getBlockAlign(block: HTMLElement): BlockAlign | undefined {
  const align = ALIGNMENTS.find((name) => hasClass(block, ALIGN_CLASS_PREFIX + name));
  return align ?? (isEmbedBlock(block) ? "center" : undefined);
}

export function updateBlockAlign(block: HTMLElement, align?: BlockAlign | "" | null): void {
  assert(!align || ALIGNMENTS.includes(align), `not an alignment: ${align}`);
  replaceClasses(block, ALIGN_CLASS_PREFIX, align ? [ALIGN_CLASS_PREFIX + align] : []);
  if (isImageBlock(block)) notify(block, "updateAlign", null);
}

export function getBlockInlineStyle(block: HTMLElement): string | undefined {
  return block.getAttribute(INLINE_STYLE_ATTRIBUTE) ?? undefined;
}

/** Replaces the stored declarations and leaves those alone that the editor itself put on the element. */
export function setBlockInlineStyle(block: HTMLElement, css: string | undefined): void {
  const previous = getBlockInlineStyle(block);
  if ((previous ?? "") === (css ?? "")) return;
  for (const [property] of readAllowedStyles(previous ?? "")) block.style.removeProperty(property);
  if (css) {
    for (const [property, value] of readAllowedStyles(css)) block.style.setProperty(property, value);
    block.setAttribute(INLINE_STYLE_ATTRIBUTE, css);
  } else {
    block.removeAttribute(INLINE_STYLE_ATTRIBUTE);
    if (!block.getAttribute("style")) block.removeAttribute("style");
  }
}

export function addBlockInlineStyle(block: HTMLElement, css: string): void {
  if (css) setBlockInlineStyle(block, [getBlockInlineStyle(block), css].filter(Boolean).join(";"));
}

export function getBlockComments(block: HTMLElement): string[] | undefined {
  if (!hasClass(block, EDITOR_CLASS.COMMENT)) return undefined;
  return getClasses(block, COMMENT_CLASS_PREFIX).map((name) => name.slice(COMMENT_CLASS_PREFIX.length));
}

export function setBlockComments(block: HTMLElement, ids: readonly string[] = []): void {
  replaceClasses(
    block,
    COMMENT_CLASS_PREFIX,
    ids.map((id) => COMMENT_CLASS_PREFIX + id),
  );
  block.classList.toggle(EDITOR_CLASS.COMMENT, ids.length > 0);
}

export function addBlockComment(block: HTMLElement, id: string): void {
  addClass(block, COMMENT_CLASS_PREFIX + id, EDITOR_CLASS.COMMENT);
}
