import type { Editor } from "../../../brindle/index.ts";

/** The editor's insertion index for "at the caret". */
const AT_CARET = -2;

function pickFiles(accept: string): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", multiple: true, accept });
  return new Promise((resolve) => {
    input.addEventListener("change", () => resolve([...(input.files ?? [])]));
    input.addEventListener("cancel", () => resolve([]));
    input.click();
  });
}

/** Asks for files, and inserts a block for each at the caret. */
export async function insertPickedFiles(editor: Editor, embedType: "image" | "office"): Promise<void> {
  const selection = editor.saveSelectionState();
  const files = await pickFiles(editor.getAccepts(embedType));
  if (files.length === 0 || !editor.isValid()) return;
  editor.restoreSelectionState(selection);
  editor.inUndoGroup(() => {
    for (const file of files) editor.insertMediaFile(null, file, AT_CARET, embedType, { breakText: true });
  });
}
