import { blocksInOrder, isEmbedDocBlock } from "../../../../commons/index.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import type { Amendment } from "../../undo/UndoAction.ts";
import type { Editor } from "../Editor.ts";
import { isBlockOpen, mayFinish } from "../permissions.ts";

/**
 * Rewrites embeds and texts, wherever the note has them by now. That is no step of the undo history: the steps that brought
 * them bring them like this from then on, and what was done meanwhile has steps of its own.
 */
export function amendBlocks(editor: Editor, amend: Amendment): void {
  for (const { block: stored } of blocksInOrder(editor.data())) {
    const amended = amend(stored);
    const block = amended !== stored && editor.getBlockById(stored.id);
    if (!block || !mayFinish(editor) || !isBlockOpen(editor, block)) continue;
    if (isEmbedDocBlock(amended)) {
      const data = { ...editor.getBlockData(block), embedData: amended.embedData };
      editor.updateBlockData(block, data, { updateBlock: true, fromUndo: true });
    } else
      editor.updateBlockText(block, new RichTextDocument(amended.text ?? []), { updateBlock: true, fromUndo: true });
  }
  editor.undoState.amendBlocks(amend);
}
