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
 * Waits for an answer, and then inserts with that selected again which was selected before, text or cells, carried through
 * whatever was written meanwhile. What was written in the selection itself is nobody's to replace, so then only a caret is
 * left, behind it. Somebody who has gone on elsewhere has their own selection again afterwards.
 */
export async function keepingSelection<Answer, Result>(
  editor: Editor,
  ask: () => Answer,
  insert: (answer: Awaited<Answer>) => Result,
): Promise<Awaited<Result>> {
  const before = editor.getSelectionDetail();
  const selector = editor.getAgentSelector();
  const [table, cells] = [selector.getSelectedBlock(), selector.getDetail()];
  const state = hasBlocks(before) ? editor.saveSelectionState() : null;
  const text = before.collapsed ? "" : readSelectedText(editor);
  const answer = await ask();
  if (!editor.isValid()) return await insert(answer);

  const present = editor.getSelectionDetail();
  const own = hasBlocks(present) ? editor.saveSelectionState() : null;
  if (table) {
    if (!selector.isSelected() && editor.isInEditor(table)) selector.updateSelection(table, cells);
  } else if (state && !isEqualSelectionDetail(before, present)) {
    editor.restoreSelectionState(state);
  }
  if (!before.collapsed && readSelectedText(editor) !== text) selectEnd(editor);
  const hasMoved = own && !isEqualSelectionDetail(present, editor.getSelectionDetail());
  const result = await insert(answer);
  if (hasMoved && editor.isValid()) editor.restoreSelectionState(own);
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
