import { BLOCK_TYPE } from "../interface/enums.ts";
import { InvalidParamError } from "../interface/errors.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

const LAYOUT_COLUMNS = [2, 3, 4, 5];

/** `index` is as for `insertBlock`, in the root container. */
export function insertTable(
  editor: Editor,
  index: number,
  cols: number,
  rows: number,
  fields?: Partial<BlockData>,
): HTMLElement {
  // Making the data already stores the cells.
  requireWritable(editor);
  const data = editor.createBlockData(BLOCK_TYPE.TABLE, { rows, cols, ...fields });
  const options = { fromUndo: false, focusToBlock: true, localAction: true };
  return editor.insertBlock(editor.rootContainer(), index, BLOCK_TYPE.TABLE, data, options);
}

/** Columns side by side: a table of one row. */
export function insertLayout(editor: Editor, index: number, cols: number): HTMLElement {
  if (!LAYOUT_COLUMNS.includes(cols)) throw new InvalidParamError();
  return insertTable(editor, index, cols, 1);
}
