import type { Editor } from "../Editor.ts";

const running = new WeakMap<Editor, Set<Promise<unknown>>>();

/** Runs an upload with the edit that ends it. An undo group stays open meanwhile, so that both undo as one step. */
export function runUpload<Result>(editor: Editor, work: () => Promise<Result>): Promise<Result> {
  const uploads = running.get(editor) ?? new Set();
  running.set(editor, uploads);
  editor.beginUndoGroup();
  const upload = work().finally(() => {
    uploads.delete(upload);
    if (editor.isValid()) editor.endUndoGroup();
  });
  uploads.add(upload);
  return upload;
}

/** An editor that is destroyed now leaves those blocks without their files. */
export function isUploading(editor: Editor): boolean {
  return Boolean(running.get(editor)?.size);
}

export async function waitForUploads(editor: Editor): Promise<void> {
  const uploads = running.get(editor);
  while (uploads?.size) await Promise.allSettled(uploads);
}
