import type { Editor } from "../../editor/Editor.ts";

/** Marks the box whose suggestions or panel are open. */
export const ACTIVE_BOX_CLASS = "active";

const activeBoxes = new WeakMap<Editor, string>();

/** A box gets a new element whenever its line is drawn, so the editor has to know. */
export function isActiveBox(editor: Editor, id: string): boolean {
  return activeBoxes.get(editor) === id;
}

export function activateBox(editor: Editor, id: string): void {
  activeBoxes.set(editor, id);
  editor.getBoxById(id)?.classList.add(ACTIVE_BOX_CLASS);
}

export function deactivateBox(editor: Editor, id: string): void {
  if (isActiveBox(editor, id)) activeBoxes.delete(editor);
  editor.getBoxById(id)?.classList.remove(ACTIVE_BOX_CLASS);
}
