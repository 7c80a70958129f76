// The clipboard holds no comments, for what is copied goes anywhere. Those of a cut come back with a paste into its note.
import { isEqual } from "es-toolkit";
import { type DocData, removeComments } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";

const lastCuts = new WeakMap<Editor, DocData>();

/** `commented` is what was cut, with its comments. */
export function rememberCut(editor: Editor, commented: DocData): void {
  lastCuts.set(editor, commented);
}

/** The pasted document. If it was the last to be cut here, it has its comments again, but for those with another place. */
export function restoreCutComments(editor: Editor, pasted: DocData): DocData {
  const cut = lastCuts.get(editor);
  if (!cut || !isEqual(removeComments(cut).blocks, pasted.blocks)) return pasted;
  const placed = new Set<unknown>(editor.getComments().map(([first]) => first?.groupId));
  return { ...removeComments(cut, (groupId) => placed.has(groupId)), meta: pasted.meta };
}
