import { BLOCK_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

/** `index` is as for `insertBlock`, in the root container. Without a language the one last chosen is taken. */
export function insertCode(
  editor: Editor,
  index: number,
  code: string,
  language: string,
  fields?: Partial<BlockData>,
): HTMLElement {
  // Making the data already stores the lines.
  requireWritable(editor);
  const data = editor.createBlockData(BLOCK_TYPE.CODE, { code, language, ...fields });
  const options = { fromUndo: false, focusToBlock: true, localAction: true };
  return editor.insertBlock(editor.rootContainer(), index, BLOCK_TYPE.CODE, data, options);
}
