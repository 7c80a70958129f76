import { randomUUID } from "node:crypto";
import { mkdir, open, realpath, rename, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";

const SLICE_BYTES = 1 << 20;

/**
 * Writes a file, with the folders that it needs, or leaves everything as it was: the bytes go to a file beside it,
 * which takes its place when it is complete. A text is written as UTF-8.
 */
export async function writeWholeFile(
  path: string,
  content: Uint8Array | string,
  onProgress?: (percent: number) => void,
): Promise<void> {
  const bytes = typeof content === "string" ? Buffer.from(content) : content;
  // A link stays a link, and a file that is replaced keeps its rights.
  const target = await realpath(path).catch(() => path);
  const mode = (await stat(target).catch(() => undefined))?.mode;
  await mkdir(dirname(target), { recursive: true });
  const unfinished = join(dirname(target), `.${randomUUID()}.part`);
  const file = await open(unfinished, "wx", mode);
  try {
    try {
      for (let done = 0; done < bytes.length;) {
        done += (await file.write(bytes.subarray(done, done + SLICE_BYTES))).bytesWritten;
        onProgress?.(Math.floor((done / bytes.length) * 100));
      }
      await file.datasync();
    } finally {
      await file.close();
    }
    await rename(unfinished, target);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}
