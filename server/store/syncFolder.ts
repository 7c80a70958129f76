import { open } from "node:fs/promises";

/** Brings the names of new files to the disk. */
export async function syncFolder(path: string): Promise<void> {
  if (process.platform === "win32") return; // Folders can't be opened there; the file system journals renames.
  const folder = await open(path);
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}
