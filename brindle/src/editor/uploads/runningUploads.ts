import type { Editor } from "../Editor.ts";
import { whenFilesKept } from "./keptFiles.ts";

const running = new WeakMap<Editor, Set<Promise<unknown>>>();

/** The editor counts as uploading until the work has ended. */
export function runUpload<Result>(editor: Editor, work: () => Promise<Result>): Promise<Result> {
  const uploads = running.get(editor) ?? new Set();
  running.set(editor, uploads);
  const upload = work().finally(() => uploads.delete(upload));
  uploads.add(upload);
  return upload;
}

/** An editor that is destroyed now leaves those blocks without their files, until the note is opened here again. */
export function isUploading(editor: Editor): boolean {
  return Boolean(running.get(editor)?.size);
}

export async function waitForUploads(editor: Editor): Promise<void> {
  const uploads = running.get(editor);
  while (uploads?.size) await Promise.allSettled(uploads);
}

/** Until this device has the files that are on their way, so that the page may end. */
export function keepUploads(editor: Editor): Promise<void> {
  return editor.isLocal() ? waitForUploads(editor) : whenFilesKept();
}
