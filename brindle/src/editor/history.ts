import { getBlockCount } from "../blocks/container/navigation.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

function replay(editor: Editor, step: () => boolean): boolean {
  requireWritable(editor);
  // Who has scrolled away is shown what changes.
  editor.mouseWheeled = false;
  const changed = step();
  // Others may have deleted every block but the one that was just taken back.
  const root = editor.rootContainer();
  if (getBlockCount(root) === 0) {
    editor.insertBlock(root, 0, BLOCK_TYPE.TEXT, null, { fromUndo: true, focusToBlock: true, localAction: true });
  }
  editor.refreshComments({ refreshNow: true });
  editor.updateImageResizeTool();
  editor.updateCommandStatus();
  return changed;
}

export function undo(editor: Editor): boolean {
  return replay(editor, () => editor.undoState.undo());
}

export function redo(editor: Editor): boolean {
  return replay(editor, () => editor.undoState.redo());
}

export function beginUndoGroup(editor: Editor): void {
  if (editor.isReadOnly() && !editor.isCommentable()) throw new AccessDeniedError();
  editor.undoState.beginGroup();
}

export function endUndoGroup(editor: Editor): void {
  // A group that is open closes even if the editor has turned read-only since, or it would swallow all later steps.
  if (!editor.undoState.hasGroup() && editor.isReadOnly() && !editor.isCommentable()) throw new AccessDeniedError();
  editor.undoState.endGroup();
}

/** Makes all that `work` changes one undo step. */
export function inUndoGroup<Result>(editor: Editor, work: () => Result): Result {
  beginUndoGroup(editor);
  try {
    return work();
  } finally {
    endUndoGroup(editor);
  }
}
