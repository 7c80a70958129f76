// Putting inline boxes into the note, and changing them.
import { assert, type BoxData } from "../../../commons/index.ts";
import { readBlockText } from "../blocks/blockData.ts";
import { accept } from "../blocks/blockHooks.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { insertBoxToBlock, locateBox, requireFreeBoxId } from "../blocks/box/boxActions.ts";
import { showEditBoxAutoSuggest } from "../blocks/box/BoxAutoSuggest.ts";
import type { BoxFields } from "../blocks/box/BoxClass.ts";
import * as insertion from "../blocks/box/boxInsertion.ts";
import { hasBlocks } from "../blocks/selection/SelectionDetail.ts";
import { getBoxOffsetInBlock } from "../blocks/text-element/TextRange.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

/** Where a box goes: without a block, to the caret. */
type Place = [block?: HTMLElement | null, offset?: number];
type PlacedBox = [...Required<Place>, id: string | null, fields: BoxFields];

/** Inserts at the caret, or where the caret was last. Null without either, or when the block takes no such box. */
export async function insertBox(
  editor: Editor,
  type: string,
  id?: string | null,
  fields?: BoxFields | null,
  options?: insertion.InsertBoxOptions,
): Promise<BoxData | null> {
  requireWritable(editor);
  if (!editor.hasFocus() && editor.lastSelectionState) {
    editor.restoreSelectionState(editor.lastSelectionState);
    editor.lastSelectionState = null;
  }
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return null;
  requireWritable(editor, detail.startBlock);
  requireFreeBoxId(editor, id);
  return accept(detail.startBlock, type) ? insertion.insertBox(editor, detail, type, id, fields, options) : null;
}

export async function insertEmptyBox(editor: Editor, type: string): Promise<BoxData | null> {
  requireWritable(editor);
  const detail = editor.getSelectionDetail();
  return hasBlocks(detail) ? insertion.insertEmptyBox(editor, detail.startBlock, detail.startOffset, type) : null;
}

/** Opens the suggestions or the panel of a box that is there. */
export function editBox(editor: Editor, data: BoxData, block: HTMLElement): void {
  const box = editor.getBoxById(data.id);
  if (!box) return;
  editor.closeAutoSuggest();
  editor.selectBlock(block, getBoxOffsetInBlock(block, box) + 1);
  showEditBoxAutoSuggest(editor, data);
}

export function getBoxInsertTarget(
  editor: Editor,
  ...[block, offset]: Place
): { targetBlock: HTMLElement | null; targetOffset?: number } {
  if (block) return { targetBlock: block, targetOffset: offset };
  const { startBlock = null, startOffset } = editor.getSelectionDetail();
  return { targetBlock: startBlock, targetOffset: startOffset };
}

/** A host may fill in a locked block this way. */
function insertAt(editor: Editor, place: Place, type: string, id: string | null, fields: BoxFields): BoxData | null {
  const { targetBlock: block, targetOffset: offset = 0 } = getBoxInsertTarget(editor, ...place);
  if (!block || !isTextTypeBlock(block) || !accept(block, type)) return null;
  return editor.inUndoGroup(() => insertBoxToBlock(editor, block, offset, type, id, fields));
}

export function insertImageBox(
  editor: Editor,
  src: string,
  width?: number,
  height?: number,
  ...place: Place
): BoxData | null {
  return insertAt(editor, place, BOX_TYPE.IMAGE, null, { src, width, height });
}

export function insertInput(
  editor: Editor,
  block: HTMLElement | null,
  offset: number,
  id: string | null,
  inputType: string,
  fields: BoxFields,
): BoxData | null {
  return insertAt(editor, [block, offset], BOX_TYPE.INPUT, id, { ...fields, inputType });
}

function createInserter(type: string, fixedFields?: BoxFields) {
  return (editor: Editor, ...[block, offset, id, fields]: PlacedBox): BoxData | null =>
    insertAt(editor, [block, offset], type, id, { ...fields, ...fixedFields });
}

export const insertTextInput = createInserter(BOX_TYPE.INPUT, { inputType: "text" });
export const insertCheckInput = createInserter(BOX_TYPE.INPUT, { inputType: "checkbox" });
export const insertSelect = createInserter(BOX_TYPE.INPUT, { inputType: "select" });
export const insertFileBox = createInserter(BOX_TYPE.FILE);
export const insertWikiLink = createInserter(BOX_TYPE.WIKI_LINK);

export function insertAnchorBox(editor: Editor, ...place: Place): BoxData | null {
  return insertAt(editor, place, BOX_TYPE.ANCHOR, null, {});
}

/**
 * Lays fields over the data of a box; one without a value is removed. With `localOnly` only the page changes.
 * @throws AccessDeniedError when the box's block may not be changed.
 */
export function updateBoxData(editor: Editor, id: string, fields: BoxFields, localOnly = false): void {
  const place = locateBox(editor, id);
  assert(place, `no box ${id}`);
  const { block } = place;
  const { type } = editor.getBoxData(id);
  if (!editor.isBlockWritable(block) && !changesWhenLocked(editor, block, type, localOnly)) {
    throw new AccessDeniedError();
  }
  const text = readBlockText(block);
  text.updateOpAttributes("id", id, { ...fields, id, type });
  // The round trip drops what has no value, and what a document cannot store.
  const stored = new RichTextDocument(JSON.parse(JSON.stringify(text.ops)));
  editor.updateBlockText(block, stored, { fromUndo: localOnly, updateBlock: true, updateLocalOnly: localOnly });
}

/** Links follow the titles of their notes, and a locked form can still be filled in. */
function changesWhenLocked(editor: Editor, block: HTMLElement, type: string, localOnly: boolean): boolean {
  if (type === BOX_TYPE.INPUT) return editor.isBlockLocked(block) || editor.isParentBlockLocked(block);
  return type === BOX_TYPE.WIKI_LINK || (type === BOX_TYPE.MATH && localOnly);
}
