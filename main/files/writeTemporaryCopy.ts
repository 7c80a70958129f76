import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { cutFileName } from "../../base/index.ts";

/** A name from a note without its folders. The empty text when nothing is left that could name a file. */
export function toPlainFileName(name: string): string {
  const last = name.replace(/^.*[/\\]/s, "").replaceAll("\0", "");
  // There, a colon would name a drive or a hidden stream of another file.
  const plain = process.platform === "win32" ? last.replace(/[:*?"<>|]/g, " ") : last;
  return plain === "." || plain === ".." ? "" : cutFileName(plain);
}

/** Under which name a copy is written. Without a name of its own it gets a new one with the ending. */
export function nameCopy(ext: string, name?: string): string {
  return toPlainFileName(name ?? "") || `${randomUUID()}.${toPlainFileName(ext)}`;
}

/**
 * Writes a copy for an outside program and gives its path. The folder is shared with the machine's other users, so
 * only its owner may read the copy, and nothing that is there already is written to.
 */
export async function writeTemporaryCopy(
  folder: string,
  bytes: Uint8Array | string,
  fileName: string,
): Promise<string> {
  const write = async (prefix: string) => {
    const path = join(folder, prefix + fileName);
    await writeFile(path, bytes, { flag: "wx", mode: 0o600 });
    return path;
  };
  for (const prefix of ["", `${Date.now()}-`]) {
    try {
      return await write(prefix);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
  return write(`${randomUUID()}-`);
}
