// A block's data: made for a new block, and read back from an element.
import { isNil, omitBy, pick } from "es-toolkit";
import {
  assert,
  type BoxData,
  type DocBlock,
  type EmbedData,
  genId,
  type TextChangeOp,
  type TextOp,
} from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { getBlockType } from "./blockElement.ts";
import {
  getBlockAlign,
  getBlockComments,
  getBlockHeadingSafe,
  getBlockInlineStyle,
  getBlockPadding,
  getBlockStyles,
  isBlockQuoted,
} from "./blockFields.ts";
import { isTextTypeBlock } from "./blockKinds.ts";
import { getBlockLockInfoFromBlock } from "./blockLock.ts";
import { getBlockMarker } from "./blockMarker.ts";
import { getBlockClass, getBlockClassByType } from "./blockRegistry.ts";
import { isBoxData } from "./box/boxData.ts";
import { mergeKeptFields } from "./keptFields.ts";
import { getPlaceholderRecord, isPlaceholderBlock } from "./placeholder.ts";

const COPIED_FIELDS = ["padding", "comments", "styles", "align", "lock", "inlineStyle"] as const;

export function createBlockTemplateData(
  editor: Editor,
  type: string,
  data: Partial<BlockData> = {},
): Partial<BlockData> {
  const template = getBlockClassByType(type).createBlockTemplateData(editor, data);
  if (data.heading) template.heading = data.heading;
  if (data.quoted) template.quoted = data.quoted;
  return template;
}

export function createBlockData(editor: Editor, type: string, data: Partial<BlockData> = {}, id = genId()): BlockData {
  const { text, ...template } = createBlockTemplateData(editor, type, data);
  const result: BlockData = { id, type, text: data.text ?? text ?? new RichTextDocument([]) };
  for (const [key, value] of Object.entries(template)) result[key] ??= value;
  for (const key of COPIED_FIELDS) {
    if (data[key]) Object.assign(result, { [key]: data[key] });
  }
  if (data.markerData) Object.assign(result, pick(data, ["markerData", "markerWidth", "markerExpired"]));
  if (type === BLOCK_TYPE.EMBED) delete result.text;
  return omitBy(result, isNil) as BlockData;
}

export function createTextBlockData(editor: Editor, text = "", data: Partial<BlockData> = {}): BlockData {
  return createBlockData(editor, BLOCK_TYPE.TEXT, { ...data, text: RichTextDocument.fromText(text) });
}

export function createEmbedBlockData(editor: Editor, embedType: string, embedData: EmbedData, id?: string): BlockData {
  return createBlockData(editor, BLOCK_TYPE.EMBED, { embedType, embedData }, id);
}

function addGenericFields(block: HTMLElement, own: BlockData): BlockData {
  assert(own.id === block.id && own.type === getBlockType(block), "the saved data belongs to another block");
  const heading = getBlockHeadingSafe(block);
  return mergeKeptFields(block, {
    align: getBlockAlign(block),
    ...own,
    ...(heading && { heading }),
    quoted: isBlockQuoted(block),
    padding: getBlockPadding(block),
    comments: getBlockComments(block),
    lock: getBlockLockInfoFromBlock(block),
    inlineStyle: getBlockInlineStyle(block),
    styles: getBlockStyles(block),
    markerData: undefined,
    markerWidth: undefined,
    markerExpired: undefined,
    ...getBlockMarker(block),
  });
}

/** The block's whole data, as the page shows it now. A placeholder answers with the record that it stands for. */
export function saveData(block: HTMLElement): BlockData {
  return getPlaceholderRecord(block) ?? addGenericFields(block, getBlockClass(block).saveData(block));
}

/** The data of the block's selected part. */
export function saveSelectionData(block: HTMLElement): BlockData {
  const own = isPlaceholderBlock(block) ? undefined : getBlockClass(block).saveSelectionData?.(block);
  return own ? addGenericFields(block, own) : saveData(block);
}

/** The text that the page shows now; empty for a block without text. */
export function readBlockText(block: HTMLElement): RichTextDocument {
  return getBlockClass(block).saveData(block).text ?? new RichTextDocument([]);
}

export function isEmptyTextBlock(block: HTMLElement): boolean {
  return isTextTypeBlock(block) && readBlockText(block).getLength() === 0;
}

export function getBlockPlainText(block: HTMLElement): string {
  return readBlockText(block).toPlainText();
}

/** The inline boxes of the block in text order, or only those of one type. */
export function getBlockBoxes(block: HTMLElement, type?: string): BoxData[] {
  const boxes = readBlockText(block)
    .ops.filter(isBoxData)
    .map((op) => op.attributes);
  return type ? boxes.filter((box) => box.type === type) : boxes;
}

/** The stored form of the data. Takes a text in either form, so that a damaged record passes too. */
export function blockData2DocBlock(data: BlockData): DocBlock {
  return (data.text instanceof RichTextDocument ? { ...data, text: data.text.toOps() } : { ...data }) as DocBlock;
}

/** The form in memory of a stored record. Never fails: a text that is no valid text stays as it is. */
export function storedToBlockData(stored: DocBlock): BlockData {
  const text: unknown = stored?.text;
  const isText = Array.isArray(text) && text.every(isInsert);
  return (isText ? { ...stored, text: new RichTextDocument([...text]) } : { ...stored }) as BlockData;
}

function isInsert(op: TextChangeOp | null): op is TextOp {
  return typeof op?.insert === "string" && op.retain === undefined && op.delete === undefined;
}
