// The files whose blocks are still placeholders, by the `uploadId` that such a block stores. Whichever editor of this
// device meets the placeholder next can finish the upload: after a paste, a sign-out or a crash.
import { Dexie, type Table } from "dexie";
import { toErrorMessage } from "../../../../base/index.ts";
import type { Editor } from "../Editor.ts";

/** The edit that names the file has reached the disk by then. */
const DISK_LINGER_MS = 5000;
/** The clipboard may still hold the placeholder. */
const MEMORY_LINGER_MS = 30 * 60_000;
/** For a note that is never opened here again. */
const LONGEST_KEEP_MS = 365 * 86_400_000;

interface FileRow {
  key: string;
  file: File;
  addedMs: number;
}

const inMemory = new Map<string, File>();
const writes = new Set<Promise<unknown>>();
/** The rows of the write that is about to begin. */
let next: { rows: FileRow[]; write: Promise<unknown> } | undefined;
let files: Table<FileRow, string> | undefined;

function keyOf(editor: Editor, uploadId: string): string {
  return `${editor.auth.userId}:${uploadId}`;
}

/** Never fails: without the disk an upload still runs, and is only lost with its page. */
async function onDisk<Result>(task: (table: Table<FileRow, string>) => Promise<Result>): Promise<Result | undefined> {
  try {
    if (!files) {
      const db = new Dexie("orv-editor-uploads");
      db.version(1).stores({ files: "key, addedMs" });
      files = db.table("files");
      await files
        .where("addedMs")
        .below(Date.now() - LONGEST_KEEP_MS)
        .delete();
    }
    return await task(files);
  } catch (error) {
    console.warn(`cannot keep the file of an upload: ${toErrorMessage(error)}`);
    return undefined;
  }
}

/** Until the file is on the disk, if there is room. */
export async function keepFile(editor: Editor, uploadId: string, file: File): Promise<void> {
  const key = keyOf(editor, uploadId);
  inMemory.set(key, file);
  // The host of a local document stores its files itself, perhaps encrypted.
  if (editor.isLocal()) return;
  next ??= beginWrite();
  next.rows.push({ key, file, addedMs: Date.now() });
  await next.write;
}

/** Of all that is pasted at once: one write of ten photos takes a quarter of the time of ten. */
function beginWrite(): { rows: FileRow[]; write: Promise<unknown> } {
  const rows: FileRow[] = [];
  const write = Promise.resolve()
    .then(() => {
      next = undefined;
      return onDisk((table) => table.bulkPut(rows));
    })
    .finally(() => writes.delete(write));
  writes.add(write);
  return { rows, write };
}

/** Until a later start can finish the uploads of all editors but local ones. */
export async function whenFilesKept(): Promise<void> {
  await Promise.all(writes);
}

/** Nothing for an upload of another user or device. */
export async function findKeptFile(editor: Editor, uploadId: string): Promise<File | undefined> {
  const key = keyOf(editor, uploadId);
  return inMemory.get(key) ?? (await onDisk((table) => table.get(key)))?.file;
}

export function releaseFile(editor: Editor, uploadId: string, file: File): void {
  const key = keyOf(editor, uploadId);
  inMemory.set(key, file);
  setTimeout(() => inMemory.delete(key), MEMORY_LINGER_MS);
  setTimeout(() => void onDisk((table) => table.delete(key)), DISK_LINGER_MS);
}
