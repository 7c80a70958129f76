import { assert, type DocBlock } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, BLOCK_TYPE, NODE_TYPE } from "../interface/enums.ts";
import { toError } from "../interface/errors.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { addClass } from "../utils/dom.ts";
import { storedToBlockData } from "./blockData.ts";
import { replaceBlockRichText } from "./blockElement.ts";
import {
  HEADING_CLASS_PREFIX,
  setBlockComments,
  setBlockInlineStyle,
  setBlockPadding,
  setBlockQuoted,
  setBlockStyles,
  updateBlockAlign,
} from "./blockFields.ts";
import { getTextElement, isTextType } from "./blockKinds.ts";
import { updateBlockLockStatus } from "./blockLock.ts";
import { updateBlockMarker } from "./blockMarker.ts";
import { getBlockClassByType, getBlockOptionsByType, isBlockTypeRegistered } from "./blockRegistry.ts";
import { HEADING_COLLAPSED_CLASS, initExpandButton } from "./HeadingBlock.ts";
import { keepFields } from "./keptFields.ts";
import { createPlaceholderData, setPlaceholderRecord } from "./placeholder.ts";

const HEADING_TAGS = ["h1", "h2", "h3", "h4", "h5", "h6", "div", "div"] as const;

function applyGenericFields(editor: Editor, block: HTMLElement, data: BlockData): void {
  if (data.align) updateBlockAlign(block, data.align);
  if (data.lock) updateBlockLockStatus(editor, block, data.lock);
  if (data.markerData) updateBlockMarker(block, data.markerData, data.markerWidth ?? 0, data.markerExpired === true);
  if (data.quoted) setBlockQuoted(block, true);
  if (data.padding) setBlockPadding(block, data.padding);
  if (data.styles) setBlockStyles(block, data.styles);
  if (data.comments) setBlockComments(block, data.comments);
  if (data.inlineStyle) setBlockInlineStyle(block, data.inlineStyle);
  keepFields(block, data);
}

function buildBlock(editor: Editor, id: string, type: string, data: BlockData): HTMLElement {
  assert(isBlockTypeRegistered(type), `unknown block type: ${type}`);
  assert(typeof id === "string" && id, "the block has no id");
  const blockClass = getBlockClassByType(type);
  const text = data.text ?? new RichTextDocument([]);
  assert(text instanceof RichTextDocument, "the block's text is damaged");
  const { textBlock } = getBlockOptionsByType(type);
  const headingTag = isTextType(type) && data.heading ? HEADING_TAGS[data.heading - 1] : undefined;

  const block = document.createElement(headingTag ?? "div");
  block.id = id;
  block.setAttribute(BLOCK_ATTR.NODE_TYPE, NODE_TYPE.BLOCK);
  block.setAttribute(BLOCK_ATTR.BLOCK_TYPE, type);
  block.className = `${EDITOR_CLASS.BLOCK} ${type}-block`;
  // Arabic and Hebrew run from right to left, code never does.
  if (isTextType(type)) block.dir = "auto";
  if (headingTag) addClass(block, HEADING_CLASS_PREFIX + data.heading);
  if (headingTag && data.headingCollapsed) addClass(block, HEADING_COLLAPSED_CLASS);
  if (type === BLOCK_TYPE.EMBED) addClass(block, `${String(data.embedType)}-embed`);
  if (data.text?.getLength() === 0 || (textBlock && !data.text)) addClass(block, EDITOR_CLASS.EMPTY_BLOCK);

  const content = blockClass.createBlockContent(editor, id, textBlock && !data.text ? { ...data, text } : data, block);
  addClass(content, EDITOR_CLASS.BLOCK_CONTENT);
  block.prepend(content);
  replaceBlockRichText(block, text);
  if (textBlock) addClass(getTextElement(block), "text-element");
  applyGenericFields(editor, block, data);
  if (headingTag) initExpandButton(editor, block);
  return block;
}

/** Builds the element of a block. Data that cannot be shown gives a placeholder which keeps it. */
export function createBlock(editor: Editor, id: string, type: string, data: BlockData): HTMLElement {
  try {
    return buildBlock(editor, id, type, data);
  } catch (error) {
    console.warn(`block ${id} shows as a placeholder: ${toError(error).message}`);
    const shown = createPlaceholderData(data);
    const block = buildBlock(editor, shown.id, shown.type, shown);
    setPlaceholderRecord(block, data);
    return block;
  }
}

export function createBlockFromStored(editor: Editor, stored: DocBlock): HTMLElement {
  const data = storedToBlockData(stored);
  return createBlock(editor, data.id, data.type, data);
}
