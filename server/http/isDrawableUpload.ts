import type { FileHandle } from "node:fs/promises";
import { isDrawableFile } from "../../base/index.ts";

/** Everybody waits while a drawing is checked. */
const MOST_BYTES = 5_000_000;
const MOST_REMEMBERED = 10_000;

/** By path: the files of a store never change. */
const known = new Map<string, boolean>();

export async function isDrawableUpload(path: string, file: FileHandle): Promise<boolean> {
  const remembered = known.get(path);
  if (remembered !== undefined) return remembered;
  const { size } = await file.stat();
  const bytes = new Uint8Array(Math.min(size, MOST_BYTES));
  // With its place, so that the handle can still be read from the start.
  const isDrawable =
    size <= MOST_BYTES && (await file.read(bytes, 0, size, 0)).bytesRead === size && isDrawableFile(bytes);
  if (known.size >= MOST_REMEMBERED) known.clear();
  known.set(path, isDrawable);
  return isDrawable;
}
