import type { Editor } from "../Editor.ts";
import { whenFilesKept } from "./keptFiles.ts";

const running = new WeakMap<Editor, Set<Promise<unknown>>>();

/** By editor: until its host has all files that were added so far. */
const storing = new WeakMap<Editor, Promise<unknown>>();
let endPage = () => {};
const pageEnd = new Promise<void>((resolve) => (endPage = resolve));

/**
 * Lets the files that were added together show together: a host that stores one after the other saves the text that names
 * them only then.
 */
export async function withOthers<Result>(editor: Editor, file: Promise<Result>): Promise<Result> {
  storing.set(editor, Promise.allSettled([storing.get(editor), file]));
  const result = await file;
  await Promise.race([storing.get(editor), pageEnd]);
  return result;
}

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

/** Until this device has the files that are on their way, so that the page may end. What is stored is named at once. */
export function keepUploads(editor: Editor): Promise<void> {
  endPage();
  return editor.isLocal() ? waitForUploads(editor) : whenFilesKept();
}
