import type { Editor } from "../../brindle/index.ts";
import { uploadResource } from "./uploadResource.ts";

/** The editor's insertion index for "at the caret". */
const AT_CARET = -2;

/** Asks for files, and inserts a block for each at the caret. */
export async function insertPickedFiles(editor: Editor, embedType: "image" | "office"): Promise<void> {
  const selection = editor.saveSelectionState();
  const files = await uploadResource(editor.getAccepts(embedType), { multiple: true });
  if (files.length === 0 || !editor.isValid()) return;
  editor.restoreSelectionState(selection);
  editor.inUndoGroup(() => {
    for (const file of files) editor.insertMediaFile(null, file, AT_CARET, embedType, { breakText: true });
  });
}
