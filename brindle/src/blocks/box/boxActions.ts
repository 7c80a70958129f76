import { assert, type BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { InvalidParamError } from "../../interface/errors.ts";
import { RichTextDocument, type TextSpan } from "../../text/RichTextDocument.ts";
import { getBlockRichText } from "../blockElement.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { getParentBlock } from "../container/navigation.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { selectBox } from "../selection/selectBlocks.ts";
import { getBoxOffsetInBlock } from "../text-element/TextRange.ts";
import type { BoxClass, BoxFields } from "./BoxClass.ts";
import { boxDataToRichTextOp, createBoxData } from "./boxData.ts";
import { getBoxType, getParentBox } from "./boxElement.ts";
import { findBoxClass, getBoxClassByType } from "./boxRegistry.ts";

/** Where a box stands now; null when it has left the note. */
export function locateBox(editor: Editor, id: string): { box: HTMLElement; block: HTMLElement; offset: number } | null {
  const box = editor.getBoxById(id);
  const block = getParentBlock(box);
  return box && block ? { box, block, offset: getBoxOffsetInBlock(block, box) } : null;
}

/** To be asked after every wait: others may have deleted the box, or locked its block. */
export function canChangeBox(editor: Editor, id: string): boolean {
  const block = getParentBlock(editor.getBoxById(id));
  return block !== null && editor.isBlockWritable(block);
}

/** @throws InvalidParamError when the editor already shows a box with this id. */
export function requireFreeBoxId(editor: Editor, id: string | null | undefined): void {
  if (id && editor.getBoxById(id)) throw new InvalidParamError(`box has already exists: ${id}`);
}

export function getBoxClassByElem(node: Node): BoxClass {
  return getBoxClassByType(getBoxType(getParentBox(node)));
}

export function getToolbarOptions(editor: Editor, box: HTMLElement): CommandItem[] | null {
  return findBoxClass(getBoxType(box))?.getToolbarOptions?.(editor, box) ?? null;
}

export function handleBoxInserted(editor: Editor, data: BoxData, block: HTMLElement, offset: number): void {
  findBoxClass(data.type)?.handleBoxInserted?.(editor, data, block, offset);
}

export function handleBoxClicked(
  editor: Editor,
  data: BoxData,
  block: HTMLElement,
  event: MouseEvent,
  box: HTMLElement,
): void {
  selectBox(block, box);
  findBoxClass(data.type)?.handleBoxClicked?.(editor, data, block, event);
}

/**
 * Opens no undo group of its own.
 * @throws InvalidParamError when the editor already shows a box with this id.
 */
export function insertBoxToBlock(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  type: string,
  id: string | null | undefined,
  fields?: BoxFields | null,
): BoxData {
  requireFreeBoxId(editor, id);
  assert(findBoxClass(type), `unknown box type: ${type}`);
  assert(isTextTypeBlock(block), "not a text block");
  const data = createBoxData(type, id, fields);
  writeBlockText(block, getBlockRichText(block).insert(offset, new RichTextDocument([boxDataToRichTextOp(data)])));
  handleBoxInserted(editor, data, block, offset);
  return data;
}

/** One undo step. A caret at the end of the text stays behind the box. */
export function replaceTextByBox(
  editor: Editor,
  block: HTMLElement,
  { start, end }: TextSpan,
  type: string,
  fields: BoxFields,
): BoxData {
  return editor.inUndoGroup(() => {
    editor.deleteBlockText(block, start, end);
    return insertBoxToBlock(editor, block, start, type, null, fields);
  });
}
