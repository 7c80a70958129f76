import type { Editor } from "../../editor/Editor.ts";
import { isEqualSelectionDetail } from "../selection/readSelection.ts";
import { hasBlocks } from "../selection/SelectionDetail.ts";

/**
 * Waits for work, and then selects again what was selected before, carried through whatever was written meanwhile. When that is
 * gone, the selection stays where the deletion has put it.
 */
export async function keepingSelection<Result>(editor: Editor, work: () => Result): Promise<Awaited<Result>> {
  const before = editor.getSelectionDetail();
  const state = hasBlocks(before) ? editor.saveSelectionState() : null;
  const selector = editor.getAgentSelector();
  const [table, cells] = [selector.getSelectedBlock(), selector.getDetail()];
  const result = await work();
  if (!editor.isValid()) return result;
  if (table) {
    if (!selector.isSelected() && editor.isInEditor(table)) selector.updateSelection(table, cells);
  } else if (state && !isEqualSelectionDetail(before, editor.getSelectionDetail())) {
    editor.restoreSelectionState(state);
  }
  return result;
}

/** As the editor's `inUndoGroup`, for work that has to wait in between. */
export async function inOpenUndoGroup<Result>(editor: Editor, work: () => Promise<Result>): Promise<Result> {
  editor.beginUndoGroup();
  try {
    return await work();
  } finally {
    if (editor.undoState.hasGroup()) editor.endUndoGroup();
  }
}
