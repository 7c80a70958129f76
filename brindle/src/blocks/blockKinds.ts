import { assert } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { findEditor, getEditor } from "../editor/registry.ts";
import { BLOCK_TYPE, EMBED_TYPE } from "../interface/enums.ts";
import { getBlockContent, getBlockToolsContainer, getBlockType } from "./blockElement.ts";
import { getBlockClass, getBlockOptions, getBlockOptionsByType } from "./blockRegistry.ts";
import { getParentBlock, getParentContainer, isMainContainer } from "./container/navigation.ts";
import { getBlockEmbedClass, getBlockEmbedType } from "./Embed.ts";
import type { EmbedClass } from "./EmbedClass.ts";
import { hasBlocks } from "./selection/SelectionDetail.ts";

export function isTextType(type: string): boolean {
  return type === BLOCK_TYPE.TEXT || type === BLOCK_TYPE.HEADING || type === BLOCK_TYPE.LIST;
}

/** True for code lines too, unlike `isTextType`. */
export function isTextTypeBlock(block: HTMLElement): boolean {
  return getBlockOptions(block).textBlock;
}

export function getTextElement(block: HTMLElement): HTMLElement {
  const element = getBlockClass(block).getTextElement?.(block);
  assert(element, "not a text block");
  return element;
}

export function isComplexBlockType(type: string): boolean {
  return getBlockOptionsByType(type).complexBlock === true;
}

export function isComplexBlock(block: HTMLElement): boolean {
  return isComplexBlockType(getBlockType(block));
}

export function isInComplexBlock(block: HTMLElement): boolean {
  return !isMainContainer(getParentContainer(block));
}

/** The block that owns the given block's container; null in the main container. */
export function getParentComplexBlock(block: HTMLElement): HTMLElement | null {
  const container = getParentContainer(block);
  return isMainContainer(container) ? null : getParentBlock(container);
}

/** A placeholder for an unknown or damaged block counts as one. */
export function isEmbedBlock(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.EMBED;
}

export function isTableBlock(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.TABLE;
}

export function isCodeBlock(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.CODE;
}

export function isCodeLineBlock(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.CODE_LINE;
}

export function isList(block: HTMLElement): boolean {
  return getBlockType(block) === BLOCK_TYPE.LIST;
}

export function isImageBlock(block: HTMLElement): boolean {
  return isEmbedBlock(block) && getBlockEmbedType(block) === EMBED_TYPE.IMAGE;
}

export function isSingleImageBlock(block: HTMLElement): boolean {
  return isImageBlock(block) && getBlockContent(block).querySelectorAll("img").length === 1;
}

export function isInCodeBlock(block: HTMLElement): boolean {
  const owner = getParentComplexBlock(block);
  return owner !== null && isCodeBlock(owner);
}

export function isBlockRemoved(block: HTMLElement): boolean {
  return findEditor(block) === null;
}

export function nodeInBlockTools(node: Node): boolean {
  const block = getParentBlock(node);
  return block !== null && (getBlockToolsContainer(block)?.contains(node) ?? false);
}

function getPlugin(block: HTMLElement): EmbedClass | undefined {
  return isEmbedBlock(block) ? getBlockEmbedClass(block) : undefined;
}

export function deleteNotAllowed(block: HTMLElement): boolean {
  return getPlugin(block)?.getEmbedPermission?.(getEditor(block), block).deleteNotAllowed === true;
}

export function dragNotAllowed(block: HTMLElement): boolean {
  return getPlugin(block)?.getEmbedPermission?.(getEditor(block), block).dragNotAllowed === true;
}

export function dragBlockContent(block: HTMLElement): boolean {
  return getPlugin(block)?.getEmbedOptions?.(getEditor(block)).dragBlockContent === true;
}

export function canInsertBlock(editor: Editor): boolean {
  const detail = editor.getSelectionDetail();
  return hasBlocks(detail) && detail.collapsed;
}

export function canInsertBox(editor: Editor): boolean {
  const detail = editor.getSelectionDetail();
  return hasBlocks(detail) && detail.collapsed && isTextTypeBlock(detail.startBlock);
}
