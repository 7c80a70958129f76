import { assert, type BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { InvalidParamError } from "../../interface/errors.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { getBlockRichText } from "../blockElement.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { selectBox } from "../selection/selectBlocks.ts";
import type { BoxClass, BoxFields } from "./BoxClass.ts";
import { boxDataToRichTextOp, createBoxData } from "./boxData.ts";
import { getBoxType, getParentBox } from "./boxElement.ts";
import { findBoxClass, getBoxClassByType } from "./boxRegistry.ts";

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
  if (id && editor.getBoxById(id)) throw new InvalidParamError(`box has already exists: ${id}`);
  assert(findBoxClass(type), `unknown box type: ${type}`);
  assert(isTextTypeBlock(block), "not a text block");
  const data = createBoxData(type, id, fields);
  writeBlockText(block, getBlockRichText(block).insert(offset, new RichTextDocument([boxDataToRichTextOp(data)])));
  handleBoxInserted(editor, data, block, offset);
  return data;
}
