// The clipboard holds no comments, for what is copied goes anywhere. Those of a cut come back with a paste into its note.
import { isEqual } from "es-toolkit";
import { type DocData, removeComments, threadsOfBlock } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { flattenBlocks } from "./cloneDocument.ts";

const lastCuts = new WeakMap<Editor, DocData>();

/** `commented` is what was cut, with its comments. */
export function rememberCut(editor: Editor, commented: DocData): void {
  lastCuts.set(editor, commented);
}

/** The pasted document, with its comments if it was the last to be cut here and they have no other place. */
export function restoreCutComments(editor: Editor, pasted: DocData): DocData {
  const cut = lastCuts.get(editor);
  if (!cut || !isEqual(removeComments(cut).blocks, pasted.blocks)) return pasted;
  const threads = flattenBlocks(cut).flatMap(threadsOfBlock);
  const isPlaced = editor.getComments().some(([first]) => threads.includes(first?.groupId));
  return isPlaced ? pasted : { ...structuredClone(cut), meta: pasted.meta };
}
