import type { Editor } from "../../editor/Editor.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";

/** Deletes what is selected, text or cells, and answers the caret. Call it only once it is certain what goes in. */
export function makeRoom(editor: Editor): BlockSelection | null {
  if (!editor.getSelectionDetail().collapsed) editor.clearSelectedContents();
  const caret = editor.getSelectionDetail();
  return hasBlocks(caret) ? caret : null;
}
