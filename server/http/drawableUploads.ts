import type { FileHandle } from "node:fs/promises";
import { isDrawable, isDrawableFile } from "../../base/index.ts";

/** Everybody waits while a drawing is checked. */
const MOST_BYTES = 5_000_000;
const MOST_REMEMBERED = 10_000;

const known = new Map<string, boolean>();

function remember(key: string, isDrawable: boolean): boolean {
  if (known.size >= MOST_REMEMBERED) known.clear();
  known.set(key, isDrawable);
  return isDrawable;
}

/** The files of a store never change, so each is checked once. */
export async function isDrawableUpload(path: string, file: FileHandle): Promise<boolean> {
  const remembered = known.get(path);
  if (remembered !== undefined) return remembered;
  const { size } = await file.stat();
  if (size > MOST_BYTES) return remember(path, false);
  const bytes = new Uint8Array(size);
  // With its place, so that the handle can still be read from the start.
  const { bytesRead } = await file.read(bytes, 0, size, 0);
  return remember(path, bytesRead === size && isDrawableFile(bytes));
}

/** @param key Names this state of the page. */
export function isDrawablePage(key: string, page: string): boolean {
  return known.get(key) ?? remember(key, isDrawable(page, true));
}
