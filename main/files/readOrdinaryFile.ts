import { open, stat } from "node:fs/promises";
import { assert } from "../ipc/assert.ts";

/** No file of a note may be larger. */
const MOST_BYTES = 500 * 1024 * 1024;

/** For a path that a document may have named: a device or a pipe would never end, or never begin. */
export async function readOrdinaryFile(path: string): Promise<Buffer> {
  const info = await stat(path);
  assert(info.isFile() && info.size <= MOST_BYTES, "no ordinary file, or too large");
  const file = await open(path);
  try {
    // Not more than it said, whatever it has grown to.
    const bytes = Buffer.alloc(info.size);
    let length = 0;
    for (let read = -1; read !== 0 && length < bytes.length; length += read)
      read = (await file.read(bytes, length)).bytesRead;
    return bytes.subarray(0, length);
  } finally {
    await file.close();
  }
}
