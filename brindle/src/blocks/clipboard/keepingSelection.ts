import type { Editor } from "../../editor/Editor.ts";
import { isEqualSelectionDetail } from "../selection/readSelection.ts";
import { hasBlocks } from "../selection/SelectionDetail.ts";

function readSelectedText(editor: Editor): string {
  const detail = editor.getSelectionDetail();
  if (hasBlocks(detail)) return detail.range.toString();
  const blocks = editor.getAgentSelector().getSelectedBlocks();
  return blocks.map(({ textContent }) => textContent).join("\n");
}

function selectEnd(editor: Editor): void {
  const { endBlock, endOffset = -1 } = editor.getSelectionDetail();
  const last = endBlock ?? editor.getAgentSelector().getSelectedBlocks().at(-1);
  if (last) editor.selectBlock(last, endOffset);
}

/**
 * Waits for work, and then selects again what was selected before, text or cells, carried through whatever was written
 * meanwhile. What was written in the selection itself is nobody's to replace, so then only a caret is left, behind it.
 */
export async function keepingSelection<Result>(editor: Editor, work: () => Result): Promise<Awaited<Result>> {
  const before = editor.getSelectionDetail();
  const selector = editor.getAgentSelector();
  const [table, cells] = [selector.getSelectedBlock(), selector.getDetail()];
  const state = hasBlocks(before) ? editor.saveSelectionState() : null;
  const text = before.collapsed ? "" : readSelectedText(editor);
  const result = await work();
  if (!editor.isValid()) return result;
  if (table) {
    if (!selector.isSelected() && editor.isInEditor(table)) selector.updateSelection(table, cells);
  } else if (state && !isEqualSelectionDetail(before, editor.getSelectionDetail())) {
    editor.restoreSelectionState(state);
  }
  if (!before.collapsed && readSelectedText(editor) !== text) selectEnd(editor);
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
