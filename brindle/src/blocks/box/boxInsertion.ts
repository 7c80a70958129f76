/** The ways in which a box comes to stand at the caret: given, made from a typed trigger, or empty. */
import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { accept } from "../blockHooks.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import type { BlockSelection } from "../selection/SelectionDetail.ts";
import { insertBoxToBlock } from "./boxActions.ts";
import { showEditBoxAutoSuggest, showInsertBoxAutoSuggest } from "./BoxAutoSuggest.ts";
import type { BoxClass, BoxFields } from "./BoxClass.ts";
import { getBoxClassByType, getBoxTypeByClass } from "./boxRegistry.ts";
import { getLineBefore, getPrefixInfo } from "./prefixInfo.ts";

export interface InsertBoxOptions {
  /** The box takes the place of its type's trigger before the caret, and of the keyword. */
  deletePrefix?: boolean;
  /** Opens the type's suggestions or panel, instead of inserting the given data. */
  showAutoSuggest?: boolean;
  /** No space follows the box. */
  disableAppendSpace?: boolean;
}

/** Leaves the caret behind the box and its space. Unless it shows suggestions, all is done when it returns. */
export async function insertBox(
  editor: Editor,
  detail: BlockSelection,
  type: string,
  id: string | null | undefined,
  fields: BoxFields | null | undefined,
  options: InsertBoxOptions = {},
): Promise<BoxData | null> {
  const { startBlock: block, startOffset: caret } = detail;
  if (!isTextTypeBlock(block)) return null;
  const boxClass = getBoxClassByType(type);
  if (options.showAutoSuggest) {
    editor.closeAutoSuggest();
    const inserted = boxClass.insertDefaultThenEdit ? await insertDefault(editor, boxClass) : null;
    if (!inserted && block.isConnected) showInsertBoxAutoSuggest(editor, block, caret, boxClass);
    return inserted;
  }

  const { index } = getPrefixInfo(detail, options.deletePrefix ? boxClass.prefix : "");
  const offset = index < 0 ? caret : index;
  const space = options.disableAppendSpace ? "" : " ";
  return editor.inUndoGroup(() => {
    editor.insertBlockText(block, caret, space);
    editor.deleteBlockText(block, offset, caret);
    const data = insertBoxToBlock(editor, block, offset, type, id, fields);
    editor.selectBlock(block, offset + 1 + space.length);
    return data;
  });
}

/** The type's trigger has just been typed, and ends at the offset. */
export async function insertBoxByPrefix(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  boxClass: BoxClass,
): Promise<void> {
  if (!accept(block, getBoxTypeByClass(boxClass)) || (editor.isMarkdownOnly() && !boxClass.supportMarkdown)) return;
  if (showsListFirst(boxClass))
    showInsertBoxAutoSuggest(editor, block, offset, boxClass, mayBeText(block, offset, boxClass));
  else await insertDefault(editor, boxClass, { deletePrefix: true });
}

/** As if the type's trigger were typed at the offset. A type with a list gives no box yet. */
export async function insertEmptyBox(
  editor: Editor,
  block: HTMLElement,
  offset: number,
  type: string,
): Promise<BoxData | null> {
  if (!isTextTypeBlock(block) || !accept(block, type)) return null;
  const boxClass = getBoxClassByType(type);
  editor.rootContainer().focus({ preventScroll: true });
  editor.selectBlock(block, offset);
  if (!showsListFirst(boxClass)) return insertDefault(editor, boxClass);

  const { prefix = "" } = boxClass;
  editor.insertBlockText(block, offset, prefix);
  editor.selectBlock(block, offset + prefix.length);
  showInsertBoxAutoSuggest(editor, block, offset + prefix.length, boxClass);
  return null;
}

/** "2 +" is a sum, and "C#" a language. */
function mayBeText(block: HTMLElement, offset: number, { prefix = "", triggerMode }: BoxClass): boolean {
  const before = getLineBefore(block, offset - prefix.length);
  return triggerMode === "word" ? before.trim() !== "" : /[a-z\d]$/i.test(before);
}

function showsListFirst(boxClass: BoxClass): boolean {
  return boxClass.getItems !== undefined && !boxClass.insertDefaultThenEdit;
}

async function insertDefault(editor: Editor, boxClass: BoxClass, options?: InsertBoxOptions): Promise<BoxData | null> {
  const fields = await boxClass.createBoxData?.(editor);
  const data = fields ? await editor.insertBox(getBoxTypeByClass(boxClass), null, fields, options) : null;
  if (data && boxClass.getItems) showEditBoxAutoSuggest(editor, data);
  return data;
}
